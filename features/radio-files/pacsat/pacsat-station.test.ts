/*
 * Runs PacsatStation in simulated time, so hours of radio traffic pass at once and no real clock
 * or radio is involved. The first group of tests lets several stations talk over a modelled
 * half-duplex channel that delays, loses and repeats frames; it checks that whole files get
 * across. The other groups drive a single station by hand, with built frames going in and the
 * frames from its ticks coming out, to pin down exact times, limits and failures. Time only moves
 * when a test passes a later value, and stations are ticked at the moments they ask for. Random
 * numbers come from seeded generators, so a failing run can be repeated exactly.
 */
import { gunzipSync, gzipSync } from 'node:zlib';
import { describe, expect, test } from 'vitest';
import { type Callsign, parseCallsign } from '../../../core';
import { frameBits } from './link-rate';
import type { StationFrame } from './pacsat-air';
import {
  decodeRequestFrame,
  encodeBroadcastFrame,
  encodeDirectoryFrame,
  encodeRequestFrame,
  PACSAT_BROADCAST,
  PID_PACSAT_BROADCAST,
  PID_PACSAT_DIRECTORY,
  type RequestFrame,
} from './pacsat-frames';
import {
  buildPacsatFile,
  type PacsatFileInfo,
  type PacsatFileSpec,
  PfhItem,
  parsePacsatHeader,
  sameBytes,
} from './pacsat-header';
import type { ReceivedPacsatFile } from './pacsat-receiving';
import { type HeardStationFrame, PacsatStation, type PacsatStationOptions } from './pacsat-station';
import { MAX_FILE_BODY, MAX_OFFERED_FILE, MAX_UNPACKED } from './pacsat-timing';
import type { RadioCodec } from './radio-body';
import { type IncomingRadioTransfer, offerLapsed, type RadioTransfer } from './radio-transfer';

const HOUR = 3_600_000;
const codec: RadioCodec = {
  gzip: (bytes) => gzipSync(bytes, { level: 9 }),
  // The limit goes to zlib, which throws once the output would exceed it instead of inflating the
  // rest. The copy turns zlib's Buffer into a plain Uint8Array.
  gunzip: (bytes, limit) => new Uint8Array(gunzipSync(bytes, { maxOutputLength: limit })),
};

