/*
 * Lets two desktop hosts send pictures and Morse code to each other over fake sound cards. Each
 * host has one card for both directions, Hill for the sender and Valley for the receiver, and the
 * tests work them through pages in one browser. Both hosts run through the two tests, while each
 * test opens pages of its own. What is saved goes to a temporary home folder that is removed at
 * the end.
 */
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { FakeSoundCards } from '../fake-sound-cards';
import { HAS_SOCAT } from '../serial-cable';
import { complaintsOf, openBrowser } from './browser';
import { DesktopHost } from './desktop-host';

describe.skipIf(!HAS_SOCAT || process.platform !== 'linux')('With socat on Linux, which this machine may lack', () => {
  const cards = new FakeSoundCards('Hill', 'Valley');
  const home = mkdtempSync(join(tmpdir(), 'home-'));
  const [hill, valley] = [new DesktopHost(), new DesktopHost()];
  let browser: Browser;

  beforeAll(async () => {
    await cards.start();
    // The path puts the folder of the fake cards first. The home folder is a temporary one, so
    // saved pictures stay out of the user's own and can be counted.
    const environment = { PATH: `${cards.folder}:${process.env.PATH}`, HOME: home };
    for (const [host, card] of [
      [hill, 'Hill'],
      [valley, 'Valley'],
    ] as const) {
      // For Hill the id becomes plughw:CARD=Hill,DEV=0. The same pair of id and name is stored for
      // input and output, in SSTV as well as in CW.
      const [id, name] = [`plughw:CARD=${card},DEV=0`, `Radio ${card}, USB Audio`];
      const output = { sstvDesktopOutputId: id, sstvDesktopOutputName: name };
      const input = { sstvDesktopInputId: id, sstvDesktopInputName: name };
      const morse = {
        cwDesktopOutputId: id,
        cwDesktopOutputName: name,
        cwDesktopInputId: id,
        cwDesktopInputName: name,
      };
      await host.configure({ callsign: 'N1CALL', channels: [], ...output, ...input, ...morse });
      await host.start(environment);
    }
    browser = await openBrowser();
  });
  afterAll(async () => {
    await browser.close();
    // Both hosts must end with exit code 0, and they are stopped before their cards and their home
    // folder go away.
    expect([await hill.stop(), await valley.stop()]).toEqual([0, 0]);
    cards.stop();
    rmSync(home, { recursive: true });
  });

  async function open(host: DesktopHost, place: 'SSTV' | 'CW'): Promise<Page> {
    const page = await browser.newPage({ viewport: { width: 1000, height: 900 } });
    await page.goto(host.address);
    await page.getByRole('link', { name: place }).click();
    return page;
  }

  test('a station without a window receives a picture that another one makes and sends', async () => {
    const early = await open(valley, 'SSTV');
    await early.getByRole('button', { name: 'Listen' }).click();
    await early.getByRole('status').getByText('Listening for a picture').waitFor();
    await early.getByLabel('Sent by').fill('n2call');
    // From here on no page of the receiving host is open, so the picture must be taken in by the
    // host itself.
    await early.close();

    const sender = await open(hill, 'SSTV');
    const complaints = [complaintsOf(sender)];
    await sender.getByRole('tab', { name: 'Send' }).click();
    await sender.getByRole('button', { name: 'Card' }).click();
    await sender.getByLabel('Your line').fill('Greetings from the hill');
    await sender.getByRole('button', { name: 'Edit picture' }).click();
    await sender.getByRole('button', { name: 'Pen' }).click();
    // The click leaves a mark of the pen, so that there is something for Undo to take back.
    await sender.getByRole('group', { name: 'Picture' }).click();
    await sender.getByRole('button', { name: 'Undo' }).click();
    await sender.getByRole('button', { name: 'Done' }).click();
    await sender.getByRole('button', { name: 'Transmit' }).click();
    // The first button only opens a dialog, and sending starts when it is confirmed there.
    await sender.getByRole('alertdialog').getByRole('button', { name: 'Transmit' }).click();
    // The sound cards of the test take sound as fast as it is made.
    await sender.getByText(/^(Sending Robot 36 · line \d+ of 240|Sent\.)/).waitFor();

    const receiver = await open(valley, 'SSTV');
    complaints.push(complaintsOf(receiver));
    // Half a minute of sound is much work for a busy machine.
    await receiver.getByRole('tab', { name: 'Gallery (1)' }).click({ timeout: 90_000 });
    await receiver.getByRole('button', { name: /^Robot 36, / }).click();
    await receiver.getByText(/^240 of 240 lines/).waitFor();
    // The callsign was typed in small letters on the page that was closed, so this shows that it
    // was kept with the picture and put into capitals.
    expect(await receiver.getByLabel('Sent by').inputValue()).toBe('N2CALL');
    await receiver.getByRole('button', { name: 'Save' }).click();
    await receiver.getByText('Saved in Pictures, in the folder Quilvane SSTV.').waitFor();
    const saved = readdirSync(join(home, 'Pictures', 'Quilvane SSTV'));
    // The folder must hold this one picture and nothing else.
    expect(saved).toEqual([expect.stringMatching(/^SSTV Robot 36 .*\.png$/)]);
    expect(complaints).toEqual([[], []]);
  }, 150_000);

  test('a station reads the Morse code that another one sends, until nobody looks', async () => {
    const [reader, sender] = [await open(valley, 'CW'), await open(hill, 'CW')];
    const complaints = [complaintsOf(reader), complaintsOf(sender)];
    await reader.getByRole('button', { name: 'Listen' }).click();
    // The sender begins only when the reader listens, since Morse code sent earlier would be
    // missed.
    await reader.getByRole('status').getByText('Listening for CW').waitFor();
    await sender.getByLabel('Their call').fill('n2call');
    await sender.getByRole('button', { name: 'N2CALL DE N1CALL' }).click();
    await sender.getByRole('button', { name: 'Send', exact: true }).click();
    // The exact match asks for the whole line, so a lost or misread letter fails.
    await reader.getByRole('log', { name: 'Log' }).getByText('N2CALL DE N1CALL N1CALL K', { exact: true }).waitFor();

    await reader.getByRole('link', { name: 'Morse chart' }).click();
    await reader.goBack();
    // The Stop button shows that listening went on while the Morse chart was open. Leaving for the
    // map ends it, and the page says so on return.
    await reader.getByRole('button', { name: 'Stop' }).waitFor();
    await reader.getByRole('link', { name: 'Map' }).click();
    await reader.getByRole('link', { name: 'CW' }).click();
    await reader.getByRole('status').getByText('Not listening').waitFor();
    expect(complaints).toEqual([[], []]);
  }, 90_000);
});
