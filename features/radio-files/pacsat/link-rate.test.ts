/*
 * Checks how LinkRate settles on a speed: from its starting value, from the spacing of heard
 * frames, and from the delay of answers to its own bursts. Times are made up in milliseconds, so
 * no test waits.
 */
import { expect, test } from 'vitest';
import { frameBits, LinkRate } from './link-rate';

const TX_DELAY = 400;
const REPLY_DELAY = 575;
const REQUEST = 12;

test.each([
  [100, 300],
  [1200, 1200],
  [57_600, 38_400],
])('begins at %i bit/s with %i', (given, used) => {
  const rate = new LinkRate(given, { txDelayMs: TX_DELAY });
  expect([rate.bps, rate.measured, rate.keepsUp]).toEqual([used, false, false]);
});

test('learns from frames that follow each other, each sender on its own', () => {
  const rate = new LinkRate(300, { txDelayMs: TX_DELAY });
  // The gap that a 251-byte frame fills at a given speed: 2276.4 bits take 3794 ms at 600 bit/s,
  // just within the longest gap that counts.
  const step = (bps: number) => (frameBits(251) / bps) * 1000;
  let now = 0;
  rate.noteHeard('N0AA', 251, now);
  for (const bps of [600, 900, 1200, 2400]) {
    expect(rate.measured).toBe(false);
    now += step(bps);
    // Neither another station's frame nor a short one says anything.
    rate.noteHeard('N0BB', 251, now - 30);
    rate.noteHeard('N0AA', 251, now);
    rate.noteHeard('N0CC', 99, now + 1);
    // A pause of 5000 ms is too long to be a sample; the frame after it merely starts the next
    // gap.
    now += 5000;
    rate.noteHeard('N0AA', 251, now);
  }
  expect(rate.measured).toBe(true);
  // Of the four sorted samples the one at index round(0.75 * 3) = 2 is used, which is 1200.
  expect(rate.bps).toBeCloseTo(1200);
});

test('learns from how soon an answer comes, and doubts a surprising one', () => {
  const rate = new LinkRate(1200, { txDelayMs: TX_DELAY });
  let now = 0;
  const answerAt = (bps: number, bits = 20_000) => {
    rate.noteBurst(now, bits);
    const requestMs = (frameBits(REQUEST) / bps) * 1000;
    now += (bits / bps) * 1000 + REPLY_DELAY + TX_DELAY + requestMs;
    rate.noteAnswer(REQUEST, now, REPLY_DELAY);
  };
  answerAt(9600);
  // Also more than twice 1200, but too far from the doubted 9600 to confirm it, so 4800 becomes
  // the doubted value.
  answerAt(4800);
  expect(rate.measured).toBe(false);
  answerAt(4800);
  expect(rate.bps).toBeCloseTo(4800);

  answerAt(1200);
  // 6000 bits are too few to time, so this adds no sample. The lower middle of 1200 and 4800 stays
  // 1200.
  answerAt(1200, 6000);
  rate.noteBurst(now, 20_000);
  rate.forgetBursts();
  rate.noteAnswer(REQUEST, now + 60_000, REPLY_DELAY);
  expect(rate.bps).toBeCloseTo(1200);
  answerAt(4800);
  answerAt(4800);
  expect(rate.bps).toBeCloseTo(4800);
});

test('knows that the radio keeps up when bursts went out as fast as they came', () => {
  const rate = new LinkRate(1200, { txDelayMs: TX_DELAY });
  rate.noteBurst(0, 18_000);
  rate.noteBurst(17_000, 1000);
  // The last burst is too short to time, but 18,000 bits in the 17 seconds before it make about
  // 1059 bit/s, above 85% of 1200.
  rate.noteAnswer(REQUEST, 17_000 + 833 + REPLY_DELAY + TX_DELAY + 250, REPLY_DELAY);
  expect([rate.measured, rate.keepsUp]).toEqual([false, true]);
});
