import { phoneModem, phoneModemHas, phoneModemWith } from './sound/phone-modem';
import { saveSstvToPhotos } from './sound/sstv';

// Files that the phone's sound module hands to the system, since it does that for its pictures anyway.

const NOT_IN_BUILD = 'not in this build';

export function canSaveToDownloads(): boolean {
  return phoneModemHas('saveToDownloads');
}

export async function savePictureToPhotos(file: string, album: string, name: string, type: string): Promise<void> {
  if (phoneModem?.savePictureToPhotos) return phoneModem.savePictureToPhotos(file, album, name, type);
  await saveSstvToPhotos(file, album, name.replace(/\.[A-Za-z0-9]{1,5}$/, ''));
}

export async function saveToDownloads(file: string, name: string, type: string): Promise<void> {
  await phoneModemWith('saveToDownloads', NOT_IN_BUILD).saveToDownloads(file, name, type);
}
