/*
 * Sends one fixed text through a simulated hand, fading and noise, lets the decoder read the
 * result, and prints the share of wrong characters for each case and speed. Each run keys the
 * text, lays silence around it, adds the noise, then counts the edits between what was read and
 * what was sent. Only the reading is timed, and its total over all runs gives the processor load
 * printed last.
 */
import { MorseDecoder } from '../modem/morse-decoder';
import { fromPcm } from '../modem/pcm';
import { type Hand, keyedByHand } from '../test/morse-by-hand';
import { overTheAir } from '../test/noisy-radio';

const SAMPLE_RATE = 48_000;
/** As sound cards deliver it. */
const BLOCK = 960;
const SPEEDS = [8, 12, 18, 25, 32, 40];
const SEEDS = [1];
const TEXT =
  'CQ CQ CQ DE N0CALL N0CALL K N0CALL DE N1CALL = GM OM TNX FER CALL UR RST 599 599 NAME IS ALEX ALEX QTH NR BERLIN = HW CPY?';

interface Case {
  readonly name: string;
  /** In dB, within 3 kHz, and in the mean with all gaps and pauses. */
  readonly signalToNoise: number;
  readonly hand?: Omit<Hand, 'speeds'>;
  /** How much faster the hand is at the end. */
  readonly haste?: number;
  /** How far the signal falls every four seconds, in dB. */
  readonly fading?: number;
}

const CASES: readonly Case[] = [
  { name: 'as if by machine, 20 dB', signalToNoise: 20 },
  { name: '0 dB', signalToNoise: 0 },
  { name: '-6 dB', signalToNoise: -6 },
  { name: '-10 dB', signalToNoise: -10 },
  { name: 'fading by 15 dB, 10 dB', signalToNoise: 10, fading: 15 },
  { name: 'half as fast again at the end', signalToNoise: 10, haste: 1.5 },
  { name: 'uneven by up to 30 %', signalToNoise: 10, hand: { unevenness: 0.1 } },
  { name: 'uneven by up to 50 %', signalToNoise: 10, hand: { unevenness: 0.17 } },
  { name: 'short dashes, uneven', signalToNoise: 10, hand: { unevenness: 0.1, dash: 2.3 } },
];

/** How many characters the Morse decoder gets wrong, at each speed, and what it costs. */
export default async function (): Promise<void> {
  let [seconds, took] = [0, 0];
  console.log(`wrong characters in % at words per minute${SPEEDS.map((wpm) => `${wpm}`.padStart(6)).join('')}`);
  for (const { name, signalToNoise, hand, haste = 1, fading = 0 } of CASES) {
    const shares = SPEEDS.map((wpm) => {
      const wrong = SEEDS.map((seed) => {
        const keyed = keyedByHand(TEXT, SAMPLE_RATE, { ...hand, seed, speeds: [wpm, wpm * haste] });
        const pause = new Int16Array(5 * SAMPLE_RATE);
        const sound = Int16Array.from([...pause, ...faded(keyed, fading), ...pause]);
        const air = overTheAir(sound, SAMPLE_RATE, { signalToNoise, seed });
        const start = performance.now();
        const text = read(air);
        took += performance.now() - start;
        seconds += air.length / SAMPLE_RATE;
        // Reading nothing counts as 100 %, since each character of the text is then missing. Many
        // invented characters can push the share above that.
        return distance(text, TEXT) / TEXT.length;
      });
      return (100 * wrong.reduce((sum, share) => sum + share, 0)) / SEEDS.length;
    });
    // The heading is 41 characters long before its first column, so the names are padded to 41 to
    // keep the figures under their speeds.
    console.log(`${name.padEnd(41)}${shares.map((share) => share.toFixed(1).padStart(6)).join('')}`);
  }
  // Milliseconds per second of sound, divided by 10, are percent: 600 ms for 60 s is 10 ms a
  // second, or 1.0 %.
  console.log(`The decoder takes ${(took / seconds / 10).toFixed(1)} % of a core.`);
}

function faded(sound: Int16Array, decibels: number): Int16Array {
  return sound.map((sample, i) => {
    // Runs from 0 to 1 and back in four seconds: 0 at the start, 1 after 96,000 samples, 0 again
    // after 192,000. At full depth 15 dB leave 0.18 of the amplitude, and 0 dB leave the sound as
    // it was.
    const depth = (1 - Math.cos((2 * Math.PI * i) / (4 * SAMPLE_RATE))) / 2;
    return sample * 10 ** ((-decibels * depth) / 20);
  });
}

function read(sound: Int16Array): string {
  // Keyed by number, so a later text with the same number replaces the earlier one instead of
  // being added to it.
  const overs = new Map<number, string>();
  const decoder = new MorseDecoder({
    sampleRate: SAMPLE_RATE,
    minHz: 300,
    maxHz: 2500,
    onText: ({ number, text }) => overs.set(number, text),
  });
  for (let at = 0; at < sound.length; at += BLOCK) {
    decoder.push(fromPcm(sound.subarray(at, at + BLOCK)));
  }
  // Has to come before the texts are joined, or what the decoder reports only at the end would be
  // lost.
  decoder.end();
  return [...overs.values()].join(' ');
}

/** How many characters have to be added, left out or replaced. */
function distance(read: string, sent: string): number {
  // Entry j is the cost of turning what has been read so far into the first j characters sent.
  // Nothing read yet means j additions.
  let row = Array.from({ length: sent.length + 1 }, (_, i) => i);
  for (const [i, character] of [...read].entries()) {
    const next = [i + 1];
    for (let j = 0; j < sent.length; j++) {
      // The cheapest of adding a missing character, dropping a surplus one, and keeping or
      // replacing. Reading 'K' where 'CK' was sent turns the row 0, 1, 2 into 1, 1, 1, so the
      // distance is 1.
      next.push(Math.min(next[j]! + 1, row[j + 1]! + 1, row[j]! + (character === sent[j] ? 0 : 1)));
    }
    row = next;
  }
  return row[sent.length]!;
}
