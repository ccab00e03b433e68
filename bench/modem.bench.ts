import { type Frame, frameToAx25, parseTnc2 } from '../core';
import { bitsOf, FLAG, frameBits } from '../modem/hdlc';
import { modulate } from '../modem/modulator';
import { fromPcm } from '../modem/pcm';
import { Receiver } from '../modem/receiver';
import { type ModemMode, TONES } from '../modem/tones';
import { overTheAir, type RadioPath } from '../test/noisy-radio';
import { seededRandom, trafficLines } from '../test/traffic';

interface Case {
  readonly name: string;
  readonly packets: number;
  readonly path: RadioPath;
  readonly mode?: ModemMode;
  readonly sampleRate?: number;
  /** How much too high the sender's tones are, in Hz. */
  readonly offset?: number;
  /** How much faster the clock of every other sender runs, in millionths. */
  readonly everyOther?: number;
}

const SAMPLE_RATE = 48_000;
/** As often as sound cards deliver a block. */
const BLOCKS_PER_SECOND = 50;
const MINUTES_OF_NOISE = 30;

/** The noise is that within 3 kHz. */
const CASES: readonly Case[] = [
  ...[10, 7, 6, 5, 4, 3].map((signalToNoise) => ({
    name: `${signalToNoise} dB above the noise`,
    packets: 1000,
    path: { signalToNoise },
  })),
  { name: '6 dB, upper tone weakened', packets: 300, path: { signalToNoise: 6, twist: -6 } },
  { name: '6 dB, lower tone weakened', packets: 300, path: { signalToNoise: 6, twist: 6 } },
  { name: '6 dB, tones 40 Hz too low', packets: 300, path: { signalToNoise: 6 }, offset: -40 },
  { name: '8 dB, every other clock 1 % fast', packets: 300, path: { signalToNoise: 8 }, everyOther: 10_000 },
  { name: '6 dB, so loud that it is cut off', packets: 300, path: { signalToNoise: 6, gain: 20 } },
  // A bit is no whole number of samples then, and the modulator makes some longer than others.
  { name: '6 dB, bits of uneven length', packets: 300, path: { signalToNoise: 6 }, sampleRate: 8000 },
  { name: '0 dB, short wave, 70 Hz too high', packets: 100, path: { signalToNoise: 0 }, mode: 'hf300', offset: 70 },
  { name: '-2 dB, short wave, 25 Hz too low', packets: 100, path: { signalToNoise: -2 }, mode: 'hf300', offset: -25 },
];

/** How many packets the modem reads through noise, how many it finds in noise alone, and what a receiver costs. */
export default async function (): Promise<void> {
  for (const one of CASES) {
    const air = soundsOf(one);
    const [balanced, maximum] = [false, true].map((maximumEffort) => {
      const { packets, load } = listen(air, maximumEffort, one);
      return `${packets} at ${load} % of a core`;
    });
    console.log(`${one.name}: of ${one.packets}, balanced effort reads ${balanced}, maximum effort ${maximum}`);
  }
  console.log(`${MINUTES_OF_NOISE} minutes of noise alone: ${listen(noise(), true).packets} packets`);
}

function* noise(): Generator<Int16Array> {
  const random = seededRandom(1);
  for (let second = 0; second < 60 * MINUTES_OF_NOISE; second++) {
    yield Int16Array.from({ length: SAMPLE_RATE }, () => 20_000 * (random() - 0.5));
  }
}

function soundsOf({
  packets,
  path,
  mode = 'vhf1200',
  sampleRate = SAMPLE_RATE,
  offset,
  everyOther,
}: Case): readonly Int16Array[] {
  const random = seededRandom(1);
  const preamble = bitsOf(Array.from({ length: 30 }, () => FLAG));
  return trafficLines(1, 2 * packets)
    .flatMap(ax25)
    .slice(0, packets)
    .map((frame, seed) => {
      const bits = [...preamble, ...frameBits(frame), ...bitsOf([FLAG])];
      const sound = overTheAir(modulate(bits, mode, sampleRate, offset), sampleRate, {
        ...path,
        drift: seed % 2 ? everyOther : 0,
        seed,
      });
      // No transmitter begins its bits where the last one has ended them.
      return sound.subarray((random() * sampleRate) / TONES[mode].baud);
    });
}

function listen(
  air: Iterable<Int16Array>,
  maximumEffort: boolean,
  { mode = 'vhf1200', sampleRate = SAMPLE_RATE }: Partial<Case> = {},
): { readonly packets: number; readonly load: string } {
  let packets = 0;
  const onFrame = () => {
    packets++;
  };
  const receiver = new Receiver({ mode, sampleRate, maximumEffort, onFrame });
  const block = sampleRate / BLOCKS_PER_SECOND;
  let [seconds, took] = [0, 0];
  for (const sound of air) {
    const start = process.cpuUsage();
    for (let at = 0; at < sound.length; at += block) receiver.push(fromPcm(sound.subarray(at, at + block)));
    const { user, system } = process.cpuUsage(start);
    took += (user + system) / 1e6;
    seconds += sound.length / sampleRate;
  }
  receiver.push(new Float32Array(block));
  return { packets, load: ((100 * took) / seconds).toFixed(1) };
}

function ax25(line: string): readonly Uint8Array[] {
  const parsed = parseTnc2(line);
  if (!parsed.ok) return [];
  // What came by APRS-IS names the server's words in its path, which no radio packet can hold.
  const frame: Frame = { ...parsed.value.frame, path: [] };
  try {
    return [frameToAx25(frame)];
  } catch {
    return [];
  }
}