describe('on a shared channel', () => {
  test.each([
    { size: 0, loss: 0, bps: 1200 },
    { size: 240, loss: 0.3, bps: 1200 },
    { size: 20_000, loss: 0.2, bps: 1200 },
    // The link is slower, and faster, than the station was told.
    { size: 20_000, loss: 0.1, bps: 300 },
    { size: 200_000, loss: 0.1, bps: 9600 },
  ])('$size bytes reach one station at $bps bit/s with $loss lost', ({ size, loss, bps }) => {
    // The body depends on its size alone, so the three seeds change which frames are lost or
    // doubled, not what is sent.
    for (let seed = 1; seed <= 3; seed++) {
      const channel = new Channel({ loss, bps, seed });
      const [sender, receiver] = [channel.join('N0AA-1'), channel.join('N0BB')];
      const body = noise(size);
      const id = channel.send(sender, body, 'N0BB');
      // Without a condition the run ends only when the air is free and no station wants to be
      // woken, so a transfer still being retried would keep it going.
      channel.run();
      expect(sender.station.transfer(id)).toMatchObject({ state: 'done', completed: ['N0BB'] });
      expect(receiver.received).toMatchObject([
        { from: 'N0AA-1', name: 'photo.bin', mimeType: 'image/png', toAll: false },
      ]);
      expect(sameBytes(receiver.received[0]!.body, body)).toBe(true);
    }
  });

  test.each([0, 0.2])('everyone gets it with %f lost, whenever they tune in or make up their mind', (loss) => {
    const channel = new Channel({ loss, bps: 1200, seed: 4 });
    const sender = channel.join('N0AA');
    const [early, slow, late] = [channel.join('N0BB'), channel.join('N0CC'), channel.join('N0DD')];
    // The text is 40 characters 2000 times over, so 80,000 bytes that shrink to little, followed
    // by 15,000 that don't shrink. That makes compression worthwhile and still leaves a file of
    // many frames. The size expected below is the one before compression, 95,000.
    const text = new TextEncoder().encode('CQ CQ CQ de N0AA, the repeater is back. '.repeat(2000));
    const body = new Uint8Array([...text, ...noise(15_000)]);
    const id = channel.send(sender, body, null);
    // The condition serves as a hook here: it is called before each step, the first included, and
    // never ends the run. One station hears nothing in the first minute, another leaves the offer
    // unanswered until 200 seconds have passed.
    channel.run(() => {
      late.deaf = channel.now < 60_000;
      slow.accepts = channel.now > 200_000;
      return false;
    });
    expect(sender.station.transfer(id)).toMatchObject({ state: 'done', compressed: true, size: body.length });
    for (const { received } of [early, slow, late]) {
      expect(received).toHaveLength(1);
      expect(sameBytes(received[0]!.body, body)).toBe(true);
    }
  });

  test('a file goes on after both stations were restarted, and under a new number', () => {
    const channel = new Channel({ loss: 0.1, bps: 1200, seed: 5 });
    const [sender, receiver] = [channel.join('N0AA'), channel.join('N0BB')];
    const body = noise(40_000);
    const id = channel.send(sender, body, 'N0BB');
    // Returns a condition for run, so the channel stops midway with at least that many bytes
    // received.
    const arrived = (bytes: number) => () => receiver.incoming().some(({ receivedBytes }) => receivedBytes >= bytes);
    channel.run(arrived(15_000));

    // Both snapshots have to be taken before the restarts, because a restart replaces the station
    // and its transfers with it.
    const outgoing = sender.station.snapshotOutgoing(id)!;
    const incoming = receiver.station.snapshot(receiver.station.partialIds()[0]!)!;
    sender.restart();
    receiver.restart();
    expect(sender.station.restoreOutgoing(outgoing, channel.now)).toBe(id);
    expect(receiver.station.restore(incoming, channel.now)).toBe(incoming.id);
    // Neither side goes on by itself after being restored. Only the sender is resumed below; the
    // receiver has to pick its file up from what it then hears.
    expect([...sender.station.transfers(), ...receiver.incoming()]).toMatchObject([
      { state: 'paused' },
      { state: 'stalled' },
    ]);
    sender.station.resume(id, channel.now);
    channel.run(arrived(30_000));

    // Cancelling and sending again gives the same body a new file number. The receiver must
    // recognise the content and keep its 30,000 bytes, which is what resumed stands for.
    sender.station.cancel(id, channel.now);
    channel.run();
    expect(receiver.incoming()).toMatchObject([{ state: 'stalled' }]);
    const again = channel.send(sender, body, 'N0BB');
    // Taken after send, which puts nothing on the air by itself, so the difference counts the
    // frames of the second attempt alone. At 240 bytes a frame the whole body would need 167, so
    // staying below 100 shows that the first part was not repeated.
    const sentBefore = channel.frames;
    channel.run();
    expect(sender.station.transfer(again)!.state).toBe('done');
    expect(receiver.incoming()).toMatchObject([{ state: 'done', resumed: true }]);
    expect(sameBytes(receiver.received[0]!.body, body)).toBe(true);
    // A quarter of the pieces was missing.
    expect(channel.frames - sentBefore).toBeLessThan(100);
  });

  test('files take turns, at one station and between stations', () => {
    const channel = new Channel({ loss: 0, bps: 1200, seed: 6 });
    const [first, second] = [channel.join('N0AA'), channel.join('N0BB')];
    // The sizes differ on purpose: noise of equal size is identical, and a wrong order would then
    // go unnoticed.
    const bodies = [noise(6000), noise(7000), noise(8000)];
    channel.send(first, bodies[0]!, 'N0BB');
    const queued = channel.send(first, bodies[1]!, 'N0BB');
    // Stops while the first file is on its way, so the second one must be waiting in its own
    // station's queue and the other station's file must wait for the frequency.
    channel.run(() => second.incoming().some(({ receivedBytes }) => receivedBytes > 1000));
    expect(first.station.transfer(queued)).toMatchObject({ held: { why: 'queue', name: 'photo.bin' } });
    const other = channel.send(second, bodies[2]!, null);
    channel.run();
    const waits = { id: other, held: { why: 'frequency', call: 'N0AA' } };
    // The waiting is over by the end of the run, so it is looked for among the reported changes
    // and not in the final state.
    expect(second.changes).toContainEqual(expect.objectContaining(waits));
    expect(second.received.map(({ body }) => body)).toEqual(bodies.slice(0, 2));
    expect(first.received.map(({ body }) => body)).toEqual(bodies.slice(2));
  });
});

