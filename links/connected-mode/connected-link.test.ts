/*
 * Runs Ax25Link and Ax25LinkManager on a driven clock, so that minutes of waiting pass as soon as
 * a test advances it. The first test joins two managers by a bad radio channel and checks the
 * transfer from call to hang-up. The others play the remote station themselves, with frames made
 * by hand or with silence, and look at what was transmitted and which state the link is in. Frames
 * pass through writeLinkFrame and readLinkFrame, so a test sees what would go over the air.
 */
import { expect, test } from 'vitest';
import type { Callsign } from '../../core';
import type { Timing } from '../../foundation/time/timing';
import { DrivenTime } from '../../test/driven-time';
import { seededRandom } from '../../test/traffic';
import { type LinkFrame, type OutgoingLinkFrame, readLinkFrame, writeLinkFrame } from './ax25-link-frame';
import { Ax25Link } from './connected-link';
import { Ax25LinkManager, type CallEvent } from './connected-link-manager';

const NORTH: Callsign = { call: 'N0RTH', ssid: 0 };
const SOUTH: Callsign = { call: 'S0UTH', ssid: 7 };

test('every byte arrives once and in order, over a channel that loses, doubles and reorders frames', async () => {
  // One generator per seed drives both the data and the channel's faults; the assertions name the
  // seed, so a failing run can be repeated.
  for (let seed = 1; seed <= 40; seed++) {
    const time = new DrivenTime();
    const random = seededRandom(seed);
    // The callbacks name managers that are declared further down. That works because frames are
    // delivered from a timer, after both exist.
    const toSouth = radioPath(time, random, (frame) => south.receive(frame));
    const toNorth = radioPath(time, random, (frame) => north.receive(frame));
    const north: Ax25LinkManager = new Ax25LinkManager({ transmit: toSouth, timing: time });
    const south: Ax25LinkManager = new Ax25LinkManager({ transmit: toNorth, timing: time });

    const question = randomBytes(3000, random);
    const answer = randomBytes(2000, random);
    const heardInNorth: number[] = [];
    const heardInSouth: number[] = [];
    south.listen(SOUTH, () => true);
    south.onIncoming((link) => {
      link.onData((bytes) => heardInSouth.push(...bytes));
      link.send(answer);
    });
    const link = north.connect(NORTH, SOUTH);
    link.onData((bytes) => heardInNorth.push(...bytes));
    for (let sent = 0; sent < question.length; sent += 300) {
      // The first portion is handed over while the link is still connecting; it waits in the queue
      // until the call is answered.
      link.send(question.slice(sent, sent + 300));
      await time.advance(2000);
    }
    await time.advance(600_000);

    expect(heardInSouth, `seed ${seed}`).toEqual([...question]);
    expect(heardInNorth, `seed ${seed}`).toEqual([...answer]);
    // The count goes on when a link is set up again in between, so it must match the question
    // exactly: neither lost nor counted twice.
    expect(link.status).toMatchObject({ acked: question.length, unacked: 0, queued: 0 });

    link.disconnect();
    await time.advance(600_000);
    // Ended links stay in the list, hence one from each side. Either may have missed the other's
    // last frame and must then end by its own timers.
    expect([...north.list(), ...south.list()].map(({ state }) => state)).toEqual(['disconnected', 'disconnected']);
  }
});

test('waits longer from call to call, and gives up after ten retries', async () => {
  const time = new DrivenTime();
  const calls: number[] = [];
  const started = time.now();
  const transmit = () => calls.push(time.now() - started);
  const link = new Ax25Link({ local: NORTH, remote: SOUTH, transmit, timing: time });
  link.connect();
  await time.advance(600_000);

  // A round trip is first taken as 2000 ms, and the wait is min(8, 2 + 2 * retry) of them: 4000,
  // 8000, 12,000, then 16,000 ms. The first call and ten retries leave ten gaps.
  const waits = calls.slice(1).map((at, i) => at - (calls[i] ?? 0));
  // The time for an answer, and 660 ms that the call itself takes on the air.
  expect(waits).toEqual([4660, 8660, 12_660, ...Array<number>(7).fill(16_660)]);
  expect(link.status).toMatchObject({ state: 'disconnected', ended: 'timeout' });
});

test('sets the link up again when the other side acknowledges what was never sent, and loses no data', () => {
  const { link, sent, receive } = connectedLink();
  link.send(Uint8Array.of(1, 2, 3));
  // With one frame on its way, nr may be 0 or 1. As nothing was acknowledged before, 3 can't be an
  // outdated frame either.
  receive({ type: 'RR', command: false, nr: 3 });
  expect(link.state).toBe('connecting');
  receive({ type: 'UA', command: false, pollFinal: true });
  expect(sent().map(({ type, info }) => [type, ...info])).toEqual([['SABM'], ['I', 1, 2, 3], ['SABM'], ['I', 1, 2, 3]]);
});

