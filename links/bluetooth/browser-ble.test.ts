/*
 * Runs the browser's Bluetooth module against a fake device behind a stubbed `navigator`, through
 * the real GATT link, stream and KISS transport. What the fake says travels up as characteristic
 * events until a whole line makes a frame, and a sent frame travels down to the fake, which
 * records the write. The table at the end covers requests for a device that fail. The stub is
 * undone after each test, but the module's own state, such as the devices picked so far, lasts
 * from one test to the next.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { frameOf } from '../../test/frame-of';
import { KissTransport } from '../kiss-transport';
import { createBleStream } from './ble';
import { NUS_RX, NUS_SERVICE, NUS_TX } from './ble-services';
import { browserBle } from './browser-ble';

afterEach(() => vi.unstubAllGlobals());

/** A tracker that sends and takes lines of text, as a browser with Bluetooth presents it. */
class FakeTracker extends EventTarget {
  readonly id = 'a1';
  readonly name = 'LoRa tracker';
  readonly written: string[] = [];
  /**
   * The module subscribes to events and reads `value` on the same object, so the fields are put
   * onto an EventTarget.
   */
  readonly sends = Object.assign(new EventTarget(), {
    uuid: NUS_TX,
    properties: { notify: true },
    value: new DataView(new ArrayBuffer(0)),
    startNotifications: async () => {},
  });
  readonly takes = {
    uuid: NUS_RX,
    properties: { write: true },
    // One entry for each write, so a packet sent in pieces would show as several.
    writeValueWithResponse: async (bytes: Uint8Array) => void this.written.push(Buffer.from(bytes).toString()),
  };
  readonly gatt = {
    connect: async () => ({
      getPrimaryServices: async () => [{ uuid: NUS_SERVICE, getCharacteristics: async () => [this.sends, this.takes] }],
    }),
    disconnect: () => {},
  };

  say(text: string): void {
    // The copy gets a buffer of its own. A small Buffer may sit in a larger shared one, and the
    // view on `bytes.buffer` would then show foreign bytes.
    const bytes = Uint8Array.from(Buffer.from(text));
    this.sends.value = new DataView(bytes.buffer);
    this.sends.dispatchEvent(new Event('characteristicvaluechanged'));
  }
}

test('a tracker that was picked in the browser gets and sends packets as text', async () => {
  const tracker = new FakeTracker();
  vi.stubGlobal('navigator', { bluetooth: { requestDevice: async () => tracker } });
  expect(await browserBle.requestDevice()).toMatchObject({ address: 'a1', name: 'LoRa tracker' });
  // This address was never picked and the fake offers no `getDevices`, so the lookup finds
  // nothing.
  await expect(createBleStream('b2', 'auto', '', browserBle).open()).rejects.toThrow('Choose it again');

  const link = new KissTransport('ble', () => createBleStream('a1', 'auto', '', browserBle));
  const heard: string[] = [];
  link.onFrame((frame) => heard.push(frame.raw));
  await link.connect();
  // Without a line end this is only half a packet, and must not be told as a frame.
  tracker.say('M0ABC-9>APRS:>over');
  tracker.say(' here\n');
  expect(heard).toEqual(['M0ABC-9>APRS:>over here']);
  const sent = 'N1CALL-5>APRS:>and here, in one piece although it is long';
  await link.send(frameOf(sent));
  expect(tracker.written).toEqual([`${sent}\n`]);
  await link.close();
});

const notFound = (message: string) => new DOMException(message, 'NotFoundError');

test.each([
  [notFound('User cancelled the requestDevice() chooser.'), null],
  // Bluefy's way to say the same.
  [2, null],
  [notFound('Bluetooth adapter not available.'), 'not available'],
  [notFound('User denied the browser permission to scan for Bluetooth devices.'), 'denied'],
])('whoever gets no device to choose reads why, unless they closed the chooser: %s', async (thrown, told) => {
  const requestDevice = async () => {
    throw thrown;
  };
  vi.stubGlobal('navigator', { bluetooth: { requestDevice } });
  const asked = browserBle.requestDevice();
  if (told === null) expect(await asked).toBeNull();
  else await expect(asked).rejects.toThrow(told);
});
