import type { SmallerPicture } from '../native/link-modules/api';
import { phoneModem, phoneModemHas, phoneModemWith } from './phone-modem';
import { saveSstvToPhotos } from './sstv';

// Files that the phone's sound module hands to the system, since it does that for its pictures anyway.

const NOT_IN_BUILD = 'not in this build';

export function canShrinkPicture(): boolean {
  return phoneModemHas('shrinkPicture');
}

export function canSaveToDownloads(): boolean {
  return phoneModemHas('saveToDownloads');
}

export async function savePictureToPhotos(file: string, album: string, name: string, type: string): Promise<void> {
  if (phoneModem?.savePictureToPhotos) return phoneModem.savePictureToPhotos(file, album, name, type);
  await saveSstvToPhotos(file, album, name.replace(/\.[A-Za-z0-9]{1,5}$/, ''));
}

export async function shrinkPicture(file: string, longestSide: number, quality: number): Promise<SmallerPicture> {
  return phoneModemWith('shrinkPicture', NOT_IN_BUILD).shrinkPicture(file, longestSide, quality);
}

export async function saveToDownloads(file: string, name: string, type: string): Promise<void> {
  await phoneModemWith('saveToDownloads', NOT_IN_BUILD).saveToDownloads(file, name, type);
}

/** True when a viewer took the file; null in a build that can't ask for one. */
export async function openWithViewer(file: string, type: string): Promise<boolean | null> {
  return (await phoneModem?.openWithViewer?.(file, type)) ?? null;
}