test.each(['FRMR', 'REJ'] as const)('ends when the other side answers all data with %s', (type) => {
  const { link, sent, receive } = connectedLink();
  link.send(Uint8Array.of(1, 2, 3));
  // The bound keeps the test from running forever should the link not give up.
  for (let tries = 0; link.state !== 'disconnected' && tries < 100; tries++) {
    receive({ type, command: false });
    // After FRMR the link is calling again and needs this UA; after REJ it is still up and ignores
    // it.
    receive({ type: 'UA', command: false, pollFinal: true });
  }
  expect(link.status.ended).toBe('timeout');
  // The first sending and 30 repeats. Neither answer acknowledges anything, so the count of vain
  // tries isn't reset.
  expect(sent().filter(({ type }) => type === 'I')).toHaveLength(31);
});

test('sends nothing to a station that is busy, but asks it now and then, and goes on when it takes data again', async () => {
  const time = new DrivenTime();
  const { link, sent, receive } = connectedLink(time);
  link.send(Uint8Array.of(1, 2, 3));
  receive({ type: 'RNR', command: false });
  for (let second = 0; second < 600; second++) {
    const polls = sent().filter(({ type }) => type === 'RR').length;
    await time.advance(1000);
    if (sent().filter(({ type }) => type === 'RR').length > polls) {
      // The final bit marks this as the answer to the poll. It resets the retries, so a busy
      // station isn't taken for a lost one.
      receive({ type: 'RNR', command: false, pollFinal: true });
    }
  }
  const types = sent().map(({ type }) => type);
  expect(types.filter((type) => type === 'I')).toHaveLength(1);
  // After the first poll the next ones come about 30 seconds apart, some 20 in ten minutes.
  expect(types.length).toBeLessThan(30);
  // No poll is open here: the change from busy to ready is enough to have the unacknowledged frame
  // sent again.
  receive({ type: 'RR', command: false });
  expect(sent().at(-1)).toMatchObject({ type: 'I', info: Uint8Array.of(1, 2, 3) });
});

test('a call over a path that AX.25 cannot carry leaves nothing behind', () => {
  const sent: Uint8Array[] = [];
  const manager = new Ax25LinkManager({ transmit: (bytes) => sent.push(bytes), timing: new DrivenTime() });
  const nineHops = Array.from({ length: 9 }, (_, ssid) => ({ call: 'DIGI', ssid }));
  // The call is encoded before the link changes its state or transmits, so the error comes before
  // anything has happened.
  expect(() => manager.connect(NORTH, SOUTH, nineHops)).toThrow('AX.25 carries at most 8 repeaters');
  expect(() => manager.connect(NORTH, { call: 'TOOLONG', ssid: 0 })).toThrow('TOOLONG-0 cannot be sent over AX.25');
  expect(sent).toEqual([]);

  // The failed call left a disconnected link under this pair of stations; the manager replaces it
  // instead of returning it.
  expect(manager.connect(NORTH, SOUTH, nineHops.slice(0, 8)).state).toBe('connecting');
  expect(sent.map((bytes) => readLinkFrame(bytes)?.type)).toEqual(['SABM']);
});

test('a station is asked whether it is still there after three minutes of silence, and not while it sends', async () => {
  const time = new DrivenTime();
  const { link, sent, receive } = connectedLink(time);
  // Plain acknowledgements are RR frames as well, but without the poll bit.
  const polls = () => sent().filter(({ pollFinal, type }) => pollFinal && type === 'RR').length;
  for (let ns = 0; ns < 6; ns++) {
    receive({ type: 'I', command: true, ns, info: Uint8Array.of(ns) });
    await time.advance(60_000);
  }
  expect([polls(), link.state]).toEqual([0, 'connected']);
  // The last frame came 60 seconds ago, so this completes the 180 seconds of silence.
  await time.advance(120_000);
  expect([polls(), link.state]).toEqual([1, 'recovery']);
});

