/*
 * Runs whole RadioFiles instances against one another over a loopback frequency, in driven time. A
 * test joins stations to a Frequency, starts a file with send, moves the time, and then reads
 * rows, outcomes, logs and received files. Stations share the air and the clock but have a hub
 * each, so what one knows of another has come as frames. Because nothing moves until time.advance
 * is awaited, the order of sends, faults and advances in a test is part of what it checks. The
 * last test stands apart and checks just the journal text of request frames.
 */
import { expect, test, vi } from 'vitest';
import { parseCallsign } from '../../../core';
import { TransportHub } from '../../../links/transport-hub';
import { DrivenTime } from '../../../test/driven-time';
import { frameOf } from '../../../test/frame-of';
import { LoopbackChannel, type LoopbackTransport } from '../../../test/loopback';
import {
  encodeDirectoryFrame,
  encodeRequestFrame,
  PACSAT_BROADCAST,
  PID_PACSAT_BROADCAST,
  PID_PACSAT_DIRECTORY,
} from '../pacsat/pacsat-frames';
import { buildPacsatFile } from '../pacsat/pacsat-header';
import type { ReceivedPacsatFile } from '../pacsat/pacsat-receiving';
import { MAX_FILE_BODY, MAX_UNPACKED } from '../pacsat/pacsat-timing';
import type { IncomingRadioTransfer } from '../pacsat/radio-transfer';
import { describeFileFrame } from './file-frame-text';
import type { RadioFilesDeps } from './radio-files-deps';
import { RadioFiles } from './radio-files-runtime';

const MINUTE = 60_000;
const CHANNEL = 'tnc';

/** Stations on one frequency, in a time that stands still until a test moves it. */
class Frequency {
  readonly time = new DrivenTime();
  /**
   * The latency equals the step that packet advances by, so a frame sent there has been heard by
   * the time packet returns.
   */
  readonly air = new LoopbackChannel({ timing: this.time, latencyMs: 1000 });

  /**
   * Builds a station with a hub and link of its own, under the same channel id as the others. The
   * given deps are spread last and replace the defaults, so a test that passes its own callback
   * gets nothing in the matching array here.
   */
  async join(callsign: string, deps: Partial<RadioFilesDeps> = {}) {
    const hub = new TransportHub({ timing: this.time });
    const link = this.air.createTransport(CHANNEL);
    hub.add(link);
    await link.connect();
    const log: string[] = [];
    const outcomes: string[] = [];
    const received: ReceivedPacsatFile[] = [];
    const files = new RadioFiles({
      hub,
      callsign: () => callsign,
      timing: this.time,
      // Offers are accepted without a call to accept, unless a test overrides this.
      alwaysAccept: () => true,
      note: (text) => log.push(text),
      onOffer: () => {},
      onReceived: (file) => received.push(file),
      // Joins the outcome, the reason for a pause and the callsigns into one string, as in
      // "paused-traffic traffic Q3CCC Q4DDD-1". An undefined reason joins as empty text.
      onSendOutcome: ({ busyWith = [], pausedFor }, outcome) =>
        outcomes.push([outcome, pausedFor, ...busyWith].join(' ')),
      onChange: () => {},
      ...deps,
    });
    // Subscribes to the hub. It has to come before any traffic, or the station hears none of it.
    files.start([]);
    // Gives back the id or the reason for a refusal, both as plain strings, so a test can compare
    // either directly.
    const send = (bytes: number) => {
      const body = new Uint8Array(bytes);
      const sent = files.send({ channelId: CHANNEL, to: 'Q2BBB', body, name: 'a.bin', mimeType: 'text/plain' });
      return 'id' in sent ? sent.id : sent.refused;
    };
    // Rows come newest first, so this is the latest transfer, or undefined when there is none.
    const row = () => files.transfers()[0];
    return { files, hub, link, log, outcomes, received, send, row };
  }

  /** Somebody else transmits. */
  async packet(line: string): Promise<void> {
    // This transport is in no station's hub, so its packets reach the stations over the air alone.
    // It is made once and used again by later packets.
    this.other ??= this.air.createTransport('other');
    await this.other.connect();
    await this.other.send(frameOf(line));
    await this.time.advance(1000);
  }
  private other: LoopbackTransport | null = null;
}

