import { type Frame, frameToAx25, parseTnc2 } from '../core';
import { bitsOf, FLAG, frameBits } from '../modem/hdlc';
import { modulate } from '../modem/modulator';
import { Receiver } from '../modem/receiver';
import { overTheAir } from '../test/noisy-radio';
import { trafficLines } from '../test/traffic';

const PACKETS = 1000;
const SAMPLE_RATE = 48_000;
/** As sound cards deliver it. */
const BLOCK = 960;
const NOISE = [15, 10, 8, 7, 6, 5];

/** How many of 1,000 packets the modem reads through noise, and what a receiver costs. */
export default async function (): Promise<void> {
  const preamble = bitsOf(Array.from({ length: 30 }, () => FLAG));
  const sounds = trafficLines(1, 2 * PACKETS)
    .flatMap(ax25)
    .slice(0, PACKETS)
    .map((frame) => modulate([...preamble, ...frameBits(frame), ...bitsOf([FLAG])], 'vhf1200', SAMPLE_RATE));
  for (const signalToNoise of NOISE) {
    const air = sounds.map((sound, seed) => overTheAir(sound, SAMPLE_RATE, { signalToNoise, seed }));
    const results = [false, true].map((maximumEffort) => measure(air, maximumEffort));
    console.log(`${signalToNoise} dB above the noise in 3 kHz: ${results.join('; ')}`);
  }
}

function measure(air: readonly Int16Array[], maximumEffort: boolean): string {
  let read = 0;
  const receiver = new Receiver({
    mode: 'vhf1200',
    sampleRate: SAMPLE_RATE,
    maximumEffort,
    onFrame: () => {
      read++;
    },
  });
  let [seconds, took] = [0, 0];
  for (const sound of air) {
    const start = performance.now();
    for (let at = 0; at < sound.length; at += BLOCK) {
      receiver.push(Float32Array.from(sound.subarray(at, at + BLOCK), (sample) => sample / 32_768));
    }
    took += performance.now() - start;
    seconds += sound.length / SAMPLE_RATE;
  }
  const effort = maximumEffort ? 'maximum' : 'balanced';
  return `${effort} effort reads ${read} of ${air.length}, at ${(took / seconds / 10).toFixed(1)} % of a core`;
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
