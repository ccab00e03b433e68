/** How loud it has been in the last tenth of a second, after some more sound: 1 is as loud as a sound card can hear. */
export function levelAfter(level: number, block: Float32Array, sampleRate: number): number {
  if (block.length === 0) return level;
  let energy = 0;
  for (let i = 0; i < block.length; i++) energy += block[i]! ** 2;
  return level + (Math.sqrt(energy / block.length) - level) * Math.min(1, (10 * block.length) / sampleRate);
}
