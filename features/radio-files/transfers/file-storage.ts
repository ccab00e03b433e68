import { keptFiles } from '../../../native/kept-files';

// The bytes of files by radio, one file for each key.

const FOLDER = 'radio-files';

/** The key of a sent file's bytes. Those of a received file lie under its own id. */
export function sentBytesKey(transferId: string): string {
  return `sent-${transferId}`;
}

export function partialBytesKey(transferId: string): string {
  return `part-${transferId}`;
}

export function saveRadioFileBytes(key: string, bytes: Uint8Array): Promise<void> {
  return keptFiles.write(pathOf(key), bytes);
}

export function readRadioFileBytes(key: string): Promise<Uint8Array | null> {
  return keptFiles.read(pathOf(key));
}

export function deleteRadioFileBytes(key: string): Promise<void> {
  return keptFiles.delete(pathOf(key));
}

/** What shows the file to a screen; null when there is none. */
export function radioFileUri(key: string): Promise<string | null> {
  return keptFiles.open(pathOf(key));
}

function pathOf(key: string): string {
  return `${FOLDER}/${key.replace(/[^A-Za-z0-9_-]/g, '_')}`;
}
