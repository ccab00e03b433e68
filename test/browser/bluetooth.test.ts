/*
 * Drives the page in a real browser against a fake BlueZ, so that Bluetooth goes through Chromium
 * and D-Bus to a simulated TNC. Packets go in by `bluez.hear`, and what the page transmits is read
 * back from `bluez.frames`. The one test walks through a refused pairing, a message each way and a
 * loss of power.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { ax25ToFrame } from '../../core';
import { HAS_DBUS } from '../dbus-daemon';
import { FakeBlueZ } from '../fake-bluez';
import { frameOf } from '../frame-of';
import { complaintsOf, openBrowser } from './browser';
import { MOUSE, setUpStation } from './first-steps';
import { type Site, serveSite } from './site';

describe.skipIf(!HAS_DBUS || process.platform !== 'linux')('With D-Bus on Linux, which this machine may lack', () => {
  const bluez = new FakeBlueZ();
  let browser: Browser;
  let site: Site;
  let page: Page;

  beforeAll(async () => {
    await bluez.start();
    // On Linux, Chromium has Bluetooth only for those who ask for it.
    [browser, site] = await Promise.all([openBrowser('--enable-blink-features=WebBluetooth'), serveSite()]);
    page = await browser.newPage({ viewport: { width: 1280, height: 900 } });
  });
  afterAll(async () => {
    await browser.close();
    site.stop();
    await bluez.stop();
  });

  const press = (role: 'button' | 'menuitem', name: string | RegExp) => page.getByRole(role, { name }).click();
  const tncIs = (state: string) =>
    page.getByRole('button', { name: new RegExp(`^TNC4 Mobilinkd, ${state}`) }).waitFor();

  test('a page without a host receives and sends by a TNC that refused at first, and finds it again', async () => {
    const complaints = complaintsOf(page);
    // Keeps the page off the internet. The aborted requests cause the `net::ERR_FAILED` complaints
    // that the last check leaves out.
    await page.route(/^https:/, (request) => request.abort());
    await page.goto(site.address);
    await setUpStation(page, MOUSE);
    await page.getByRole('link', { name: 'Radio' }).click();
    await press('button', 'Add channel');
    await press('menuitem', /^Bluetooth LE TNC/);
    // Set before the device is chosen, so the first attempt fails. Once it counts as paired, the
    // page has to connect without another choice.
    bluez.isPaired = false;
    await choose('TNC4 Mobilinkd');
    await tncIs('RECONNECTING');
    bluez.isPaired = true;
    await tncIs('CONNECTED');

    await page.getByRole('link', { name: 'Messages' }).click();
    // APRS pads the addressee to nine characters, hence one space after N1CALL-9 here and three
    // after N2CALL in the reply. The number after the brace asks for an acknowledgement.
    bluez.hear(frameOf('N2CALL>APRS,WIDE1-1::N1CALL-9 :Good morning{1'));
    await press('button', /^N2CALL/);
    await page.getByText('Good morning', { exact: true }).last().waitFor();
    await page.getByRole('textbox', { name: 'Message N2CALL' }).fill('Same to you');
    await page.keyboard.press('Enter');
    await hasSent(/^N1CALL-9>.*::N2CALL {3}:Same to you\{/);
    expect(Math.max(...bluez.pieces)).toBe(20);

    await page.getByRole('link', { name: 'Radio' }).click();
    bluez.powerTnc(false);
    await tncIs('RECONNECTING');
    bluez.powerTnc(true);
    await tncIs('CONNECTED');
    // Only this packet, heard after the power came back, has number 2, so `ack2` proves that both
    // directions work again.
    bluez.hear(frameOf('N2CALL>APRS,WIDE1-1::N1CALL-9 :Still there?{2'));
    await hasSent(/:ack2$/);
    expect(complaints.filter((text) => !text.endsWith('net::ERR_FAILED'))).toEqual([]);
  });

  /** Takes a device in the browser's own chooser, once it is listed there. */
  async function choose(name: string): Promise<void> {
    const devTools = await page.context().newCDPSession(page);
    await devTools.send('DeviceAccess.enable');
    // The listener has to stand before the button opens the chooser. Prompts that don't list the
    // device yet are passed over until one does.
    const listed = new Promise<{ id: string; deviceId: string }>((resolve) => {
      devTools.on('DeviceAccess.deviceRequestPrompted', ({ id, devices }) => {
        const device = devices.find((one) => one.name === name);
        if (device) resolve({ id, deviceId: device.id });
      });
    });
    await press('button', 'CHOOSE A DEVICE');
    await devTools.send('DeviceAccess.selectPrompt', await listed);
  }

  async function hasSent(packet: RegExp): Promise<void> {
    const packets = () => {
      // Sent frames are decoded from AX.25 and matched as text. Those that can't be decoded are
      // dropped rather than failing the check.
      const frames = bluez.frames.map(({ data }) => ax25ToFrame(data));
      return frames.flatMap((frame) => (frame.ok ? frame.value.raw : []));
    };
    await expect.poll(packets).toContainEqual(expect.stringMatching(packet));
  }
});
