/*
 * Known frames are turned into sound, mostly spoilt in some way, and what the receiver delivers
 * and counts is compared with what was sent. `frames`, `sent` and `preamble` are shared by the
 * tests, so damage has to be done to a copy. `receive` makes a new receiver for each call and
 * hands it back, so that its counters can be read or more sound pushed.
 */
import { describe, expect, test } from 'vitest';
import { frameToAx25 } from '../core';
import { frameOf } from '../test/frame-of';
import { overTheAir, type RadioPath } from '../test/noisy-radio';
import { seededRandom } from '../test/traffic';
import { fx25Bits } from './fx25';
import { bitsOf, FLAG, frameBits } from './hdlc';
import { modulate } from './modulator';
import { fromPcm } from './pcm';
import { Receiver } from './receiver';
import type { ModemMode } from './tones';

const random = seededRandom(7);
/**
 * The lengths run from 20 to 104 bytes. The bytes of 0xff, nine places apart, have more than five
 * ones in a row, where HDLC has to stuff a zero.
 */
const frames = Array.from({ length: 8 }, (_, i) =>
  Uint8Array.from({ length: 20 + 12 * i }, (_, place) => (place % 9 === i ? 0xff : Math.floor(random() * 256))),
);

const sent = frames.map(hex);
const preamble = bitsOf(Array.from({ length: 12 }, () => FLAG));

function hex(bytes: Uint8Array): string {
  return Buffer.from(bytes).toString('hex');
}

/** Packets back to back, after the shortest of preambles. */
function burst(mode: ModemMode, sampleRate: number, offset = 0): Int16Array {
  return modulate([...preamble, ...frames.flatMap(frameBits), ...bitsOf([FLAG])], mode, sampleRate, offset);
}

function receive(sound: Int16Array, sampleRate: number, mode: ModemMode = 'vhf1200') {
  const heard: string[] = [];
  const onFrame = (frame: Uint8Array) => heard.push(hex(frame));
  const receiver = new Receiver({ mode, sampleRate, maximumEffort: true, onFrame });
  // Cut as no period of a sound card is, so that every seam lies elsewhere in a bit.
  for (let at = 0; at < sound.length; at += 997) {
    receiver.push(fromPcm(sound.subarray(at, at + 997)));
  }
  // Guessed and damaged frames are settled only within `push`, some bits after their end. This
  // silence lasts 120 bits at 1200 baud; without it such a frame could stay uncounted.
  receiver.push(new Float32Array(sampleRate / 10));
  return { heard, receiver };
}

describe('packets are read', () => {
  const paths: readonly (readonly [string, RadioPath])[] = [
    ['from a clean cable', {}],
    ['through noise', { signalToNoise: 5 }],
    ['hardly louder than nothing', { gain: 0.005 }],
    ['so loud that the tones are cut off', { gain: 20 }],
    ['with a clock that runs fast', { drift: 100 }],
    ['from a tracker without a crystal', { drift: 10_000, signalToNoise: 15 }],
    ['with a clock that runs slow', { drift: -100 }],
    ['with the upper tone weakened', { twist: -6, signalToNoise: 8 }],
    ['with the lower tone weakened', { twist: 6, signalToNoise: 8 }],
  ];
  test.each(paths)('%s', (_, path) => {
    expect(receive(overTheAir(burst('vhf1200', 48_000), 48_000, path), 48_000).heard).toEqual(sent);
  });

  test('however far off the clock of the last sender was', () => {
    const tracker = overTheAir(burst('vhf1200', 48_000), 48_000, { drift: 15_000, signalToNoise: 20 });
    const distant = overTheAir(burst('vhf1200', 48_000), 48_000, { signalToNoise: 5 });
    const sound = Int16Array.from([...tracker, ...new Int16Array(4800), ...distant]);
    expect(receive(sound, 48_000).heard).toEqual([...sent, ...sent]);
  });

  // The receiver aims at 9 × 1200 = 10,800 samples a second and divides by whole numbers: 8000 and
  // 11,025 stay as they are, 22,050 is divided by 2 and 44,100 by 4.
  test.each([8000, 11_025, 22_050, 44_100])('at %i samples a second', (rate) => {
    expect(receive(burst('vhf1200', rate), rate).heard).toEqual(sent);
  });

  test('from a sender whose wave begins anew with every bit', () => {
    let tone = 1;
    const tones = [...preamble, ...frames.flatMap(frameBits), ...bitsOf([FLAG])].map((bit) => {
      // A one keeps the tone and a zero changes it: bits 1, 0, 0, 1 give tones 1, 0, 1, 1. It is
      // tracked here because each call of `modulate` gets a single bit.
      tone = bit === 1 ? tone : 1 - tone;
      return [...modulate([tone], 'vhf1200', 48_000)];
    });
    expect(receive(Int16Array.from(tones.flat()), 48_000).heard).toEqual(sent);
  });

  test.each([0, 25, -60, 100, -100])('on short wave, %i Hz off the frequency', (offset) => {
    const sound = burst('hf300', 48_000, offset);
    const { heard, receiver } = receive(overTheAir(sound, 48_000, { signalToNoise: 2 }), 48_000, 'hf300');
    expect(heard).toEqual(sent);
    expect(receiver.framesDamaged).toBe(0);
    // The offset is the mean over all who read the last packet: if they found it at 16 and 34 Hz,
    // the result is 25.
    expect(Math.abs(receiver.lastOffset! - offset)).toBeLessThan(8);
  });
});