test('a call rings until it is answered, declined or given up, and a caller nobody answered stays quiet', async () => {
  const time = new DrivenTime();
  const sent: Uint8Array[] = [];
  const events: string[] = [];
  const manager = new Ax25LinkManager({ transmit: (bytes) => sent.push(bytes), timing: time });
  const note = (event: CallEvent) => events.push(event.kind === 'ended' ? event.why : event.kind);
  manager.onCall(note);
  const stopListening = manager.listen(NORTH, () => 'ask');
  const hear = (type: OutgoingLinkFrame['type'], pollFinal = true) =>
    manager.receive(writeLinkFrame({ type, command: true, pollFinal, destination: NORTH, source: SOUTH }));
  // Empties the list, so each call shows what was sent since the one before. A star marks the
  // poll/final bit.
  const answers = () =>
    sent
      .splice(0)
      .map((bytes) => readLinkFrame(bytes))
      .map((f) => `${f?.type}${f?.pollFinal ? '*' : ''}`);

  hear('SABM');
  // Replaces the frame to be answered without a second ringing event; without its poll bit, the UA
  // below has no star.
  hear('SABM', false);
  expect(answers()).toEqual([]);
  const [call] = manager.calls();
  const link = manager.answer(call!);
  // The answer belongs to the latest call; then the caller has to show that it is still there.
  expect(answers()).toEqual(['UA', 'RR*']);
  expect(link?.state).toBe('recovery');
  hear('DISC');
  expect(answers()).toEqual(['UA*']);

  hear('SABM');
  manager.decline(manager.calls()[0]!);
  // Rings at once, since only calls that went unanswered make a caller quiet.
  hear('SABM');
  hear('DISC');
  expect(answers()).toEqual(['DM*', 'DM*']);
  hear('SABM');
  manager.drop(manager.calls()[0]!);
  expect(events).toEqual(['ringing', 'answered', 'ringing', 'declined', 'ringing', 'gave-up', 'ringing', 'dropped']);

  events.length = 0;
  hear('SABM');
  await time.advance(60_000);
  // Five minutes of calls in all, but each one restarts the three quiet minutes, so none of them
  // rings.
  for (let tries = 0; tries < 10; tries++) {
    await time.advance(30_000);
    hear('SABM');
  }
  expect(events).toEqual(['ringing', 'unanswered']);
  await time.advance(180_000);
  hear('SABM');
  // Nobody is left to decide about the ringing call, so it ends as unanswered.
  stopListening();
  expect(events).toEqual(['ringing', 'unanswered', 'ringing', 'unanswered']);
  // Covers the dropped call above as well: neither it nor the unanswered ones got a frame in
  // reply.
  expect(answers()).toEqual([]);
});

/**
 * One direction of a radio channel at 1200 baud. Frames leave one after the other, each taking its time. One in ten is
 * lost, one in ten is heard twice, and one in five comes so late that the next one may overtake it.
 */
function radioPath(timing: Timing, random: () => number, deliver: (frame: Uint8Array) => void) {
  let freeAt = 0;
  return (frame: Uint8Array): void => {
    // A SABM without repeaters has 15 bytes and takes 300 + 100 = 400 ms. Lost frames occupy the
    // channel too, as this comes before the draw.
    freeAt = Math.max(freeAt, timing.now()) + 300 + (frame.length * 8 * 1000) / 1200;
    const copies = random() < 0.1 ? 2 : 1;
    for (let copy = 0; copy < copies; copy++) {
      // Drawn for each copy and not added to freeAt, so a delay of up to 800 ms lets a short frame
      // behind it arrive first.
      const late = random() < 0.2 ? 800 * random() : 0;
      if (random() >= 0.1) timing.setTimeout(() => deliver(frame), freeAt - timing.now() + late);
    }
  };
}

function randomBytes(count: number, random: () => number): Uint8Array {
  return Uint8Array.from({ length: count }, () => Math.floor(random() * 256));
}

/**
 * Gives a link whose call was already answered. What it sent is kept from the start, so sent()
 * begins with the SABM; receive speaks as the remote station, with the addresses swapped.
 */
function connectedLink(timing: Timing = new DrivenTime()) {
  const frames: Uint8Array[] = [];
  const transmit = (bytes: Uint8Array) => frames.push(bytes);
  const link = new Ax25Link({ local: NORTH, remote: SOUTH, transmit, timing });
  const receive = (frame: Omit<OutgoingLinkFrame, 'destination' | 'source'>) =>
    link.receive(read(writeLinkFrame({ ...frame, destination: NORTH, source: SOUTH })));
  link.connect();
  receive({ type: 'UA', command: false, pollFinal: true });
  return { link, receive, sent: () => frames.map(read) };
}

function read(bytes: Uint8Array): LinkFrame {
  const frame = readLinkFrame(bytes);
  if (frame === null) throw new Error('not a link frame');
  return frame;
}