test('a file gives way to others on the frequency, until it is told to keep on', async () => {
  const frequency = new Frequency();
  const sender = await frequency.join('Q1AAA');
  const receiver = await frequency.join('Q2BBB');
  const id = sender.send(400_000);
  await frequency.time.advance(20_000);
  expect(sender.row()?.transfer.state).toBe('sending');

  // The station itself and its correspondent belong there, whichever device they use, and old traffic is forgotten.
  for (const line of ['Q1AAA-7>APRS:>1', 'Q2BBB-9>APRS:>2', 'Q2BBB-9>APRS:>3', 'Q3CCC>APRS:>4']) {
    // hearOther skips a source whose base callsign is the station's own, so Q1AAA-7 doesn't count.
    // Q2BBB-9 is heard twice, because two packets from strangers are enough to pause the file
    // further down.
    await frequency.packet(line);
  }
  // Long enough for the first packet of Q3CCC to lapse. Were it still counted, the next packet of
  // Q3CCC would not be the start of a new count.
  await frequency.time.advance(2 * MINUTE);
  expect(sender.row()?.transfer.state).toBe('sending');
  await frequency.packet('Q3CCC>APRS:>5');
  await frequency.packet('Q4DDD-1>APRS:>6');
  expect(sender.row()).toMatchObject({
    transfer: { id, state: 'paused' },
    pausedFor: 'traffic',
    busyWith: ['Q3CCC', 'Q4DDD-1'],
  });
  expect(sender.outcomes).toEqual(['paused-traffic traffic Q3CCC Q4DDD-1']);

  sender.files.keepSending(id);
  // Three packets in a row are more than what paused the file before, so this would pause it again
  // if keepSending had not lifted the rule for this transfer.
  for (const text of ['7', '8', '9']) await frequency.packet(`Q3CCC>APRS:>${text}`);
  await frequency.time.advance(10 * MINUTE);
  expect(sender.row()).toMatchObject({ transfer: { state: 'done', completed: ['Q2BBB'] } });
  expect(receiver.received).toMatchObject([{ name: 'a.bin', from: 'Q1AAA', body: { length: 400_000 } }]);
});

test('a radio that hangs is tried again, and holds up no other', async () => {
  const frequency = new Frequency();
  const sender = await frequency.join('Q1AAA');
  // It has a loopback channel of its own, so nothing meant for it shows up among the frames
  // counted on the frequency.
  const hung = new LoopbackChannel().createTransport('hung');
  sender.hub.add(hung);
  await hung.connect();
  let tries = 0;
  // The promise stays unsettled. Its executor runs at once, so tries counts the calls, not the
  // completed sends.
  hung.send = () => new Promise(() => tries++);
  const file = { body: new Uint8Array(500), name: 'a.bin', mimeType: 'text/plain' };
  sender.files.send({ ...file, channelId: 'hung', to: null });
  await frequency.time.advance(1000);
  sender.send(500);
  await frequency.time.advance(MINUTE + 10_000);
  // A second call shows that waiting for the first was given up. The other file gets out meanwhile
  // because run starts the transmit of a channel without awaiting it.
  expect(tries).toBe(2);
  expect(frequency.air.transmitted).toHaveLength(3);
});

test('a file waits while a picture is on the air, before its offer and in its midst', async () => {
  const frequency = new Frequency();
  const sender = await frequency.join('Q1AAA');
  const receiver = await frequency.join('Q2BBB');
  const { link } = sender;
  const send = link.send.bind(link);
  const sendPicture = async () => {
    // Replaces send on the link itself, because files are transmitted on the links and not through
    // the hub.
    link.send = async () => {
      throw new Error('A picture or Morse code is on the air for longer than a packet can wait.');
    };
    await frequency.time.advance(5 * MINUTE);
    // Somebody tries to hurry it.
    sender.files.pause(id);
    // Resuming does not get round the busy radio: a second later the transfer must be held for the
    // same reason.
    sender.files.resume(id);
    await frequency.time.advance(1000);
    expect(sender.row()?.transfer).toMatchObject({ held: { why: 'radio' } });
    link.send = send;
  };
  // sendPicture reads this id when it runs, so it can be called only after this line.
  const id = sender.send(20_000);
  await sendPicture();
  await frequency.time.advance(MINUTE);
  expect(sender.row()?.transfer).toMatchObject({ state: 'sending', held: null });
  await sendPicture();
  await frequency.time.advance(5 * MINUTE);
  expect(sender.row()?.transfer.state).toBe('done');
  expect(receiver.received).toMatchObject([{ body: { length: 20_000 } }]);
  // Two pictures of more than five minutes each leave four such lines, which pins how little the
  // log says while a radio keeps refusing.
  expect(sender.log.filter((line) => line.includes('the radio takes nothing now'))).toHaveLength(4);
});