describe('sending', () => {
  test('an offer that nobody takes goes out three times in two minutes', () => {
    const { station, transmissions } = lone();
    const id = station.send({ ...photo(5000), now: 0 });
    expect(transmissions(0, HOUR).map(({ at, pids }) => [at, pids])).toEqual([
      [0, [PID_PACSAT_DIRECTORY]],
      [10_000, [PID_PACSAT_DIRECTORY]],
      [20_000, [PID_PACSAT_DIRECTORY]],
    ]);
    expect(station.transfer(id)).toMatchObject({ state: 'no-answer', noAnswer: 'offer', finishedAt: 120_000 });
    // A finished transfer must leave no timer behind; a channel run would otherwise not end.
    expect(station.nextWakeAt()).toBeNull();
  });

  test('a file that waited behind another one is offered for as long', () => {
    const { station, transmissions } = lone();
    station.send({ ...photo(5000), now: 0 });
    const id = station.send({ ...photo(6000), now: 0 });
    // The second file gets its first turn at 120,000, when the first is given up. Its two minutes
    // count from there and not from send, hence the end at 240,000.
    expect(transmissions(0, HOUR).map(({ at }) => at)).toEqual([0, 10_000, 20_000, 120_000, 130_000, 140_000]);
    expect(station.transfer(id)).toMatchObject({ state: 'no-answer', finishedAt: 240_000 });
  });

  test('the first burst follows a request, fills its air time and asks for a report', () => {
    const { station, transmissions, request } = lone();
    const id = station.send({ ...photo(50_000), now: 0 });
    // Ticks once at time 0, so that the offer is out before anybody answers it.
    transmissions(0, 0);
    // N0BB-1 is another station than N0BB, and its request must not start a file addressed to
    // N0BB.
    request(id, { command: 'start' }, 3000, 'N0BB-1');
    expect(station.transfer(id)!.state).toBe('offering');
    request(id, { command: 'start' }, 3000);
    // The request came at 3000 and the burst follows a second later. The directory frame comes
    // last, after the data, and is what asks the receiver for its report.
    const [burst] = transmissions(3000, 5000);
    expect(burst).toMatchObject({
      at: 4000,
      pids: [...new Array(8).fill(PID_PACSAT_BROADCAST), PID_PACSAT_DIRECTORY],
    });
    // Of a cell that is only begun, nothing is sent again.
    expect(station.pieceMap(id, 20, HOUR).slice(0, 2)).toEqual(['waiting', 'waiting']);
    // Twenty cells over 50,000 bytes are about 2500 each, while eight pieces of about 240 bytes
    // carry some 1900, so the burst stays within the first cell. Asked for a much later time, as
    // above, the same cell no longer counts as being sent.
    expect(station.pieceMap(id, 20, 5000).slice(0, 2)).toEqual(['sending', 'waiting']);
    // An empty list of holes reports that nothing is missing, which completes the file.
    request(id, { command: 'holes' }, 24_000);
    transmissions(24_000, 26_000);
    expect(station.transfer(id)).toMatchObject({ state: 'done', finishedAt: 24_500 });
  });

  // The three ends differ in what silence can mean. With 100,000 bytes much is still unsent; with
  // 1000 it has all gone out but nobody confirmed it; a file for everyone needs no confirmation,
  // so it is done with nobody listed.
  test.each([
    ['one', 100_000, { state: 'no-answer', noAnswer: 'midway' }],
    ['one', 1000, { state: 'no-answer', noAnswer: 'unconfirmed' }],
    ['all', 1000, { state: 'done', completed: [] }],
  ] as const)('to %s: %i bytes into silence end as %o', (kind, size, end) => {
    const { station, transmissions, request } = lone();
    const id = station.send({ ...photo(size), now: 0, ...(kind === 'all' && { target: { kind } }) });
    request(id, { command: 'start' }, 0);
    transmissions(0, HOUR);
    expect(station.transfer(id)).toMatchObject(end);
  });

  test('a full list of holes says nothing about the bytes behind it', () => {
    const confirmed = (count: number) => {
      const { station, request } = lone();
      const id = station.send({ ...photo(50_000), now: 0 });
      const holes = Array.from({ length: count }, (_, index) => ({ offset: 1000 * index, length: 10 }));
      request(id, { command: 'holes', holes }, 0);
      const transfer = station.transfer(id);
      return transfer?.direction === 'out' ? transfer.totalBytes - transfer.confirmedBytes : null;
    };
    // With 48 holes of 10 bytes just those 480 bytes are open, so everything behind the last hole
    // counts as received.
    expect(confirmed(48)).toBe(480);
    // With 49 the list is full and may have been cut short. The last hole ends at 48,010, so the
    // nearly 2000 bytes behind it stay unconfirmed along with the 490 in the holes.
    expect(confirmed(49)).toBeGreaterThan(490 + 1000);
  });

  test('a late answer starts a finished file again for ten minutes, and not after a restart', () => {
    const { station, transmissions, request, notes } = lone();
    const id = station.send({ ...photo(1000), now: 0 });
    transmissions(0, HOUR);
    const snapshot = station.snapshotOutgoing(id)!;
    // The file was given up at 120,000, so 720,000 is the last moment at which an answer restarts
    // it. The late requests must be tried first, since the one in time changes the state. Two of
    // them are sent to show that the note appears once.
    request(id, { command: 'start' }, 720_001);
    request(id, { command: 'start' }, 720_002);
    expect(station.transfer(id)!.state).toBe('no-answer');
    request(id, { command: 'start' }, 720_000);
    expect(station.transfer(id)!.state).toBe('sending');

    const restarted = lone();
    // The same request at 720,000 was accepted by the running station. Once restored from a
    // snapshot the file stays stopped, even within the ten minutes.
    restarted.station.restoreOutgoing(snapshot, 720_000);
    restarted.request(id, { command: 'start' }, 720_000);
    expect(restarted.station.transfer(id)!.state).toBe('no-answer');
    expect([...notes, ...restarted.notes]).toEqual([
      'N0BB answered for photo.bin after it had stopped (more than ten minutes ago): not started again by itself',
      'N0BB answered for photo.bin after it had stopped (the app was closed since): not started again by itself',
    ]);
  });

  test('a station that has lost a finished file gets all of it again', () => {
    const { station, transmissions, request } = lone();
    const id = station.send({ ...photo(1000), now: 0 });
    // A report without holes finishes the file even though no start came before it.
    request(id, { command: 'holes' }, 0);
    expect(station.transfer(id)!.state).toBe('done');
    request(id, { command: 'start' }, 1000);
    expect(transmissions(1000, 3000)[0]!.pids).toContain(PID_PACSAT_BROADCAST);
  });

  test('whoever keeps asking for a file does not have it sent without end', () => {
    const { station, transmissions, request } = lone();
    const id = station.send({ ...photo(1000), now: 0 });
    let bursts = 0;
    // Three hours of asking every 30 seconds make 360 requests for the same bytes, none of which
    // shows progress. The bound of 50 bursts shows that most go unserved.
    for (let now = 0; now < 3 * HOUR; now += 30_000) {
      request(id, { command: 'holes', holes: [{ offset: 0, length: 1000 }] }, now);
      bursts += transmissions(now, now + 30_000).filter(({ pids }) => pids.includes(PID_PACSAT_BROADCAST)).length;
    }
    expect(bursts).toBeLessThan(50);
    expect(station.transfer(id)!.state).toBe('no-answer');
  });

  test('what is too large is refused', () => {
    const { station } = lone();
    // Returns a function, because toThrow has to make the call itself.
    const send = (size: number, fill: (size: number) => Uint8Array) => () =>
      station.send({ ...photo(0), body: fill(size), now: 0 });
    const zeros = (size: number) => new Uint8Array(size);
    // Zeros compress to almost nothing, so only the limit before compression can refuse them.
    // Noise doesn't compress and meets the limit on the air instead.
    expect(send(MAX_UNPACKED + 1, zeros)).toThrow('at most 52428800 bytes before compression');
    expect(send(MAX_FILE_BODY + 1, noise)).toThrow('at most 1474560 bytes on the air');
    // A refused send must leave no entry in the list.
    expect(station.transfers()).toEqual([]);
    // The size refused as noise is accepted as zeros, since the limit on the air applies to the
    // compressed body.
    expect(send(MAX_FILE_BODY + 1, zeros)).not.toThrow();
  });
});

