/*
 * Leads a fake browser port through choosing, opening, a disturbance, unplugging and plugging in
 * again, with the real `DesktopGpsReceiver` on top. `browserWith` puts the ports behind
 * `navigator.serial`, and `BrowserPort` logs each open and close, which is how the tests tell a
 * port that was kept from one opened anew. `settled` has to follow each event before the status is
 * read.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { SerialPortLike } from '../../../links/streams/serial-port';
import { DrivenTime, settled } from '../../../test/driven-time';
import { gpsSecond } from '../../../test/gps-sentences';
import { DesktopGpsReceiver } from './desktop-gps';
import { gpsPortLabel, settingForPort } from './gps-ports';
import { chooseWebSerialGps, listWebSerialGps, onWebSerialConnect, openWebSerialGps } from './web-serial-gps';

/** A port as browsers give it. */
class BrowserPort implements SerialPortLike {
  readable: ReadableStream<Uint8Array> | null = null;
  writable = null;
  calls: string[] = [];
  private readonly ids: ReturnType<SerialPortLike['getInfo']>;
  /**
   * Belongs to the newest stream; `renew` replaces it.
   */
  private sender: ReadableStreamDefaultController<Uint8Array> | null = null;

  constructor(usbVendorId?: number, usbProductId?: number) {
    this.ids = { usbVendorId, usbProductId };
  }

  getInfo = () => this.ids;

  async open({ baudRate }: { readonly baudRate: number }): Promise<void> {
    this.calls.push(`open ${baudRate}`);
    this.renew();
  }

  async close(): Promise<void> {
    this.calls.push('close');
    this.readable = null;
  }

  setSignals = async () => {};

  say(text: string): void {
    this.sender?.enqueue(Buffer.from(text, 'latin1'));
  }

  /** Unplugged; or, with a new stream, disturbed in a way that the port survives. */
  break(error: string, survives: boolean): void {
    // Taken first, because `renew` puts the new stream's controller in its place. The old stream
    // fails only after `readable` has changed, so whoever reads the error already finds the new
    // stream, or null for a lost port.
    const { sender } = this;
    if (survives) this.renew();
    else this.readable = null;
    sender?.error(new Error(error));
  }

  private renew(): void {
    this.readable = new ReadableStream({
      // Streams call `start` while they are constructed, so `sender` is set as soon as `renew`
      // returns.
      start: (sender) => {
        this.sender = sender;
      },
    });
  }
}

/**
 * `choose` stands for the user at the browser's dialog: a port is picked, an error is thrown. The
 * returned target lets a test send plug events.
 */
function browserWith(ports: readonly SerialPortLike[], choose: () => SerialPortLike | Error): EventTarget {
  const serial = Object.assign(new EventTarget(), {
    getPorts: async () => ports,
    async requestPort() {
      const picked = choose();
      if (picked instanceof Error) throw picked;
      return picked;
    },
  });
  vi.stubGlobal('navigator', { serial });
  return serial;
}
afterEach(() => {
  vi.unstubAllGlobals();
});

test('a browser’s receiver is chosen once, heard through a disturbance, and back as soon as it is plugged in', async () => {
  // Both have the same ids, so they share one entry in the list, and only the choice can tell them
  // apart.
  const [first, second] = [new BrowserPort(0x1546, 0x01a8), new BrowserPort(0x1546, 0x01a8)];
  const serial = browserWith([first, second, new BrowserPort()], () => second);
  expect((await listWebSerialGps()).map(gpsPortLabel)).toEqual(['USB 1546:01a8 · u-blox']);
  const choice = await chooseWebSerialGps();
  if (choice.kind !== 'chosen') throw new Error(choice.kind);

  const timing = new DrivenTime();
  const links = { list: listWebSerialGps, open: openWebSerialGps, connect: null };
  const receiver = new DesktopGpsReceiver({ timing, links, note: () => {} });
  const statusOf = () => receiver.snapshot.get().status;
  const endPlugs = onWebSerialConnect(() => receiver.reconnectNow());
  receiver.configure(settingForPort(choice.entry, 9600));
  await settled();
  second.say(gpsSecond(0));
  await settled();
  // The first port stays untouched although it comes first in the list and looks the same.
  expect([statusOf().kind, first.calls, second.calls]).toEqual(['fix', [], ['open 9600']]);

  // The port survives this. The log at the end shows no close or open for it, so reading went on
  // with the new stream.
  second.break('Framing error', true);
  await settled();
  second.say(gpsSecond(1));
  await settled();
  expect(receiver.latestFix()?.coords.speed).toBeCloseTo(5.14);
  second.break('The device has been lost.', false);
  await settled();
  expect(statusOf()).toMatchObject({ kind: 'unavailable', error: 'The device has been lost.' });
  // Nothing here moves `timing` on, so the port is opened again because of this event and not
  // after a wait.
  serial.dispatchEvent(new Event('connect'));
  await settled();
  // Still connecting, as the reopened port hasn't said anything yet.
  expect([statusOf().kind, second.calls]).toEqual(['connecting', ['open 9600', 'close', 'open 9600']]);
  endPlugs();
  receiver.stop();
});

// A port without USB ids is refused, and both errors of the dialog count as a cancelled choice
// instead of being thrown on.
test.each([
  [() => new BrowserPort(), 'not-usb'],
  [() => Object.assign(new Error('No port selected'), { name: 'NotFoundError' }), 'cancelled'],
  [() => Object.assign(new Error('Not allowed here'), { name: 'SecurityError' }), 'cancelled'],
])('%s is "%s"', async (choose, kind) => {
  browserWith([], choose);
  expect((await chooseWebSerialGps()).kind).toBe(kind);
});
