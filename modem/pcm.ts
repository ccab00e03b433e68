/** The samples of a sound card as numbers from -1 to 1. `Float32Array.from` would take ten times as long. */
export function fromPcm(samples: Int16Array): Float32Array<ArrayBuffer> {
  const sound = new Float32Array(samples);
  for (let i = 0; i < sound.length; i++) sound[i]! /= 32_768;
  return sound;
}