describe('receiving', () => {
  test('only files for this station or everyone are offered, and none that is too large', () => {
    const { station, hear } = lone();
    hear(header(fileOf({ destination: 'N0CC', fileNumber: 1 })), 0);
    // One byte above the limit is ignored, exactly the limit is offered. Only the size field is
    // changed, so no file of that size has to be built.
    hear(header(resized(fileOf({ fileNumber: 2 }), MAX_OFFERED_FILE + 1)), 0);
    hear(header(resized(fileOf({ fileNumber: 3 }), MAX_OFFERED_FILE)), 0);
    hear(header(fileOf({ destination: 'all', fileNumber: 4 })), 0);
    expect(station.transfers().map(({ fileId }) => fileId)).toEqual([3, 4]);
  });

  test('waiting offers are bounded, for each station and in all', () => {
    const { station, hear, notes } = lone();
    // The sixth offer from one station pushes out its oldest, number 1, and leaves five.
    for (let number = 1; number <= 6; number++) hear(header(fileOf({ fileNumber: number })), number);
    expect(station.transfers().map(({ fileId }) => fileId)).toEqual([2, 3, 4, 5, 6]);
    // Sixteen offers from as many other stations make 5 + 16 = 21, one too many, and the oldest of
    // all goes: file 2 from N0BB. The later times keep the new ones behind it.
    for (let number = 1; number <= 16; number++) hear(header(fileOf(), `N${number}AA`), 10 + number);
    expect(station.transfers()).toHaveLength(20);
    expect(notes).toEqual([
      'let go of the unanswered offer of photo.bin from N0BB: more than 5 waiting',
      'let go of the unanswered offer of photo.bin from N0BB: more than 20 waiting',
    ]);
  });

  test('of the files that have arrived, those offered last stay known', () => {
    const { station, hear, received } = lone();
    for (let number = 1; number <= 250; number++) {
      const file = fileOf({ fileNumber: number });
      // The header has to come first, since only an offered file can be accepted, and the body
      // counts only after that.
      hear(header(file), number);
      station.accept(`in:N0BB:${number}`, number);
      hear(pieces(file), number);
    }
    expect(received).toHaveLength(250);
    // Of 250 files the last 200 remain, numbers 51 to 250.
    expect(station.transfers().map(({ fileId }) => fileId)).toEqual(Array.from({ length: 200 }, (_, i) => 51 + i));
  });

  test('an accepted file is asked for six times before it stalls', () => {
    const { station, hear, transmissions } = lone();
    hear(header(fileOf()), 0);
    const [offer] = station.transfers();
    expect([offerLapsed(offer!, 600_000), offerLapsed(offer!, 600_001)]).toEqual([false, true]);
    // An offer heard at 0 can be accepted up to and including 600,000. The late attempt comes
    // first, because it must change nothing and the one in time would start the requests.
    station.accept(offer!.id, 600_001);
    expect(transmissions(600_001, 600_001)).toEqual([]);
    station.accept(offer!.id, 600_000);
    const asked = transmissions(600_000, HOUR);
    expect(asked.map(({ at }) => at - 600_000)).toEqual([0, 20_000, 40_000, 60_000, 80_000, 100_000]);
    expect(asked.every(({ requests }) => requests[0]?.command === 'start')).toBe(true);
    expect(station.transfer(offer!.id)!.state).toBe('stalled');
  });

  test('a no is repeated for a minute; then the file may be offered anew', () => {
    const { station, hear, transmissions } = lone();
    const offer = header(fileOf());
    hear(offer, 0);
    const [{ id }] = station.transfers() as [RadioTransfer];
    station.decline(id, 10_000);
    expect(transmissions(10_000, 10_000)[0]!.requests).toMatchObject([{ command: 'stop' }]);
    // Declined at 10,000, the file is refused up to and including 70,000. One millisecond later
    // the same header counts as a new offer.
    hear(offer, 70_000);
    expect(transmissions(70_000, 80_000)[0]!.requests).toMatchObject([{ command: 'stop' }]);
    expect(station.transfer(id)!.state).toBe('declined');
    hear(offer, 70_001);
    expect(station.transfer(id)!.state).toBe('offered');
  });

  test('a file that has arrived in an earlier run is confirmed, and no offer', () => {
    const { station, hear, transmissions } = lone({ isReceived: (id) => id === 'in:N0BB:1' });
    hear(header(fileOf()), 0);
    expect(station.transfers()).toEqual([]);
    // The empty list of holes tells the sender that everything is here. It goes out once, as the
    // header is heard once.
    expect(transmissions(0, HOUR).flatMap(({ requests }) => requests)).toMatchObject([{ command: 'holes', holes: [] }]);
  });

  test('a declined file for everyone that was removed is no new offer while its sender goes on with it', () => {
    const { station, hear } = lone();
    const offer = header(fileOf({ destination: 'ALL' }));
    hear(offer, 0);
    const [{ id }] = station.transfers() as [RadioTransfer];
    station.decline(id, 0);
    // Forgetting takes the file off the list but must not wipe the memory of the refusal.
    station.forget(id);
    // Hearing the header every minute for twenty minutes brings no new offer, though that is far
    // longer than the minute a refusal is repeated. Only after the silence from there to the full
    // hour is it offered again.
    for (let minute = 1; minute <= 20; minute++) hear(offer, minute * 60_000);
    expect(station.transfers()).toEqual([]);
    hear(offer, HOUR);
    expect(station.transfers()).toMatchObject([{ id, state: 'offered' }]);
  });

  test('a damaged file is asked for once more, from its first byte', () => {
    const { station, hear, transmissions, received } = lone();
    const file = fileOf({ body: noise(1000) });
    hear(header(file), 0);
    const [{ id }] = station.transfers() as [RadioTransfer];
    station.accept(id, 0);
    // Works on a copy, as the intact file is needed later. Flipping a bit of the last byte spoils
    // the body and leaves the header readable.
    const damaged = file.slice();
    damaged[file.length - 1]! ^= 1;
    hear(pieces(damaged), 1000);
    // A checksum over the whole body can't tell which piece is wrong, so all received bytes are
    // dropped.
    expect(station.transfer(id)).toMatchObject({
      problem: 'body checksum does not match',
      restarts: 1,
      receivedBytes: 0,
    });
    // The request names one hole as long as the whole file, header included.
    expect(transmissions(1000, 10_000).at(-1)!.requests).toMatchObject([
      { command: 'holes', holes: [{ offset: 0, length: file.length }] },
    ]);
    hear(pieces(file), 11_000);
    expect(received).toHaveLength(1);
    // Its report goes out three times, and again when the sender still asks.
    const reports = transmissions(11_000, 60_000);
    expect(reports).toHaveLength(3);
    expect(reports[2]!.at - reports[1]!.at).toBe(15_000);
    // The header heard again after completion means the sender is still waiting for an answer, so
    // a fourth, identical report follows.
    hear(header(file), 60_000);
    expect([...reports, ...transmissions(60_000, 61_000)].map(({ requests }) => requests[0])).toEqual(
      new Array(4).fill({ command: 'holes', fileId: 1, blockSize: 240, holes: [] }),
    );
  });

  test('a file that never matches its checksums is given up', () => {
    const { station, hear, transmissions } = lone();
    const file = fileOf({ body: noise(1000) });
    hear(header(file), 0);
    const [{ id }] = station.transfers() as [RadioTransfer];
    station.accept(id, 0);
    file[file.length - 1]! ^= 1;
    // The state is checked before each damaged copy: the first two failures start the file over,
    // the third is final.
    for (const now of [1000, 2000, 3000]) {
      expect(station.transfer(id)!.state).toBe('receiving');
      hear(pieces(file), now);
    }
    expect(station.transfer(id)).toMatchObject({ state: 'failed', problem: 'body checksum does not match' });
    expect(transmissions(3000, HOUR).flatMap(({ requests }) => requests)).toMatchObject([{ command: 'stop' }]);
  });

  // In order: no codec at all, a declared size one byte off the real 300, a body that inflates
  // beyond the limit, and bytes that are no gzip data. The matched messages of the last two come
  // from zlib.
  test.each([
    [{ codec: null }, gzipSync(noise(300)), 300, 'compressed, and this station cannot inflate it'],
    [{}, gzipSync(noise(300)), 299, 'inflated to the wrong size'],
    [{}, gzipSync(new Uint8Array(MAX_UNPACKED + 1)), 300, expect.stringMatching(/larger than/)],
    [{}, noise(300), 300, expect.stringMatching(/header/)],
  ])('what cannot be unpacked has failed, and its sender is told to stop (%#)', (options, body, gzipOf, problem) => {
    const { station, hear, transmissions } = lone(options);
    const file = fileOf({ body, gzipOf });
    hear(header(file), 0);
    const [{ id }] = station.transfers() as [RadioTransfer];
    station.accept(id, 0);
    hear(pieces(file), 0);
    expect(station.transfer(id)).toMatchObject({ state: 'failed', problem });
    expect(transmissions(0, HOUR).flatMap(({ requests }) => requests)).toMatchObject([{ command: 'stop' }]);
  });

  test('no bytes from the air or from the disk upset it', () => {
    const random = seeded(7);
    // The station draws from the same generator as the test, so one seed fixes the entire run.
    const { station, transmissions, request, received } = lone({ random });
    const sent = station.send({ ...photo(3000), now: 0 });
    request(sent, { command: 'start' }, 0);
    const file = fileOf({ destination: 'ALL', body: noise(2000) });
    // Valid frames are the raw material, so that many of the altered ones get past the first
    // checks.
    const heard = [...header(file), ...pieces(file)];
    const wild = () => ({
      fileId: random() * 9,
      fileType: 0,
      offset: random() * 4000,
      tOld: 0,
      tNew: 0,
      last: random() < 0.5,
    });
    for (let now = 0; now < 20_000; now++) {
      const frame = heard[Math.floor(random() * heard.length)]!;
      // An undefined end keeps the frame whole; the other half are cut at a random length. The
      // slice is also a copy, so the changes below don't pile up in the frames of origin.
      const info = frame.info.slice(0, random() < 0.5 ? undefined : Math.floor(random() * frame.info.length));
      // The counter starts between 0 and 3 and runs while above 1, which changes no, one or two
      // bytes. On an empty frame the write falls outside the array and does nothing.
      for (let flips = random() * 3; flips > 1; flips--) info[Math.floor(random() * info.length)] = random() * 256;
      const destination = random() < 0.5 ? PACSAT_BROADCAST : parseCallsign('N0AA')!;
      // As if its check had been right.
      const repaired = random() < 0.5 ? encodeDirectoryFrame({ ...wild(), data: info }) : info;
      const pieced = random() < 0.2 ? encodeBroadcastFrame({ ...wild(), data: info }) : repaired;
      const pid = random() < 0.5 ? PID_PACSAT_BROADCAST : PID_PACSAT_DIRECTORY;
      station.receive({ ...frame, destination, pid, info: pieced }, now);
      station.tick(now);
    }
    // One outgoing file and at most 20 waiting offers.
    expect(station.transfers().length).toBeLessThanOrEqual(21);
    for (const { id } of station.transfers()) station.accept(id, 20_000);
    transmissions(20_000, HOUR);
    // However the pieces were mangled, a body that is handed over must be the real one. Noise of
    // the same size gives the same bytes, so it can be made afresh to compare.
    for (const { body } of received) expect(sameBytes(body, noise(2000))).toBe(true);

    const snapshot = { id: 'in:N0BB:1', from: 'N0BB', fileId: 1, have: [], offeredAt: 0, acceptedAt: 0 };
    // A snapshot that lacks its first or last byte, or names no valid call, is refused with null
    // and not with an exception.
    expect(station.restore({ ...snapshot, data: file.subarray(1) }, HOUR)).toBeNull();
    expect(station.restore({ ...snapshot, data: file.subarray(0, -1) }, HOUR)).toBeNull();
    expect(station.restore({ ...snapshot, from: 'no call', data: file }, HOUR)).toBeNull();
  });
});

