import { loadState, saveState } from '../../../foundation/state/state-file';
import { keptFiles } from '../../../native/kept-files';
import { SSTV_MODES } from '../sstv-modes';
import { asGallery, recordingId, type SstvPicture } from './sstv-gallery';

const STATE_FILE = 'sstv-gallery.json';
/** The modem writes pictures and recordings here, each under the time at which it began with it and "-". */
const FOLDER = 'sstv';
/** A younger file may still be written, or wait for its picture to be filed. */
const YOUNG_MS = 600_000;
const TO_SEND = 'to-send';
/** Width and height stand in the first block of every PNG file. */
const PNG_SIZE_AT = 16;

/** The pictures in the order in which they were stored; null without a list that can be read. */
export function readGallery(): readonly SstvPicture[] | null {
  const stored = loadState(STATE_FILE, (value) => (Array.isArray(value) ? asGallery(value) : null));
  return stored?.map(found) ?? null;
}

/** The pictures whose list is lost, with what their files tell. */
export async function recoverPictures(): Promise<readonly SstvPicture[]> {
  const files = new Set(await keptFiles.list(FOLDER));
  const pictures: SstvPicture[] = [];
  for (const id of files) {
    const [, begun, kind] = /^(\d+)-(.+)\.png$/.exec(id) ?? [];
    if (begun === undefined || kind === TO_SEND) continue;
    const uri = addressOf(id);
    const size = pngSize(await keptFiles.read(`${FOLDER}/${id}`));
    if (uri === null || size === null) continue;
    const mode = SSTV_MODES.find(({ name }) => name.toLowerCase().replaceAll(' ', '-') === kind);
    const { width, height: lines } = size;
    const height = Math.max(lines, mode?.height ?? 0);
    const recording = files.has(recordingId(id)) ? addressOf(recordingId(id)) : null;
    pictures.push({
      ...{ id, uri, mode: mode?.name ?? 'SSTV', width, lines, height, fromVis: false, slantPpm: 0 },
      finish: lines < height ? 'interrupted' : 'complete',
      startedAt: Number(begun),
      finishedAt: Number(begun),
      ...(recording !== null && { recording }),
    });
  }
  return pictures;
}

function pngSize(png: Uint8Array | null): { readonly width: number; readonly height: number } | null {
  if (!png || png.length < PNG_SIZE_AT + 8) return null;
  const view = new DataView(png.buffer, png.byteOffset);
  return { width: view.getUint32(PNG_SIZE_AT), height: view.getUint32(PNG_SIZE_AT + 4) };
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
  const path = `${FOLDER}/${now}-${TO_SEND}.png`;
  await keptFiles.write(path, png);
  const address = keptFiles.address(path);
  if (address === null) throw new Error('the picture to send could not be kept');
  return address;
}
