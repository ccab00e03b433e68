/*
 * Known text is keyed as sound, mostly sent through a simulated radio path, and has to come back
 * from the decoder unchanged, over by over. `keyed` makes the samples and `read` runs a decoder
 * made for that call, so nothing carries over between tests. The last test turns this round and
 * wants no text at all from noise and packets.
 */
import { expect, test } from 'vitest';
import { keyedByHand } from '../test/morse-by-hand';
import { overTheAir, type RadioPath } from '../test/noisy-radio';
import { seededRandom } from '../test/traffic';
import { bitsOf, FLAG, frameBits } from './hdlc';
import { modulate } from './modulator';
import { MorseDecoder, type MorseOver } from './morse-decoder';
import { MorseKeyer } from './morse-keyer';
import { fromPcm } from './pcm';

const RATE = 8000;
const BLOCK = 160;
const CALL = 'CQ CQ DE N0CALL N0CALL K';

/** The text of every over. */
function read(sound: Int16Array): readonly string[] {
  // An over reported again under its number replaces the earlier text but keeps its place, so the
  // result has the latest text of each in order of first report.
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
      decoder.push(fromPcm(part.subarray(at, at + BLOCK)));
    }
  }
  decoder.end();
  return [...overs.values()].map(({ text }) => text);
}

function keyed(text: string, wpm: number, pitchHz: number, { spacingWpm = 0, hold = 0 } = {}): Int16Array {
  const keyer = new MorseKeyer({ text, wpm, spacingWpm, pitchHz, hold });
  return Int16Array.from([...keyer.sound(RATE)].flatMap((piece) => [...piece]));
}

// The last row loses its first 0.3 × 8000 = 2400 samples and is still expected to give the whole
// text, so the cut must not reach into the first letter.
test.each<[string, Int16Array, RadioPath]>([
  ['slow', keyed(CALL, 8, 600), {}],
  ['fast', keyed(CALL, 40, 800), { signalToNoise: 10 }],
  ['in noise as strong as the tone', keyed(CALL, 18, 700), { signalToNoise: 0 }],
  ['with long gaps for learners', keyed(CALL, 20, 700, { spacingWpm: 5 }), { signalToNoise: 10 }],
  ['over a tone that holds the VOX', keyed(CALL, 20, 650, { hold: 0.1 }), { signalToNoise: 10 }],
  ['through a VOX that opens late', keyed(CALL, 20, 650, { hold: 0.1 }).subarray(0.3 * RATE), {}],
])('what is keyed is read: %s', (_, sound, path) => {
  expect(read(overTheAir(sound, RATE, path))).toEqual([CALL]);
});

test('learners who pause after each letter are read from the first one, though that was short', () => {
  const text = 'TEST DE N0CALL';
  const sound = keyed(text, 15, 700, { spacingWpm: 5 });
  expect(read(overTheAir(sound, RATE, { signalToNoise: 10 }))).toEqual([text]);
});

test('an uneven hand that gets faster is followed', () => {
  const sound = keyedByHand(CALL, RATE, { speeds: [14, 24], unevenness: 0.1 });
  expect(read(overTheAir(sound, RATE, { signalToNoise: 10 }))).toEqual([CALL]);
});

test('stations that answer each other have an over each, or share one on the same pitch', () => {
  const answer = 'N0CALL DE N1CALL N1CALL K';
  const answered = (pitchHz: number) => {
    // The speed drops from 25 to 12 words a minute in both cases, so only the pitch decides: 250
    // Hz apart makes two overs, 5 Hz apart makes one, with a space for the pause.
    const sounds = [keyed(CALL, 25, 700), new Int16Array(RATE), keyed(answer, 12, pitchHz)];
    return read(overTheAir(Int16Array.from(sounds.flatMap((sound) => [...sound])), RATE, { signalToNoise: 10 }));
  };
  expect(answered(950)).toEqual([CALL, answer]);
  expect(answered(705)).toEqual([`${CALL} ${answer}`]);
});

test('reading goes on after somebody has tuned on the same pitch', () => {
  const carrier = Array.from({ length: 3 * RATE }, (_, i) => 10_000 * Math.sin((2 * Math.PI * 700 * i) / RATE));
  const answer = 'N0CALL DE N1CALL N1CALL K';
  const sound = Int16Array.from([
    ...keyed(CALL, 30, 700),
    ...carrier,
    ...new Int16Array(RATE),
    ...keyed(answer, 30, 700),
  ]);
  // The first words of the answer may be lost after the carrier, and joining makes it irrelevant
  // how many overs there were.
  expect(read(overTheAir(sound, RATE, { signalToNoise: 20 })).join(' ')).toContain('N1CALL N1CALL K');
});

test('a single letter is read where somebody has just sent, and nowhere else', () => {
  const pause = new Int16Array(5 * RATE);
  // The K comes before anybody has sent and must be dropped; the R follows a full call by five
  // seconds, only 10 Hz beside it, and must be kept.
  const sounds = [keyed('K', 20, 700), pause, keyed(CALL, 20, 700), pause, keyed('R', 20, 710)];
  const sound = Int16Array.from(sounds.flatMap((part) => [...part]));
  expect(read(overTheAir(sound, RATE, { signalToNoise: 10 }))).toEqual([CALL, 'R']);
});

test('a station that never pauses is read in parts, without losing a letter', () => {
  const text = Array.from({ length: 32 }, (_, i) => `VVV DE N0CALL/B ${i}`).join(' ');
  const parts = read(keyed(text, 50, 700));
  // Joined with spaces, the parts equal the text only if each cut falls between two words; one
  // inside a word would add a space.
  expect(parts.length).toBeGreaterThan(1);
  expect(parts.join(' ')).toBe(text);
});

test('noise and packets are no Morse code', () => {
  // The fixed seed makes a failure repeatable. The noise is drawn first, so another length of it
  // changes the packets too.
  const random = seededRandom(3);
  const noise = Int16Array.from({ length: 60 * RATE }, () => 20_000 * (random() - 0.5));
  const packets = Array.from({ length: 20 }, () => {
    const frame = Uint8Array.from({ length: 80 }, () => 256 * random());
    const bits = [...bitsOf(new Array(40).fill(FLAG)), ...frameBits(frame), ...bitsOf([FLAG])];
    return [...modulate(bits, 'vhf1200', RATE), ...new Int16Array(RATE * random())];
  });
  expect([read(noise), read(Int16Array.from(packets.flat()))]).toEqual([[], []]);
});
