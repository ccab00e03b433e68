/*
 * Takes one message in and one out over a serial TNC that is picked by hand in the browser.
 * SerialTnc plays the radio's side: hear() sends a packet to the station, and packets collects
 * what the station transmits. The station starts without channels, so nothing can arrive before
 * the test has added the USB device.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { HAS_SOCAT } from '../serial-cable';
import { SerialTnc } from '../serial-tnc';
import { complaintsOf, openBrowser } from './browser';
import { DesktopHost } from './desktop-host';

describe.skipIf(!HAS_SOCAT || process.platform !== 'linux')('With socat on Linux, which this machine may lack', () => {
  const host = new DesktopHost();
  const tnc = new SerialTnc();
  let browser: Browser;
  let page: Page;

  beforeAll(async () => {
    await Promise.all([tnc.start(), host.configure({ callsign: 'N1CALL-9', channels: [] })]);
    // Must come before host.start(), so that the station looks in this folder first when it runs a
    // program to list devices.
    process.env.PATH = `${tnc.deviceLister()}:${process.env.PATH}`;
    [browser] = await Promise.all([openBrowser(), host.start()]);
    page = await browser.newPage({ viewport: { width: 1280, height: 900 } });
  });
  afterAll(async () => {
    await browser.close();
    expect(await host.stop()).toBe(0);
    await tnc.stop();
  });

  test('a TNC that is chosen from the computer’s USB devices receives and sends', async () => {
    const complaints = complaintsOf(page);
    await page.goto(host.address);
    await page.getByRole('link', { name: 'Radio' }).click();
    await page.getByRole('button', { name: 'Add channel' }).click();
    await page.getByRole('menuitem', { name: /^USB TNC/ }).click();
    await page.getByRole('button', { name: /^Mobilinkd serial device.*1209:0001/ }).click();
    await page.getByRole('button', { name: /^Mobilinkd serial device, CONNECTED/ }).waitFor();

    await page.getByRole('link', { name: 'Messages' }).click();
    tnc.hear('N2CALL>APRS,WIDE1-1::N1CALL-9 :Good morning{1');
    await page.getByRole('button', { name: /^N2CALL/ }).click();
    await page.getByRole('textbox', { name: 'Message N2CALL' }).fill('Same to you');
    await page.keyboard.press('Enter');
    // An APRS addressee fills nine characters, so N2CALL is followed by three spaces. The station
    // may transmit other packets first, so this polls until the newest one is the message.
    await expect.poll(() => tnc.packets.at(-1)).toMatch(/^N1CALL-9>.*::N2CALL {3}:Same to you\{/);
    expect(complaints).toEqual([]);
  });
});
