import { seededRandom } from './traffic';

/** What lies between the sound card that sends and the one that hears. */
export interface RadioPath {
  /** Signal to noise within 3 kHz, in dB; absent for none. */
  readonly signalToNoise?: number;
  /** Of the received sound, as a part of its own level. */
  readonly gain?: number;
  /** How much stronger the upper tones arrive than the lower, in dB an octave: radios shape the sound they transmit. */
  readonly twist?: number;
  /** How much faster the receiving card's clock runs, in millionths. */
  readonly drift?: number;
  readonly seed?: number;
}

/** The sound as another radio's operator hears it. */
export function overTheAir(sound: Int16Array, sampleRate: number, path: RadioPath): Int16Array {
  const { signalToNoise = Number.POSITIVE_INFINITY, gain = 1, twist = 0, drift = 0, seed = 1 } = path;
  const shaped = shape(stretch(sound, 1 + drift / 1e6), sampleRate, twist);
  const power = shaped.reduce((sum, sample) => sum + sample * sample, 0) / shaped.length;
  const deviation = Math.sqrt((power / 10 ** (signalToNoise / 10)) * (sampleRate / 2 / 3000));
  const noise = gaussian(seed);
  return Int16Array.from(shaped, (sample) =>
    Math.max(-32_768, Math.min(32_767, Math.round(gain * (sample + deviation * noise())))),
  );
}

function stretch(sound: Int16Array, factor: number): Float32Array {
  if (factor === 1) return Float32Array.from(sound);
  return Float32Array.from({ length: Math.floor((sound.length - 1) * factor) }, (_, i) => {
    const at = i / factor;
    const before = Math.floor(at);
    return sound[before]! + (at - before) * (sound[before + 1]! - sound[before]!);
  });
}

/** Six dB an octave up or down, as an FM transmitter's and receiver's filters do; in between, a part of that. */
function shape(sound: Float32Array, sampleRate: number, twist: number): Float32Array {
  if (twist === 0) return sound;
  const share = Math.min(1, Math.abs(twist) / 6);
  const shaped = new Float32Array(sound.length);
  const corner = (2 * Math.PI * 300) / sampleRate;
  let low = 0;
  for (let i = 0; i < sound.length; i++) {
    low += corner * (sound[i]! - low);
    const steep = twist > 0 ? (sound[i]! - (sound[i - 1] ?? 0)) / ((2 * Math.PI * 1700) / sampleRate) : low * 5.7;
    shaped[i] = (1 - share) * sound[i]! + share * steep;
  }
  return shaped;
}

function gaussian(seed: number): () => number {
  const random = seededRandom(seed);
  return () => Math.sqrt(-2 * Math.log(1 - random())) * Math.cos(2 * Math.PI * random());
}
