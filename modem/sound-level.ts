/** How loud it has been in the last tenth of a second, after some more sound: 1 is as loud as a sound card can hear. */
export function levelAfter(level: number, block: Float32Array, sampleRate: number): number {
  if (block.length === 0) return level;
  const power = block.reduce((sum, sample) => sum + sample * sample, 0) / block.length;
  return level + (Math.sqrt(power) - level) * Math.min(1, (10 * block.length) / sampleRate);
}