test('noise is neither a packet nor a busy channel', () => {
  const noise = overTheAir(new Int16Array(48_000 * 20).fill(1), 48_000, { signalToNoise: -60 });
  // Makes sure that the noise is loud, as the test would pass on near silence too.
  expect(Math.max(...noise.subarray(0, 48_000))).toBeGreaterThan(5000);
  const { heard, receiver } = receive(noise, 48_000);
  expect(heard).toEqual([]);
  expect(receiver).toMatchObject({ framesDamaged: 0, hearsSignal: false });
});

test('a damaged packet is counted once, and the channel is busy while it lasts', () => {
  const bits = frameBits(frames[3]!);
  // A misheard tone leaves two wrong bits side by side. This is a single one, so the search for
  // one wrong decision doesn't rescue the frame.
  bits[100]! ^= 1;
  const sound = modulate([...preamble, ...bits, ...preamble], 'vhf1200', 48_000);
  const { heard, receiver } = receive(sound, 48_000);
  expect(heard).toEqual([]);
  expect(receiver).toMatchObject({ framesDecoded: 0, framesDamaged: 1, hearsSignal: false });
  receiver.push(fromPcm(sound.subarray(0, 4800)));
  expect(receiver.hearsSignal).toBe(true);
});

test('with maximum effort the one wrong bit of a packet is found, but not guessed where FX.25 knows better', () => {
  const packet = frameToAx25(frameOf('N0CALL-7>APZQVL,WIDE1-1:>One bit is missing'));
  const hear = (bits: number[], place: number) => {
    // The tone of one bit, taken for the other, makes two wrong bits.
    bits[place]! ^= 1;
    bits[place + 1]! ^= 1;
    const sound = modulate([...preamble, ...bits, ...preamble], 'vhf1200', 48_000);
    const bitAt = (preamble.length + place) * 40;
    // Only the bit with the wrong tone gets quieter: place 150 after 96 bits of preamble starts at
    // 246 × 40 = 9840.
    for (let i = bitAt; i < bitAt + 40; i++) sound[i]! *= 0.5;
    return receive(sound, 48_000);
  };
  const { heard, receiver } = hear(frameBits(packet), 150);
  expect(heard).toEqual([hex(packet)]);
  expect(receiver).toMatchObject({ framesDecoded: 1, framesRepaired: 1, framesDamaged: 0 });
  // With its check bytes spoilt as well, the block can't be corrected.
  const block = fx25Bits(packet, 16)!.map((bit, i, { length }) => (i < length - 128 ? bit : 1 - bit));
  // The 64 skips the tag before the block. Sixteen check bytes can correct eight wrong bytes at
  // most, and here all sixteen are wrong themselves.
  expect(hear(block, 64 + 150)).toMatchObject({ heard: [], receiver: { framesRepaired: 0, framesDamaged: 1 } });
});
