import type { CwListening } from '../../../links/sound/cw';

/** Through what Morse code or pictures are heard, as the log calls it. */
export function inputName(
  source: string,
  { inputDevice, inputDeviceType }: Pick<CwListening, 'inputDevice' | 'inputDeviceType'>,
): string {
  if (source === 'audio-channel') return "the audio channel's input";
  if (!inputDevice) return `the phone's input (device type ${inputDeviceType})`;
  return `the computer's ${inputDevice.id === '' ? 'default input' : `input "${inputDevice.name}"`}`;
}
