import { expect, test } from 'vitest';
import { overTheAir, type RadioPath } from '../test/noisy-radio';
import { seededRandom } from '../test/traffic';
import { bitsOf, FLAG, frameBits } from './hdlc';
import { modulate } from './modulator';
import { signsOf } from './morse-code';
import { MorseDecoder, type MorseOver } from './morse-decoder';
import { MorseKeyer } from './morse-keyer';

const RATE = 8000;
const BLOCK = 160;
const CALL = 'CQ CQ DE N0CALL N0CALL K';

function read(sound: Int16Array): string {
  const overs = new Map<number, MorseOver>();
  const decoder = new MorseDecoder({
    sampleRate: RATE,
    minHz: 300,
    maxHz: 2500,
    onText: (over) => overs.set(over.number, over),
  });
  const silence = new Int16Array(4 * RATE);
  for (const part of [silence, sound, silence]) {
    for (let at = 0; at < part.length; at += BLOCK) {
      decoder.push(Float32Array.from(part.subarray(at, at + BLOCK), (sample) => sample / 32_768));
    }
  }
  decoder.end();
  return [...overs.values()].map(({ text }) => text).join(' ');
}

function keyed(text: string, wpm: number, pitchHz: number, { spacingWpm = 0, hold = 0 } = {}): Int16Array {
  const keyer = new MorseKeyer({ text, wpm, spacingWpm, pitchHz, hold });
  return Int16Array.from([...keyer.sound(RATE)].flatMap((piece) => [...piece]));
}

test.each<[string, Int16Array, RadioPath]>([
  ['slow', keyed(CALL, 8, 600), {}],
  ['fast', keyed(CALL, 40, 800), { signalToNoise: 10 }],
  ['in noise as strong as the tone', keyed(CALL, 18, 700), { signalToNoise: 0 }],
  ['with long gaps for learners', keyed(CALL, 18, 700, { spacingWpm: 8 }), { signalToNoise: 10 }],
  ['over a tone that holds the VOX', keyed(CALL, 20, 650, { hold: 0.1 }), { signalToNoise: 10 }],
])('what is keyed is read: %s', (_, sound, path) => {
  expect(read(overTheAir(sound, RATE, path))).toBe(CALL);
});

/** Keyed by a hand that holds nothing equally long, and that gets faster on the way. */
function byHand(text: string, [firstWpm, lastWpm]: readonly [number, number]): Int16Array {
  const random = seededRandom(5);
  const signs = signsOf(text);
  const samples: number[] = [];
  const add = (isOn: boolean, seconds: number) => {
    const end = samples.length + seconds * (0.85 + 0.3 * random()) * RATE;
    while (samples.length < end) samples.push(isOn ? 8000 * Math.sin((2 * Math.PI * 700 * samples.length) / RATE) : 0);
  };
  signs.forEach(({ pattern }, index) => {
    const unit = 1.2 / (firstWpm + ((lastWpm - firstWpm) * index) / signs.length);
    for (const element of pattern ?? '') {
      add(true, element === '-' ? 3 * unit : unit);
      add(false, unit);
    }
    add(false, pattern === undefined ? 4 * unit : 2 * unit);
  });
  return Int16Array.from(samples);
}

test('an uneven hand that gets faster is followed', () => {
  expect(read(overTheAir(byHand(CALL, [14, 24]), RATE, { signalToNoise: 10 }))).toBe(CALL);
});

test('noise and packets are no Morse code', () => {
  const random = seededRandom(3);
  const noise = Int16Array.from({ length: 60 * RATE }, () => 20_000 * (random() - 0.5));
  const packets = Array.from({ length: 20 }, () => {
    const frame = Uint8Array.from({ length: 80 }, () => 256 * random());
    const bits = [...bitsOf(new Array(40).fill(FLAG)), ...frameBits(frame), ...bitsOf([FLAG])];
    return [...modulate(bits, 'vhf1200', RATE), ...new Int16Array(RATE * random())];
  });
  expect([read(noise), read(Int16Array.from(packets.flat()))]).toEqual(['', '']);
});