test('a file that is accepted while a picture is on the air arrives after it', async () => {
  const frequency = new Frequency();
  const sender = await frequency.join('Q1AAA');
  const receiver = await frequency.join('Q2BBB');
  // Only the receiver's link refuses. It still hears the offer and accepts it by itself, but its
  // answer can't go out until the mock is restored.
  const refused = vi.spyOn(receiver.link, 'send').mockRejectedValue(new Error('A picture is on the air.'));
  sender.send(2000);
  await frequency.time.advance(2.5 * MINUTE);
  refused.mockRestore();
  await frequency.time.advance(2 * MINUTE);
  expect(receiver.received).toHaveLength(1);
  expect(sender.row()?.transfer.state).toBe('done');
});

test('others count also where the internet is faster than their way over a digipeater', async () => {
  const frequency = new Frequency();
  const sender = await frequency.join('Q1AAA');
  await frequency.join('Q2BBB');
  const internet = new LoopbackChannel();
  const [here, server] = ['internet', 'server'].map((id) => internet.createTransport(id, { isLocalRF: false }));
  sender.hub.add(here!);
  await Promise.all([here!.connect(), server!.connect()]);
  sender.send(400_000);
  await frequency.time.advance(20_000);
  for (const line of ['Q3CCC>APRS:>1', 'Q3CCC>APRS:>2']) {
    // The internet copy comes first, and hearOther ignores it because it isn't local. The radio
    // copy of the same packet then reaches hearOther through the hub's provenance event, and that
    // one has to count.
    await server!.send(frameOf(line));
    await frequency.packet(line);
  }
  expect(sender.row()).toMatchObject({ pausedFor: 'traffic', busyWith: ['Q3CCC'] });
});

// The time a radio may be away before its file stays paused lies between these two values.
test.each([
  { away: 90_000, state: 'sending', pausedFor: undefined },
  { away: 150_000, state: 'paused', pausedFor: 'radio' },
])('a radio that is back after $away ms finds its file $state', async ({ away, state, pausedFor }) => {
  const frequency = new Frequency();
  const holds: boolean[] = [];
  const sender = await frequency.join('Q1AAA', { holdTimers: (hold) => holds.push(hold) });
  await frequency.join('Q2BBB');
  sender.send(20_000);
  await frequency.time.advance(20_000);
  await sender.link.close();
  // The next burst finds it gone.
  while (sender.row()?.transfer.state !== 'paused') await frequency.time.advance(1000);
  expect(sender.outcomes).toEqual(['paused-radio radio']);
  await frequency.time.advance(away);
  await sender.link.connect();
  // Longer than the 3000 ms between two looks at a missing radio, so at least one look falls
  // within it.
  await frequency.time.advance(5000);
  expect(sender.row()).toMatchObject({ transfer: { state } });
  expect(sender.row()?.pausedFor).toBe(pausedFor);
  // Nobody needs the clock once the radio has been away for too long.
  expect(holds.at(-1)).toBe(state === 'sending');
});

