/** In per cent, the steps of the volume at which the speaker plays what is heard or sent. */
const SSTV_SPEAKER_VOLUMES: readonly number[] = [10, 20, 30, 40, 50, 60, 70, 80, 90, 100];
export const SSTV_SPEAKER_DEFAULT = 100;

export function asSstvSpeakerVolume(value: unknown): number {
  return SSTV_SPEAKER_VOLUMES.find((volume) => volume === value) ?? SSTV_SPEAKER_DEFAULT;
}

/** The volume so many steps on; null past either end. */
export function stepSstvSpeakerVolume(value: unknown, step: number): number | null {
  return SSTV_SPEAKER_VOLUMES[SSTV_SPEAKER_VOLUMES.indexOf(asSstvSpeakerVolume(value)) + step] ?? null;
}

/** The ear hears loudness in proportions, so the low steps lie closer together. */
export function sstvSpeakerGain(volume: unknown): number {
  return (asSstvSpeakerVolume(volume) / 100) ** 2;
}