/** Radios that wait for a free channel, as a TNC does, and lose a share of what they hear. */
class Channel {
  now = 0;
  /**
   * Counts frames put on the air, however many stations hear them.
   */
  frames = 0;
  private readonly loss: number;
  private readonly bps: number;
  private readonly random: () => number;
  private readonly members: Member[] = [];
  /**
   * The frames of the transmission under way, in the order in which they end. While any are left,
   * nobody else may transmit.
   */
  private onAir: { readonly from: Member; readonly frame: StationFrame; readonly end: number }[] = [];

  constructor({ loss, bps, seed }: { loss: number; bps: number; seed: number }) {
    this.loss = loss;
    this.bps = bps;
    // Losses and stations share one generator, so the seed fixes the whole run, and one more draw
    // anywhere shifts what follows.
    this.random = seeded(seed);
  }

  join(call: string): Member {
    const member = new Member(call, this.random);
    this.members.push(member);
    return member;
  }

  send(from: Member, body: Uint8Array, to: string | null): string {
    const target = to ? ({ kind: 'one', to: parseCallsign(to)! } as const) : ({ kind: 'all' } as const);
    return from.station.send({ ...photo(0), body, target, now: this.now });
  }

  /** Until the condition holds, or nobody has anything more to do. */
  run(until: () => boolean = () => false): void {
    // Each round ticks the stations, lets one transmit if the air is free, then jumps to the next
    // wake or frame end. Frames are delivered one at a time, so stations can react in between, but
    // what they answer waits in their queues until the transmission is over.
    while (!until()) {
      for (const member of this.members) member.tick(this.now);
      if (this.onAir.length === 0) this.keyUp();
      const wakes = this.members.map(({ station }) => station.nextWakeAt() ?? Number.POSITIVE_INFINITY);
      const next = Math.min(...wakes, this.onAir[0]?.end ?? Number.POSITIVE_INFINITY);
      // No queue can hold anything here: with the air free, keyUp would have taken it.
      if (next === Number.POSITIVE_INFINITY) return;
      // A wake that isn't later than now would repeat the same round forever, so it fails the test
      // instead.
      if (next <= this.now) throw new Error('a station asks to be woken without end');
      this.now = next;
      if (this.onAir[0]?.end === next) this.deliver();
    }
  }