test('two radios on one frequency take a file once, and the second goes on when the first is gone', async () => {
  const frequency = new Frequency();
  const sender = await frequency.join('Q1AAA');
  const offers: string[] = [];
  const receiver = await frequency.join('Q2BBB', {
    alwaysAccept: () => false,
    onOffer: ({ channelId }) => offers.push(channelId),
  });
  // A second channel in the same hub gets a protocol station of its own, which hears the same
  // frames as the first.
  const second = frequency.air.createTransport('second');
  receiver.hub.add(second);
  await second.connect();
  sender.send(100_000);
  await frequency.time.advance(25_000);
  expect(offers).toEqual([CHANNEL]);
  expect(receiver.files.transfers()).toHaveLength(1);
  receiver.files.accept(receiver.row()!.transfer.id);
  await frequency.time.advance(20_000);
  // With its link closed, the first channel no longer counts as hearing the file. isElsewhere then
  // hands the partial file over to the second channel, so there is still one row and no new offer.
  await receiver.link.close();
  await frequency.time.advance(10 * MINUTE);
  expect(receiver.files.transfers()).toMatchObject([{ channelId: 'second', transfer: { state: 'done' } }]);
  expect(receiver.received).toHaveLength(1);
  expect(offers).toHaveLength(1);
});

test.each([
  ['back', -60],
  ['ahead', 60],
])('a file goes on when the clock is set %s, and its offer does not pass for an old one', async (_, minutes) => {
  const frequency = new Frequency();
  const sender = await frequency.join('Q1AAA');
  const receiver = await frequency.join('Q2BBB');
  sender.send(100_000);
  await frequency.time.advance(20_000);
  const { offeredAt } = receiver.row()!.transfer as IncomingRadioTransfer;
  frequency.time.setClock(minutes * MINUTE);
  // Rows are shifted by the gap between the clock and the uptime-based time. For -60 minutes,
  // offeredAt reads 3,600,000 ms earlier, while the station goes on counting in its own
  // undisturbed time.
  expect(receiver.row()!.transfer).toMatchObject({ offeredAt: offeredAt + minutes * MINUTE });
  await frequency.time.advance(10 * MINUTE);
  expect(sender.row()).toMatchObject({ transfer: { state: 'done' } });
});

test('whoever sends under a trusted callsign begins a few files at most, and then the operator is asked', async () => {
  const frequency = new Frequency();
  const offers: string[] = [];
  const { files } = await frequency.join('Q2BBB', { onOffer: ({ transfer }) => offers.push(transfer.name) });
  const liar = frequency.air.createTransport('liar');
  await liar.connect();
  const facts = { mimeType: 'text/plain', source: 'Q1AAA', destination: 'Q2BBB', now: 0 };
  for (let fileId = 1; fileId <= 7; fileId++) {
    // Filling with the file's number makes the seven bodies differ.
    const body = new Uint8Array(100).fill(fileId);
    const file = buildPacsatFile({ ...facts, body, name: `${fileId}.txt`, fileNumber: fileId });
    // Cuts the body off the end, so the frame carries the header alone and the announced files
    // stay unfinished.
    const header = { fileId, offset: 0, tOld: 0, tNew: 0, data: file.subarray(0, -body.length), last: true };
    const payload = String.fromCharCode(...encodeDirectoryFrame(header));
    const source = parseCallsign('Q1AAA')!;
    await liar.send({ source, destination: PACSAT_BROADCAST, path: [], payload, raw: '', pid: PID_PACSAT_DIRECTORY });
    // Lets the acceptance, which takeOffer puts off to a microtask, happen before the next offer
    // is counted.
    await frequency.time.advance(1000);
  }
  // The fifth offer finds four files on their way from Q1AAA and is accepted. The sixth finds
  // five, which reaches MOST_UNASKED, so it and the seventh go to onOffer.
  expect(files.transfers().filter(({ transfer }) => transfer.state === 'receiving')).toHaveLength(5);
  expect(offers).toEqual(['6.txt', '7.txt']);
});

test('nothing is sent while another device holds the station', async () => {
  const frequency = new Frequency();
  const sender = await frequency.join('Q1AAA');
  await frequency.join('Q2BBB');
  const id = sender.send(20_000);
  await frequency.time.advance(20_000);
  sender.hub.setTransmitHold('held elsewhere');
  await frequency.time.advance(MINUTE);
  const { length } = frequency.air.transmitted;
  sender.hub.setTransmitHold(null);
  await frequency.time.advance(MINUTE);
  // Lifting the hold does not set the file going again. It stays paused until resume is called,
  // and unlike a pause for traffic or a lost radio it is not reported as an outcome.
  expect(sender.row()).toMatchObject({ transfer: { state: 'paused' }, pausedFor: 'held' });
  expect(sender.outcomes).toEqual([]);
  sender.files.resume(id);
  await frequency.time.advance(5000);
  expect(frequency.air.transmitted.length).toBeGreaterThan(length);
  expect(sender.row()).toMatchObject({ transfer: { state: 'sending' } });
});

