import { loadState, saveState } from '../../foundation/state-file';
import { keptFiles } from '../../native/kept-files';
import { asGallery, recordingId, type SstvPicture } from './sstv-gallery';

const STATE_FILE = 'sstv-gallery.json';
/** The modem writes pictures and recordings here, each under the time at which it began with it and "-". */
const FOLDER = 'sstv';
/** A younger file may still be written, or wait for its picture to be filed. */
const YOUNG_MS = 600_000;

/** The pictures in the order in which they were stored. */
export function readGallery(): readonly SstvPicture[] {
  const stored = loadState(STATE_FILE, (value) => (Array.isArray(value) ? asGallery(value) : null));
  return (stored ?? []).map(found);
}

/** An update of a phone's app moves its files to another address. */
function found(picture: SstvPicture): SstvPicture {
  const { id, uri, recording } = picture;
  return {
    ...picture,
    uri: addressOf(id) ?? uri,
    ...(recording && { recording: addressOf(recordingId(id)) ?? recording }),
  };
}

function addressOf(name: string): string | null {
  try {
    return keptFiles.address(`${FOLDER}/${name}`);
  } catch {
    // The name leads out of the folder.
    return null;
  }
}

export function writeGallery(pictures: readonly SstvPicture[]): void {
  saveState(STATE_FILE, pictures);
}

/** With its recording. What can't be deleted now goes with the next sweep. */
export async function deletePictureFile({ id }: SstvPicture): Promise<void> {
  for (const name of [id, recordingId(id)]) await deleteFile(name);
}

/** Deletes the files that belong to none of the pictures. */
export async function sweepPictureFiles(kept: readonly SstvPicture[], now: number): Promise<void> {
  const names = new Set(kept.flatMap(({ id }) => [id, recordingId(id)]));
  const files = await keptFiles.list(FOLDER).catch(() => []);
  for (const name of files) if (!names.has(name) && !isYoung(name, now)) await deleteFile(name);
}

function isYoung(name: string, now: number): boolean {
  const [, begun] = /^(\d+)-/.exec(name) ?? [];
  return begun !== undefined && now - Number(begun) < YOUNG_MS;
}

async function deleteFile(name: string): Promise<void> {
  // A folder, or a file that the system holds.
  await keptFiles.delete(`${FOLDER}/${name}`).catch(() => undefined);
}

/** Keeps the picture that is about to be sent for as long as that takes. Answers its address. */
export async function keepPictureToSend(png: Uint8Array, now: number): Promise<string> {
  const path = `${FOLDER}/${now}-to-send.png`;
  await keptFiles.write(path, png);
  const address = keptFiles.address(path);
  if (address === null) throw new Error('the picture to send could not be kept');
  return address;
}