  private keyUp(): void {
    // When several have frames waiting, the one that joined first goes first.
    const from = this.members.find(({ queue }) => queue.length > 0);
    if (!from) return;
    // A transmission starts with 400 ms before its first frame, and the frames follow without a
    // gap. With 2400 bits at 1200 bit/s the first would end at now + 2400.
    let end = this.now + 400;
    // Splicing empties the queue in place, so all that was waiting goes out in one transmission
    // and nothing is sent twice.
    for (const frame of from.queue.splice(0)) {
      end += (frameBits(frame.info.length) / this.bps) * 1000;
      this.onAir.push({ from, frame, end });
      this.frames++;
    }
  }

  private deliver(): void {
    const { from, frame } = this.onAir.shift()!;
    for (const member of this.members) {
      // Loss is drawn for each listener on its own, so one station may miss what another hears.
      if (member === from || member.deaf || this.random() < this.loss) continue;
      // A frame that got through may arrive twice, with the same probability. At a loss of 0
      // neither happens.
      const copies = this.random() < this.loss ? 2 : 1;
      for (let i = 0; i < copies; i++) member.station.receive({ ...frame, source: from.call }, this.now);
    }
  }
}

class Member {
  /**
   * Replaced on restart, while the lists below stay and so cover the time before and after it.
   */
  station: PacsatStation;
  readonly call: Callsign;
  readonly received: ReceivedPacsatFile[] = [];
  readonly changes: RadioTransfer[] = [];
  readonly queue: StationFrame[] = [];
  deaf = false;
  accepts = true;
  private readonly random: () => number;