test('a file that cannot be sent is refused with the reason', async () => {
  const frequency = new Frequency();
  let callsign = 'N0CALL';
  // The callsign is read anew at each call, so changing the variable changes the station's
  // callsign midway.
  const { files, hub, link, send } = await frequency.join('', { callsign: () => callsign });
  expect(send(1)).toBe('callsign');
  // Lower case and a trailing space are accepted, because ownCallsign trims and upper-cases. The
  // next refusal is therefore for the hold, which is checked after the callsign.
  callsign = 'q1aaa ';
  hub.setTransmitHold('held elsewhere');
  expect(send(1)).toBe('held');
  hub.setTransmitHold(null);
  expect(send(MAX_UNPACKED + 1)).toBe('too-big');
  // send asks refusal about 0 bytes, since the size on the air isn't known before packing. A body
  // within MAX_UNPACKED that is still too large makes the protocol station throw, and send turns
  // that into the same reason.
  expect(send(MAX_FILE_BODY + 1)).toBe('too-big');
  expect(files.refusal(CHANNEL, MAX_FILE_BODY + 1)).toBe('too-big');
  await link.close();
  expect(send(1)).toBe('channel');
  expect(files.transfers()).toEqual([]);
});

test('unfinished files are kept now and then, and dropped when they are whole', async () => {
  const frequency = new Frequency();
  const keeping = () => {
    const kept: { readonly at: number; readonly withBytes: boolean }[] = [];
    const dropped: string[] = [];
    const keepPartial: RadioFilesDeps['keepPartial'] = (_, __, withBytes) =>
      kept.push({ at: frequency.time.now(), withBytes });
    return { kept, dropped, deps: { keepPartial, dropPartial: (id: string) => dropped.push(id) } };
  };
  const [sent, received] = [keeping(), keeping()];
  const sender = await frequency.join('Q1AAA', sent.deps);
  const receiver = await frequency.join('Q2BBB', received.deps);
  sender.send(400_000);
  await frequency.time.advance(20 * MINUTE);
  expect(receiver.received).toHaveLength(1);
  // What is sent stays the same, what is received grows.
  expect(sent.kept.map(({ withBytes }) => withBytes).indexOf(false)).toBe(1);
  expect(received.kept.every(({ withBytes }) => withBytes)).toBe(true);
  // After slice(1), place points at the entry before the current one. Times of 0, 15,000 and
  // 31,000 would give pauses of 15,000 and 16,000.
  const pauses = received.kept.slice(1).map(({ at }, place) => at - received.kept[place]!.at);
  expect(pauses.length).toBeGreaterThan(5);
  expect(Math.min(...pauses)).toBeGreaterThanOrEqual(15_000);
  // Each id appears once, because drop calls dropPartial only if the id was still among the kept
  // ones.
  expect([sent.dropped, received.dropped]).toEqual([[sender.row()!.transfer.id], [receiver.row()!.transfer.id]]);
});

test.each([
  [{ command: 'holes', holes: [] }, 'has every byte'],
  [{ command: 'holes', holes: [{ offset: 0, length: 9 }] }, 'missing 1 range(s)'],
  [{ command: 'start', holes: [] }, 'start sending'],
] as const)('the journal tells what %o asks for', (request, text) => {
  const info = encodeRequestFrame({ ...request, fileId: 7, blockSize: 240 });
  const [source, destination] = [parseCallsign('Q2BBB-3')!, parseCallsign('Q1AAA')!];
  // A frame holds its payload as a string with one character for each byte.
  const payload = String.fromCharCode(...info);
  const frame = { source, destination, path: [], payload, raw: '', pid: PID_PACSAT_BROADCAST };
  expect(describeFileFrame(frame)).toBe(`Q2BBB-3>Q1AAA file request #7: ${text}`);
  expect(describeFileFrame({ ...frame, payload: '' })).toBe('Q2BBB-3>Q1AAA file request, damaged');
});
