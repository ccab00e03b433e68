import { type ModemMode, TONES } from './tones';

/** Leaves the sound card room above, and most radios' microphone input more than enough to turn down. */
export const AMPLITUDE = 0.5;

/** Bits as sound: 16-bit samples of two tones without a jump of phase between them. `offset` moves both, in Hz. */
export function modulate(bits: readonly number[], mode: ModemMode, sampleRate: number, offset = 0): Int16Array {
  const { baud, mark, space } = TONES[mode];
  const samples = new Int16Array(Math.round((bits.length * sampleRate) / baud));
  let tone = mark;
  let phase = 0;
  let next = 0;
  bits.forEach((bit, index) => {
    if (bit === 0) tone = tone === mark ? space : mark;
    const end = Math.round(((index + 1) * sampleRate) / baud);
    for (; next < end; next++) {
      samples[next] = Math.round(Math.sin(phase) * AMPLITUDE * 32_767);
      phase += (2 * Math.PI * (tone + offset)) / sampleRate;
    }
    phase %= 2 * Math.PI;
  });
  return samples;
}