  constructor(call: string, random: () => number) {
    this.call = parseCallsign(call)!;
    this.random = random;
    // Has to come last, as build reads the call and the generator.
    this.station = this.build();
  }

  /** As the app does after a restart: the transfers are gone. */
  restart(): void {
    this.station = this.build();
  }

  incoming(): IncomingRadioTransfer[] {
    return this.station.transfers().filter((transfer) => transfer.direction === 'in');
  }

  tick(now: number): void {
    // Accepting before the tick lets the first request go out in that same tick.
    for (const { id, state } of this.incoming()) if (this.accepts && state === 'offered') this.station.accept(id, now);
    // Frames are only queued here; the channel decides when they go on the air.
    this.queue.push(...this.station.tick(now));
  }

  private build(): PacsatStation {
    return new PacsatStation({
      myCall: this.call,
      codec,
      random: this.random,
      onReceived: (file) => this.received.push(file),
      onChange: (transfer) => this.changes.push(transfer),
    });
  }
}

/** The station N0AA, with the test in the place of all others. */
function lone(options: Partial<PacsatStationOptions> = {}) {
  const notes: string[] = [];
  const received: ReceivedPacsatFile[] = [];
  // The options are spread last, so a test can replace the codec, the generator or the callbacks.
  const station = new PacsatStation({
    myCall: parseCallsign('N0AA')!,
    codec,
    random: seeded(1),
    onNote: (text) => notes.push(text),
    onReceived: (file) => received.push(file),
    ...options,
  });
  const hear = (frames: readonly HeardStationFrame[], now: number) => {
    for (const frame of frames) station.receive(frame, now);
  };
  const request = (
    id: string,
    asked: Pick<RequestFrame, 'command'> & Partial<RequestFrame>,
    now: number,
    from = 'N0BB',
  ) => {
    // An outgoing id is 'out:' and the file number, so 'out:7' asks for file 7. Fields given by
    // the test override the defaults.
    const info = encodeRequestFrame({ fileId: Number(id.slice('out:'.length)), blockSize: 240, holes: [], ...asked });
    const [source, destination] = [parseCallsign(from)!, parseCallsign('N0AA')!];
    station.receive({ source, destination, pid: PID_PACSAT_BROADCAST, info }, now);
  };
  /** Wakes the station whenever it asks for it. */
  const transmissions = (from: number, until: number) => {
    const sent: { at: number; pids: number[]; requests: (RequestFrame | null)[] }[] = [];
    // Jumps from wake to wake and ends when none is left or the next lies beyond the limit. A wake
    // that is already due ticks again at the same time and doesn't go back.
    for (let at = from; at <= until; at = Math.max(at, station.nextWakeAt() ?? Number.POSITIVE_INFINITY)) {
      const frames = station.tick(at);
      // Holds one entry for each frame, null for those that are no request, so its positions match
      // the pids.
      const requests = frames.map(({ info }) => decodeRequestFrame(info));
      if (frames.length > 0) sent.push({ at, pids: frames.map(({ pid }) => pid), requests });
    }
    return sent;
  };
  return { station, notes, received, hear, request, transmissions };
}

