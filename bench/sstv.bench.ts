/*
 * Turns a drawn picture into sound for several modes, sends it through ever more noise and
 * compares what the decoder returns with what was sent. It prints the mean colour error, the
 * processor load and the longest time a single block kept the decoder busy. Noise alone comes
 * first, to show what mere waiting costs.
 */
import { SSTV_MODES } from '../features/sstv/sstv-modes';
import { fromPcm } from '../modem/pcm';
import type { RgbPicture } from '../modem/sstv-colour';
import { type FinishedPicture, SstvDecoder } from '../modem/sstv-decoder';
import { sstvSound } from '../modem/sstv-encoder';
import type { SstvMode } from '../modem/sstv-mode';
import { overTheAir } from '../test/noisy-radio';

const SAMPLE_RATE = 48_000;
/** As sound cards deliver it. */
const BLOCK = 960;
const NOISE = [40, 20, 10, 5, 0];
const MODES = ['Robot 36', 'Scottie 1', 'PD120', 'PD290'];

/** What reading pictures costs, and how far off their colours are after a way through noise. */
export default async function (): Promise<void> {
  // One minute, evenly spread between -10,000 and 10,000. It has no seed, so it differs from run
  // to run.
  const noise = Int16Array.from({ length: 60 * SAMPLE_RATE }, () => 20_000 * (Math.random() - 0.5));
  console.log(`waiting for a picture, in noise: ${read(noise).load} % of a core`);
  for (const name of MODES) {
    const mode = SSTV_MODES.find((one) => one.name === name)!;
    const picture = pictureFor(mode);
    const sound = Int16Array.from([...sstvSound(picture, mode, SAMPLE_RATE)].flatMap((piece) => [...piece]));
    for (const signalToNoise of NOISE) {
      const { load, longest, pictures } = read(overTheAir(sound, SAMPLE_RATE, { signalToNoise, drift: 80 }));
      // Only the first finished picture is judged. If there is none, the line says so and the run
      // goes on.
      const [received] = pictures;
      const result = received ? `${received.lines} lines, off by ${errorOf(received, picture)} of 255` : 'nothing read';
      console.log(`${name}, ${signalToNoise} dB: ${result}, at ${load} % of a core and ${longest} ms at a time`);
    }
  }
}

function read(sound: Int16Array) {
  const pictures: FinishedPicture[] = [];
  const decoder = new SstvDecoder({
    modes: SSTV_MODES,
    sampleRate: SAMPLE_RATE,
    onStart: () => {},
    onLines: () => {},
    onFinish: (picture) => pictures.push(picture),
  });
  let [took, longest] = [0, 0];
  // The last scan is read when some sound behind it has come.
  for (let at = 0; at < sound.length + SAMPLE_RATE; at += BLOCK) {
    // Starts out silent, so a short last piece is filled up with zeros, and the second after the
    // end of the sound is silence.
    const block = new Float32Array(BLOCK);
    block.set(fromPcm(sound.subarray(at, at + BLOCK)));
    const start = performance.now();
    decoder.push(block);
    const ms = performance.now() - start;
    took += ms;
    longest = Math.max(longest, ms);
  }
  // Time spent against the length of the sound: 720 ms for 36 s are 2.0 %.
  const load = ((100 * took) / ((1000 * sound.length) / SAMPLE_RATE)).toFixed(1);
  return { load, longest: longest.toFixed(0), pictures };
}

/** A sky over hills: soft slopes, some edges and some detail. */
function pictureFor({ width, height }: SstvMode): RgbPicture {
  const pixels = new Uint8Array(width * height * 3);
  for (let i = 0; i < pixels.length; i++) {
    // Three bytes make a pixel, and `i % 3` is its colour. At a width of 320, byte 964 belongs to
    // pixel 321, the second of the second row, and is its green.
    const [x, y] = [(Math.floor(i / 3) % width) / width, Math.floor(i / 3 / width) / height];
    const isHill = y > 0.6 + 0.1 * Math.sin(9 * x);
    // A byte array wraps round instead of clipping, so the values have to stay below 256. Sky
    // reaches down to y = 0.7 at most, where blue is 210 + 42 = 252. The hills lie between 25 and
    // 145.
    const sky = 90 + 60 * (i % 3) + 60 * y;
    pixels[i] = isHill ? [60, 120, 50][i % 3]! + 25 * Math.sin(60 * x + 50 * y) : sky;
  }
  return { width, height, pixels };
}

function errorOf({ pixels }: FinishedPicture, sent: RgbPicture): string {
  // Compares byte by byte at the same index, so both pictures need the same size.
  const sum = pixels.reduce((total, value, i) => total + Math.abs(value - sent.pixels[i]!), 0);
  return (sum / pixels.length).toFixed(1);
}
