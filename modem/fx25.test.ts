/*
 * Checks FX.25 from the inside out: first the Reed-Solomon correction alone, then a block read bit
 * by bit, and last a whole receiver that hears the block as sound. The random bytes come from a
 * fixed seed, so a failure can be repeated.
 */
import { expect, test } from 'vitest';
import { seededRandom } from '../test/traffic';
import { Fx25Reader, fx25Bits } from './fx25';
import { frameBits } from './hdlc';
import { modulate } from './modulator';
import { fromPcm } from './pcm';
import { Receiver } from './receiver';
import { CODE_WORD, checkBytesFor, correct } from './reed-solomon';

const random = seededRandom(3);
const randomBytes = (length: number) => Uint8Array.from({ length }, () => Math.floor(random() * 256));

test.each([16, 32, 64])('%i check bytes put half as many wrong bytes right, and no more', (count) => {
  const data = randomBytes(CODE_WORD - count);
  const word = Uint8Array.of(...data, ...checkBytesFor(data, count));
  for (let errors = 0; errors <= count / 2 + 1; errors++) {
    const received = word.slice();
    // Steps of 7 span at most 32 * 7 = 224 places, less than a code word, so no byte is hit twice
    // and the count of errors is exact.
    for (let i = 0; i < errors; i++) received[(i * 7 + errors) % CODE_WORD]! ^= 1 + Math.floor(random() * 255);
    if (errors > count / 2) {
      expect(correct(received, count)).toBeNull();
    } else {
      expect(correct(received, count)).toBe(errors);
      expect(received).toEqual(word);
    }
  }
});

test.each([20, 40, 100, 160, 200, 230])('a frame of %i bytes comes out of its damaged block', (length) => {
  const frame = randomBytes(length);
  for (const strength of [16, 32, 64]) {
    const bits = fx25Bits(frame, strength);
    // A frame with too many bits for the block gives none: 200 bytes are at least 1600 bits, but
    // 64 check bytes leave room for 191 * 8 = 1528.
    if (!bits) {
      expect(frameBits(frame).length).toBeGreaterThan((CODE_WORD - strength) * 8);
      continue;
    }
    const reader = new Fx25Reader();
    // Three bits of the tag, and a fade that takes as many bytes as can be missed.
    const faded = (i: number) => i % 20 === 5 && i < 60;
    // Bit 120 is 56 bits behind the 64-bit tag and so begins a byte. Starting within one, the fade
    // would touch one byte more than can be corrected.
    const inFade = (i: number) => i >= 120 && i < 120 + strength * 4;
    const found = bits.map((bit, i) => reader.push(faded(i) ? 1 - bit : inFade(i) ? 1 : bit)).findLast(Boolean);
    expect(found?.bytes.subarray(0, -2)).toEqual(frame);
  }
});

test('who reads the frame also without its correction hears one packet', () => {
  const frame = randomBytes(60);
  const bits = [...fx25Bits(frame, 32)!];
  const play = (sent: readonly number[]) => {
    const heard: Uint8Array[] = [];
    const onFrame = (bytes: Uint8Array) => heard.push(bytes);
    const receiver = new Receiver({ mode: 'vhf1200', sampleRate: 48_000, maximumEffort: true, onFrame });
    const sound = modulate([...frameBits(frame).slice(0, 8), ...sent, ...sent.slice(64, 72)], 'vhf1200', 48_000);
    for (const block of [sound, new Int16Array(4800)]) {
      receiver.push(fromPcm(block));
    }
    expect(heard).toEqual([frame]);
    return receiver;
  };
  expect(play(bits)).toMatchObject({ framesDecoded: 1, framesDamaged: 0, framesCorrected: 0 });
  // Bit 200 lies behind the tag and within the frame, so the plain reading fails its check and
  // only the block yields the packet.
  bits[200]! ^= 1;
  expect(play(bits)).toMatchObject({ framesDecoded: 1, framesDamaged: 0, framesCorrected: 1 });
});
