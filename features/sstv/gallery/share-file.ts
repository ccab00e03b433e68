import { keptFiles } from '../../../native/kept-files';
import { outsideFiles } from '../../../native/outside-files';
import type { OutsideFileKind } from '../../../native/outside-files/api';

export const PNG: OutsideFileKind = { mimeType: 'image/png', uti: 'public.png' };
export const WAV: OutsideFileKind = { mimeType: 'audio/wav', uti: 'com.microsoft.waveform-audio' };

/** Whether there is anybody to hand such a file to. */
export function canShare(kind: OutsideFileKind): boolean {
  return outsideFiles.canShare(kind === PNG ? 'picture.png' : 'sound.wav', kind);
}

/** Offers a file of the station to other apps. Nothing happens when it has gone. */
export async function shareFile(address: string, name: string, kind: OutsideFileKind): Promise<void> {
  const bytes = await keptFiles.fetch(address);
  if (!bytes) return;
  const copy = await outsideFiles.writeForSharing(`${name}.${kind === PNG ? 'png' : 'wav'}`, bytes);
  await copy.share(kind, name);
}
