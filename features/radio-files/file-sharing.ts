import { plainFileName } from '../../foundation/plain-file-name';
import { canSaveToDownloads, savePictureToPhotos, saveToDownloads } from '../../links/phone-files';
import { saveRefusal } from '../../links/save-refusal';
import { isAvailable } from '../../links/sound/audio-modem';
import { keptFiles } from '../../native/kept-files';
import { outsideFiles } from '../../native/outside-files';
import type { WrittenFile } from '../../native/outside-files/api';
import { radioFileName, UNSAFE_IN_NAME } from './file-names';
import type { RadioFilesService } from './transfers/radio-files-service';

// How stored files leave the app, and others come in to be sent. All of it happens where the operator sits.

/** A file that the station has stored. */
export interface StoredFile {
  /** The key of its bytes. */
  readonly id: string;
  /** As its sender wrote it. */
  readonly name: string;
  readonly mimeType: string;
}

/** "gone": its bytes are no longer there. "refused": the app may not add to the photos. */
export type HandOffResult = 'done' | 'gone' | 'canceled' | 'failed' | 'unavailable' | 'refused';

type Files = Pick<RadioFilesService, 'address'>;

const ALBUM = 'Quilvane';

export const CAN_SAVE_TO_PHOTOS = isAvailable();

/** Otherwise the operator is asked for a folder. */
export function canDownloadRadioFile(): boolean {
  return canSaveToDownloads() || outsideFiles.savesToDownloads();
}

/** Null when they are gone. */
export async function fetchRadioFile(files: Files, id: string): Promise<Uint8Array<ArrayBuffer> | null> {
  const address = await files.address(id);
  return address === null ? null : keptFiles.fetch(address);
}

export async function shareRadioFile(files: Files, file: StoredFile): Promise<HandOffResult> {
  const copy = await copyOut(files, file);
  return copy ? share(copy, file) : 'gone';
}

export async function saveRadioFileToFolder(files: Files, file: StoredFile): Promise<HandOffResult> {
  const bytes = await fetchRadioFile(files, file.id);
  if (!bytes) return 'gone';
  try {
    const folder = await outsideFiles.pickFolder();
    if (!folder) return 'canceled';
    const saved = await folder.create(outsideName(file.name), file.mimeType);
    const writer = await saved.open();
    await writer.write(bytes).finally(() => writer.close());
    return 'done';
  } catch {
    return 'failed';
  }
}

export async function downloadRadioFile(files: Files, file: StoredFile): Promise<HandOffResult> {
  if (!canSaveToDownloads()) return saveRadioFileToFolder(files, file);
  const copy = await copyOut(files, file);
  if (!copy) return 'gone';
  try {
    await saveToDownloads(copy.uri, outsideName(file.name), file.mimeType);
    return 'done';
  } catch (error) {
    return saveRefusal(error) === 'old-system' ? await saveRadioFileToFolder(files, file) : 'failed';
  } finally {
    copy.discard();
  }
}

export async function saveRadioFileToPhotos(files: Files, file: StoredFile): Promise<HandOffResult> {
  const copy = await copyOut(files, file, 'picture');
  if (!copy) return 'gone';
  try {
    await savePictureToPhotos(copy.uri, ALBUM, outsideName(file.name, 'picture'), file.mimeType);
    return 'done';
  } catch (error) {
    const refusal = saveRefusal(error);
    return refusal === 'old-system' ? 'unavailable' : (refusal ?? 'failed');
  } finally {
    copy.discard();
  }
}

/** Has another app show it, or offers it to all of them where none does. */
export async function openRadioFileOutside(files: Files, file: StoredFile): Promise<HandOffResult> {
  const copy = await copyOut(files, file);
  if (!copy) return 'gone';
  return (await copy.open(file)) ? 'done' : share(copy, file);
}

type PickedOutsideFile =
  | {
      readonly name: string;
      readonly mimeType: string;
      readonly bytes: Uint8Array<ArrayBuffer>;
      /** Where the phone's modules find it; absent on a page. */
      readonly uri?: string;
    }
  | { readonly tooBig: true; readonly name: string; readonly size: number };

/** Null when the operator picks none. Longer files than the limit, in bytes, are not read. */
export async function pickRadioFile(limit: number): Promise<PickedOutsideFile | null> {
  const file = await outsideFiles.pickFile(['*/*']);
  if (!file) return null;
  const { size, uri } = file;
  const name = radioFileName(file.name ?? 'file', file.mimeType ?? '');
  if (size !== null && size > limit) return { tooBig: true, name, size };
  const mimeType = file.mimeType ?? 'application/octet-stream';
  return { name, mimeType, bytes: await file.bytes(), ...(uri !== null && { uri }) };
}

/** Other apps get a copy under the name that people know. */
async function copyOut(files: Files, { id, name }: StoredFile, nameless?: string): Promise<WrittenFile | null> {
  const bytes = await fetchRadioFile(files, id);
  return bytes && outsideFiles.writeForSharing(outsideName(name, nameless), bytes);
}

async function share(copy: WrittenFile, { name, mimeType }: StoredFile): Promise<HandOffResult> {
  return (await copy.share({ mimeType, uti: 'public.data' }, name)) === 'nowhere' ? 'unavailable' : 'done';
}

/** The name comes from another station, and mustn't lead anywhere. */
function outsideName(name: string, nameless = 'file'): string {
  return plainFileName(name.replace(UNSAFE_IN_NAME, '_'), nameless);
}
