/*
 * Runs KissTransport against streams held in memory and a clock that the tests move by hand.
 * `linkWith` adds the streams made for its link to `streams`, so a reconnect shows up as the next
 * entry. A test plays the radio by telling `data` some bytes or `closed` a loss, then reads what
 * the link wrote, delivered or reported. `time.advance` lets due timers run, while `time.sleep`
 * only moves the clock, as on a phone that was asleep.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { frameToAx25, KissCommand, KissDeframer, kissEncode, type RawLinkFrame } from '../core';
import type { UndecodedReport } from '../foundation/logs/link-journal';
import { DrivenTime } from '../test/driven-time';
import { frameOf } from '../test/frame-of';
import { writeLinkFrame } from './connected-mode/ax25-link-frame';
import { KissTransport, type KissTransportOptions } from './kiss-transport';
import { ListenerSet } from './listener-set';
import type { ByteStream } from './streams/byte-stream';
import { TransportHub } from './transport-hub';

const PACKET = 'M0ABC-9>APRS,WIDE1-1:>over here';
const OWN = 'N1CALL>APRS:>on the air';

let time: DrivenTime;
let streams: TestStream[];
beforeEach(() => {
  time = new DrivenTime();
  streams = [];
});

test('a TNC gets its parameters and is asked for its battery each time it connects', async () => {
  const link = linkWith({ port: 3, tncConfig: { txDelay: 300, fullDuplex: true }, askBattery: true });
  await link.connect();
  // The parameters go out first and the battery question last. A value is written as one byte, so
  // 300 becomes 300 - 256 = 44, and `true` becomes 1.
  expect(streams[0]?.frames()).toEqual([
    { port: 3, command: KissCommand.TxDelay, data: Uint8Array.of(300 & 0xff) },
    { port: 3, command: KissCommand.FullDuplex, data: Uint8Array.of(1) },
    { port: 3, command: KissCommand.SetHardware, data: Uint8Array.of(6) },
  ]);

  // The voltage is in the two bytes after the 6, high byte first: 0x0fa0 is 4000 mV. The answer
  // comes on port 0 although the link uses port 3, and must count all the same.
  streams[0]?.data.tell(kissEncode(Uint8Array.of(6, 0x0f, 0xa0), KissCommand.SetHardware, 0));
  expect(link).toMatchObject({ batteryMv: 4000, batterySupported: true });

  streams[0]?.closed.tell();
  await time.advance(1000);
  expect(streams[1]?.frames()).toHaveLength(3);
});

test('a TNC that never tells its voltage is left alone after three questions, until it connects again', async () => {
  const link = linkWith({ askBattery: true });
  await link.connect();
  // The question at connect is the first; the others follow after 5 and 10 minutes. At 15 minutes
  // three have gone unanswered, so the link settles on unsupported and writes no more.
  for (let minutes = 0; minutes < 60; minutes++) {
    time.sleep(60_000);
    link.maybeAskBattery();
  }
  expect(streams[0]?.frames()).toHaveLength(3);
  expect(link.batterySupported).toBe(false);
});

test('only frames on its own KISS port are delivered, and the others hint at the right one', async () => {
  const link = linkWith({ port: 1 });
  const heard: string[] = [];
  link.onFrame((frame) => heard.push(frame.raw));
  await link.connect();
  const onPort = (port: number) => kissEncode(frameToAx25(frameOf(PACKET)), KissCommand.DataFrame, port);
  for (const port of [0, 4, 1, 4]) streams[0]?.data.tell(onPort(port));
  expect(heard).toEqual([PACKET]);
  expect(link).toMatchObject({ framesReceived: 1, framesOnOtherPorts: 3 });
  expect(link.busiestOtherPort()).toBe(4);
});

test('frames of connected mode and of other protocols pass whole, both ways, to the hub', async () => {
  const link = linkWith({});
  const hub = new TransportHub({ timing: time });
  const linkFrames: RawLinkFrame[] = [];
  const pids: unknown[] = [];
  hub.add(link);
  hub.onLinkFrame((frame) => linkFrames.push(frame));
  hub.onOtherFrame((frame) => pids.push(frame.pid));
  await link.connect();

  const [destination, source] = [frameOf(PACKET).source, frameOf(OWN).source];
  // All 256 byte values, so that the payload holds the bytes KISS uses as delimiter and escape,
  // which have to survive encoding and decoding.
  const info = Uint8Array.from({ length: 256 }, (_, byte) => byte);
  const iFrame = writeLinkFrame({ type: 'I', command: true, destination, source, info });
  await link.sendLinkFrame(iFrame);
  await link.send({ ...frameOf(OWN), pid: 0xbb });
  for (const bytes of streams[0]?.written ?? []) streams[0]?.data.tell(bytes);
  expect(linkFrames.map(({ type, bytes }) => [type, bytes])).toEqual([['I', iFrame]]);
  expect(pids).toEqual([0xbb]);
});

describe('on a text link', () => {
  // The longest payload that fits, after the 13 bytes of "N1CALL>APRS:>".
  const limits: [options: KissTransportOptions, maxWriteBytes: number | undefined, longest: number][] = [
    [{ lineEnding: '\n' }, undefined, 251],
    [{ lineEnding: '\r\n' }, undefined, 250],
    [{ lineEnding: '\n' }, 100, 99],
  ];
  test.each(limits)('%o with writes up to %s takes %i bytes', async (options, maxWriteBytes, longest) => {
    // The link's own limit is 252 bytes with the line ending: 252 - 1 = 251, or 250 with CR LF. A
    // stream that takes 100 bytes at once lowers it to 100 - 1 = 99, whereas 1000 changes nothing.
    const link = linkWith({ framing: 'tnc2', ...options }, { maxWriteBytes: () => maxWriteBytes ?? 1000 });
    await link.connect();
    const line = `N1CALL>APRS:>${'x'.repeat(longest - 13)}`;
    await link.send(frameOf(line));
    expect(streams[0]?.written).toEqual([new Uint8Array(Buffer.from(line + options.lineEnding))]);
    const tooLong = `This packet is ${longest + 1} bytes; the radio takes at most ${longest}.`;
    await expect(link.send(frameOf(`${line}x`))).rejects.toThrow(tooLong);
  });

  test('ten megabytes without a line end are dropped piece by piece, as is a line too long, and reported once', async () => {
    const reports: UndecodedReport[] = [];
    const heard: string[] = [];
    const link = linkWith({ framing: 'tnc2', onUndecoded: (report) => reports.push(report) });
    link.onFrame((frame) => heard.push(frame.raw));
    await link.connect();
    // One byte over the 1024 that a line may have, so the first piece is already too long, and the
    // pieces after it count as the rest of the same line.
    const piece = new Uint8Array(1025).fill(0x41);
    for (let sent = 0; sent < 10_000_000; sent += piece.length) streams[0]?.data.tell(piece);
    streams[0]?.data.tell(Buffer.from(`${PACKET}\r\n${PACKET.padEnd(1025)}\r\n${PACKET.slice(0, 9)}`));
    streams[0]?.data.tell(Buffer.from(`${PACKET.slice(9)}\n`));
    expect(reports.map(({ error, length }) => [error, length])).toEqual([['text link sent a line with no end', 1025]]);
    expect(heard).toEqual([PACKET, PACKET]);
  });
});

test('a TNC on a serial port is told its parameters again once a board that starts anew would hear them', async () => {
  const link = linkWith({ kind: 'kiss-serial', tncConfig: { txDelay: 70 } });
  await link.connect();
  // A serial link repeats its parameters 5 seconds after it came up, if the same stream is still
  // in use. The repeat schedules no other, so there are two writes and not more.
  await time.advance(5000);
  const told = kissEncode(Uint8Array.of(70), KissCommand.TxDelay);
  expect(streams[0]?.written).toEqual([told, told]);
});

test('a device that turns out to speak text, or only to listen, is taken as it is', async () => {
  // What the stream says of itself wins over the options once it is open. Being receive-only, it
  // isn't even sent the configured TX delay.
  const link = linkWith({ tncConfig: { txDelay: 30 } }, { framing: () => 'tnc2', receiveOnly: () => true });
  await link.connect();
  await expect(link.send(frameOf(OWN))).rejects.toThrow('Transport "tnc" is receive-only.');
  expect(streams[0]?.written).toEqual([]);
});

test('eight kinds of broken frames are reported, once each', async () => {
  const reports: UndecodedReport[] = [];
  const link = linkWith({ onUndecoded: (report) => reports.push(report) });
  await link.connect();
  // The 40 frames go through ten bad characters, four times each. Kinds are told apart by their
  // error text: the first eight are reported, the eighth marked as last, and `framesUndecoded`
  // still counts all 40.
  for (let i = 0; i < 40; i++) {
    const broken = frameToAx25(frameOf(PACKET));
    // No letter of a callsign: the error names it.
    broken[0] = 2 * (i % 10);
    streams[0]?.data.tell(kissEncode(broken));
  }
  expect(new Set(reports.map(({ error }) => error)).size).toBe(8);
  expect(reports.map(({ last }) => last)).toEqual([...Array(7).fill(false), true]);
  expect(link.framesUndecoded).toBe(40);
});

test('a radio that hangs gets no packets that it would send long after, until it answers again', async () => {
  const link = linkWith({});
  await link.connect();
  const [stream] = streams;
  let answer = () => {};
  const written = vi.spyOn(stream!, 'write').mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const first = link.send(frameOf(OWN));
  // One millisecond over the 30 seconds a write may stay unanswered. The second packet is refused
  // before it gets to the stream, so the count of writes stays at 1.
  time.sleep(30_001);
  await expect(link.send(frameOf(OWN))).rejects.toThrow('"tnc" hasn\'t taken the packets before this one.');
  expect(written).toHaveBeenCalledTimes(1);
  answer();
  await first;
  await link.send(frameOf(OWN));
  expect(written).toHaveBeenCalledTimes(2);
});

test.each([
  ['hears nothing either is dialled anew after five minutes', '', 0, 'reconnecting'],
  ['still hears others has the first one, and waits for a free channel', 'M0ABC>APRS:>busy here', 1, 'connected'],
])('a radio that takes no packets and %s', async (_, heard, sent, state) => {
  const link = linkWith({}, { write: () => new Promise(() => {}) });
  await link.connect();
  void link.send(frameOf(OWN));
  if (heard !== '') streams[0]?.data.tell(kissEncode(frameToAx25(frameOf(heard))));
  // After 30 seconds the pending packet counts as sent only if bytes have come in since it was
  // written; in silence its promise stays open.
  await time.advance(30_000);
  expect(link.framesSent).toBe(sent);
  // 30,000 + 270,001 ms is just over the five minutes counted from the first unanswered write.
  // Only a link that has received nothing since then is given up; the other merely refuses the
  // packet.
  time.sleep(270_001);
  await expect(link.send(frameOf(OWN))).rejects.toThrow("hasn't taken");
  expect(link.state).toBe(state);
});

describe('a lost link', () => {
  test('is dialled again after growing waits, which start anew once it has stayed up', async () => {
    const link = linkWith({});
    await link.connect();
    const waits: number[] = [];
    // Ten seconds up are too short to clear the count, so the wait doubles from 1000 to 4000. The
    // 40 seconds before the fourth loss bring it back to 1000.
    for (const upFor of [10_000, 10_000, 10_000, 40_000, 10_000]) {
      await time.advance(upFor);
      streams.at(-1)?.closed.tell(new Error('unplugged'));
      expect(link).toMatchObject({ state: 'reconnecting', lastError: { message: 'unplugged' } });
      const [wait = 0] = time.waits;
      waits.push(wait);
      await time.advance(wait);
    }
    expect(waits).toEqual([1000, 2000, 4000, 1000, 2000]);
  });

  test('is dialled when a phone wakes up, though its timers stood still', async () => {
    const link = linkWith({});
    await link.connect();
    streams[0]?.closed.tell();
    expect(link.lastError?.message).toBe('The other side has ended the connection.');
    // The wait is 1000 ms. At 999 the pump must not dial; one millisecond later it does, though no
    // timer has run.
    time.sleep(999);
    link.pumpReconnect();
    expect(streams).toHaveLength(1);
    time.sleep(1);
    link.pumpReconnect();
    await time.advance(0);
    expect(link.state).toBe('connected');
    await time.advance(60_000);
    expect(streams).toHaveLength(2);
  });

  test('comes back also after there was no stream to open', async () => {
    let isPluggedIn = false;
    const link = new KissTransport(
      'tnc',
      () => {
        if (!isPluggedIn) throw new Error('no such port');
        return new TestStream();
      },
      { timing: time },
    );
    await expect(link.connect()).rejects.toThrow('no such port');
    expect(link).toMatchObject({ state: 'reconnecting', lastError: { message: 'no such port' } });
    isPluggedIn = true;
    await time.advance(2000);
    expect(link.state).toBe('connected');
  });
});

test('connecting twice opens one stream, and a closed link ignores one that opens late', async () => {
  const link = linkWith({});
  let finishOpening = () => {};
  // Has to be set after `linkWith`, which puts back an `opening` that ends at once. The stream
  // reads it when it is opened.
  opening = () =>
    new Promise((resolve) => {
      finishOpening = resolve;
    });
  const connects = [link.connect(), link.connect()];
  await time.advance(0);
  expect(streams).toHaveLength(1);
  await link.close();
  finishOpening();
  await Promise.all(connects);
  await time.advance(600_000);
  expect(link.state).toBe('closed');
  expect(streams).toHaveLength(1);
  // `open` sets this flag to true when it ends late, so false shows that the link closed the
  // stream afterwards.
  expect(streams[0]?.isOpen).toBe(false);
});

test('a TNC that takes nothing, or never lets go of its port, holds up nobody who works on the links', async () => {
  const never = () => new Promise<void>(() => {});
  const link = linkWith({ tncConfig: { txDelay: 30 } }, { write: never, close: never });
  // Completes although the first write never does, because the dial doesn't wait for the greeting.
  await link.connect();
  const closing = link.close();
  await time.advance(10_000);
  await closing;
  expect(link.state).toBe('closed');
});

let opening: () => Promise<void> = async () => {};

/**
 * Abilities are put on the stream object itself, where they hide the class's methods: with a
 * `write` of its own, a stream no longer fills `written`. The fixed `random` keeps the waits
 * repeatable.
 */
function linkWith(options: KissTransportOptions, abilities: Partial<ByteStream> = {}): KissTransport {
  opening = async () => {};
  const createStream = () => {
    const stream = Object.assign(new TestStream(), abilities);
    streams.push(stream);
    return stream;
  };
  return new KissTransport('tnc', createStream, { timing: time, random: () => 0, ...options });
}

class TestStream implements ByteStream {
  readonly written: Uint8Array[] = [];
  readonly data = new ListenerSet<[Uint8Array]>();
  readonly closed = new ListenerSet<[Error?]>();
  isOpen = false;

  async open(): Promise<void> {
    await opening();
    this.isOpen = true;
  }

  async close(): Promise<void> {
    this.isOpen = false;
  }

  async write(bytes: Uint8Array): Promise<void> {
    this.written.push(bytes);
  }

  onData(listener: (bytes: Uint8Array) => void) {
    return this.data.add(listener);
  }

  onClose(listener: (error?: Error) => void) {
    return this.closed.add(listener);
  }

  frames() {
    const deframer = new KissDeframer();
    return this.written.flatMap((bytes) => deframer.push(bytes));
  }
}