function photo(size: number) {
  const target = { kind: 'one', to: parseCallsign('N0BB')! } as const;
  return { body: noise(size), name: 'photo.bin', mimeType: 'image/png', target };
}

function fileOf(spec: Partial<PacsatFileSpec> = {}): Uint8Array {
  const { body, name, mimeType } = photo(100);
  return buildPacsatFile({ body, name, mimeType, source: 'N0BB', destination: 'N0AA', fileNumber: 1, now: 0, ...spec });
}

/** The file as its header would have it. */
function resized(file: Uint8Array, size: number): Uint8Array {
  // Buffer.from copies, so the file passed in keeps its size.
  const bytes = Buffer.from(file);
  const item = [PfhItem.FileSize, 0, 4];
  // The item starts with its number in two bytes and its length in one; the value to overwrite
  // begins right behind these three.
  bytes.writeUInt32LE(size, bytes.indexOf(Uint8Array.from(item)) + item.length);
  return bytes;
}

function header(file: Uint8Array, from = 'N0BB'): HeardStationFrame[] {
  const { fileNumber, bodyOffset } = infoOf(file);
  // Only the header is cut up, so the last flag marks the end of the header and not of the file.
  // The call given as sender applies to the frames; the source inside the header stays as built.
  return cut(file.subarray(0, bodyOffset), 237).map(({ offset, data, last }) => ({
    source: parseCallsign(from)!,
    destination: PACSAT_BROADCAST,
    pid: PID_PACSAT_DIRECTORY,
    info: encodeDirectoryFrame({ fileId: fileNumber, offset, tOld: 0, tNew: 0, data, last }),
  }));
}

function pieces(file: Uint8Array): HeardStationFrame[] {
  const { fileNumber, fileType } = infoOf(file);
  // Cuts the whole file, header included, so offsets count from its first byte.
  return cut(file, 240).map(({ offset, data, last }) => ({
    source: parseCallsign('N0BB')!,
    destination: PACSAT_BROADCAST,
    pid: PID_PACSAT_BROADCAST,
    info: encodeBroadcastFrame({ fileId: fileNumber, fileType, offset, data, last }),
  }));
}

function infoOf(file: Uint8Array): PacsatFileInfo {
  const parsed = parsePacsatHeader(file);
  // A fixture that doesn't parse should fail here, not as a puzzling result later.
  if (!parsed.ok) throw new Error(parsed.error);
  return parsed.info;
}

function cut(bytes: Uint8Array, size: number): { offset: number; data: Uint8Array; last: boolean }[] {
  // 500 bytes in pieces of 240 give offsets 0, 240 and 480 with 240, 240 and 20 bytes, the third
  // being last. With exactly 480 the second is last, and no empty piece follows. Empty input gives
  // no pieces.
  return Array.from({ length: Math.ceil(bytes.length / size) }, (_, index) => {
    const offset = index * size;
    return { offset, data: bytes.subarray(offset, offset + size), last: offset + size >= bytes.length };
  });
}

/** Bytes that don't compress, the same ones for a size each time. */
function noise(size: number): Uint8Array {
  const random = seeded(size);
  // Values lie from 0 up to but not including 256, and storing them drops the fraction.
  return Uint8Array.from({ length: size }, () => random() * 256);
}

function seeded(seed: number): () => number {
  let state = seed;
  return () => {
    // A linear congruential generator modulo 2^32. Math.imul keeps the low 32 bits, which a plain
    // product would lose to rounding, and the shift makes the result unsigned. Seed 0 first gives
    // 1,013,904,223 / 2^32, about 0.236; 1 is never reached.
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
}
