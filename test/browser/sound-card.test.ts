/*
 * Lets a desktop host talk by sound with a second station that runs inside the test process. The
 * host is set to the card Hill through its page, and the other station plays and listens on
 * Valley. A message goes from the test through KISS, AX.25 and sound to the page, and the typed
 * answer comes back the same way into the list of heard packets.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { ax25ToFrame, formatTnc2, frameToAx25, KissDeframer, kissEncode } from '../../core';
import { listenTo, play } from '../../host/sound/sound-card';
import { SoundTnc } from '../../host/sound/sound-tnc';
import { FakeSoundCards } from '../fake-sound-cards';
import { frameOf } from '../frame-of';
import { HAS_SOCAT } from '../serial-cable';
import { complaintsOf, openBrowser } from './browser';
import { DesktopHost } from './desktop-host';

const VALLEY = { id: 'plughw:CARD=Valley,DEV=0', name: 'Valley' };

describe.skipIf(!HAS_SOCAT || process.platform !== 'linux')('With socat on Linux, which this machine may lack', () => {
  const host = new DesktopHost();
  const cards = new FakeSoundCards('Hill', 'Valley');
  /** What the other station has heard. */
  const heard: string[] = [];
  // One deframer serves all calls of onData, because a KISS frame may be spread over several
  // pieces of data.
  const deframer = new KissDeframer();
  const other = new SoundTnc({
    mode: 'vhf1200',
    maximumEffort: false,
    fx25CheckBytes: 0,
    keying: { kind: 'vox', key: async () => {}, release: async () => {} },
    isTaken: () => false,
    ready: async () => {},
    play: (sound, signal) => play(VALLEY, sound, signal),
    onData(bytes) {
      for (const { data } of deframer.push(bytes)) {
        const frame = ax25ToFrame(data);
        // Frames that cannot be read as AX.25 are left out, and the others are kept as text so
        // that a pattern can find the answer.
        if (frame.ok) heard.push(formatTnc2(frame.value));
      }
    },
    note: () => {},
    onFailure: (error) => heard.push(error.message),
  });
  let endListening = async () => {};
  let browser: Browser;
  let page: Page;

  beforeAll(async () => {
    await Promise.all([cards.start(), host.configure({ callsign: 'N1CALL-9', channels: [] })]);
    // The folder goes to the front of the path before listening begins and the host starts, so
    // that programs called by name are looked for there first.
    process.env.PATH = `${cards.folder}:${process.env.PATH}`;
    const input = { onSound: (sound: Int16Array) => other.hear(sound), onOverrun() {}, onEnd() {} };
    [browser, endListening] = await Promise.all([openBrowser(), listenTo(VALLEY, input), host.start()]);
    page = await browser.newPage({ viewport: { width: 1280, height: 900 } });
  });
  afterAll(async () => {
    await browser.close();
    expect(await host.stop()).toBe(0);
    // Listening ends before the other station is stopped, so no more sound is handed to it by
    // then. The cards go last, after everything that uses them.
    await endListening();
    await other.stop();
    cards.stop();
  });

  test('a station with a sound card in place of a TNC hears and is heard', async () => {
    const complaints = complaintsOf(page);
    await page.goto(host.address);
    await page.getByRole('link', { name: 'Radio' }).click();
    await page.getByRole('button', { name: 'Add channel' }).click();
    await page.getByRole('menuitem', { name: /^Audio modem/ }).click();
    for (const row of ['Listen through', 'Transmit through']) {
      await page
        .getByRole('radiogroup', { name: row })
        .getByRole('radio', { name: /^Radio Hill/ })
        .click();
    }
    await page.getByRole('switch', { name: 'Off' }).click();
    // The host must have the card in use before the other station speaks, or the message could
    // pass unheard.
    await page.getByText('In use: Radio Hill').first().waitFor();

    await page.getByRole('link', { name: 'Messages' }).click();
    other.write(kissEncode(frameToAx25(frameOf('N2CALL>APRS,WIDE1-1::N1CALL-9 :Good morning{1'))));
    await page.getByRole('button', { name: /^N2CALL/ }).click();
    await page.getByRole('textbox', { name: 'Message N2CALL' }).fill('Same to you');
    await page.keyboard.press('Enter');
    const answer = /^N1CALL-9>.*::N2CALL {3}:Same to you\{/;
    // The answer has to be made into sound, played and decoded, so it gets up to 20 seconds.
    await expect.poll(() => heard.some((packet) => answer.test(packet)), { timeout: 20_000 }).toBe(true);
    expect(complaints).toEqual([]);
  });
});
