import { DEFAULT_PICK_MIME_TYPES, type FileKind, JSON_KIND } from '../foundation/file-kinds';
import { t } from '../foundation/locale/language';
import { noteApp } from '../foundation/logs/app-log';
import { plainFileName } from '../foundation/plain-file-name';
import { outsideFiles } from '../native/outside-files';
import type { OutsideFile, OutsideWriter, PickedFolder } from '../native/outside-files/api';

export { type FileKind, formatBytes } from '../foundation/file-kinds';

export interface FileShareResult {
  readonly shared: boolean;
  readonly error: string | null;
  /** Where the file lies; empty on a page. */
  readonly uri: string;
  readonly bytes: number;
  /** The browser took the file as a download instead. */
  readonly downloaded: boolean;
}

interface StreamSaveResult {
  /** The operator backed out; the other fields are empty then. */
  readonly canceled: boolean;
  /** As the folder named the file. */
  readonly fileName: string | null;
  readonly folder: string | null;
  readonly error: string | null;
  readonly downloaded: boolean;
}

export interface FolderSaveResult extends StreamSaveResult {
  readonly bytes: number;
}

export interface PickedTextFile {
  readonly canceled: boolean;
  readonly fileName: string | null;
  readonly text: string | null;
  readonly error: string | null;
}

/** The text, or what makes it once there is a folder for it; null gives the export up. */
type TextContent = string | (() => Promise<string | null>);

type WriteText = (piece: string) => Promise<void>;

const CANCELED: FolderSaveResult = {
  canceled: true,
  fileName: null,
  folder: null,
  bytes: 0,
  error: null,
  downloaded: false,
};

/** Whether a file of this name and kind can be handed to another app, so that there is a point in offering it. */
export function canShareFile(fileName: string, kind: FileKind): boolean {
  return outsideFiles.canShare(plainFileName(fileName), kind);
}

/** Hands a text to another app as a file. Rejects only when the file can't be written. */
export async function shareTextFile(
  text: string,
  name: string,
  options: { readonly kind?: FileKind; readonly dialogTitle?: string } = {},
): Promise<FileShareResult> {
  const fileName = plainFileName(name);
  const file = await outsideFiles.writeForSharing(fileName, text);
  const result = { shared: false, error: null, uri: file.uri, bytes: byteLength(text), downloaded: false };
  try {
    const outcome = await file.share(options.kind ?? JSON_KIND, options.dialogTitle);
    if (outcome !== 'nowhere') return { ...result, shared: outcome === 'shared', downloaded: outcome === 'downloaded' };
    noteApp('app', `file share of ${fileName} failed (no share sheet on this device)`);
    return { ...result, error: t('file.share.nowhere') };
  } catch (error) {
    noteApp('app', `file share of ${fileName} failed (${errorText(error)})`);
    return { ...result, error: errorText(error) };
  }
}

/** Writes a text as a new file into a folder that the operator picks first. */
export async function saveTextToFolder(
  content: TextContent,
  name: string,
  kind: FileKind = JSON_KIND,
): Promise<FolderSaveResult> {
  const fileName = plainFileName(name);
  const folder = await pickFolder(fileName);
  if ('error' in folder) return { ...folder, bytes: 0 };

  const result = { ...CANCELED, canceled: false, folder: folder.name, downloaded: folder.downloads };
  let bytes = 0;
  try {
    const text = typeof content === 'string' ? content : await content();
    if (text === null) return CANCELED;
    // Two years of conversations are 80 MB: they are encoded once, for their size and for the file.
    const encoded = new TextEncoder().encode(text);
    bytes = encoded.length;
    const file = await folder.create(fileName, kind.mimeType);
    const writer = await file.open();
    await writer.write(encoded).finally(() => writer.close());
    return { ...result, fileName: file.name, bytes };
  } catch (error) {
    return { ...result, downloaded: false, bytes, error: saveFailed(fileName, error) };
  }
}

/** The same for a text too long to hold: the producer writes it piece by piece. */
export async function writeTextStreamToFolder(
  name: string,
  kind: FileKind,
  produce: (write: WriteText) => Promise<void>,
): Promise<StreamSaveResult> {
  const fileName = plainFileName(name);
  const folder = await pickFolder(fileName);
  if ('error' in folder) return folder;

  const result = { canceled: false, fileName: null, folder: folder.name, error: null, downloaded: folder.downloads };
  let file: OutsideFile;
  try {
    file = await folder.create(fileName, kind.mimeType);
  } catch (error) {
    return { ...result, downloaded: false, error: saveFailed(fileName, error) };
  }

  const writer: OutsideWriter = await file.open();
  try {
    await produce((piece) => writer.write(piece)).finally(() => writer.close());
    return { ...result, fileName: file.name };
  } catch (error) {
    noteApp('app', `file save of ${fileName} failed part way (${errorText(error)})`);
    return { ...result, fileName: file.name, error: errorText(error) };
  }
}

interface TextFilePick {
  readonly mimeTypes?: readonly string[];
  /** Of a longer file the beginning will do. */
  readonly mostBytes?: number;
}

/** Reads a text file that the operator picks. */
export async function pickTextFile(options: TextFilePick = {}): Promise<PickedTextFile> {
  let fileName: string | null = null;
  try {
    const file = await outsideFiles.pickFile(options.mimeTypes ?? DEFAULT_PICK_MIME_TYPES);
    if (!file) return { canceled: true, fileName, text: null, error: null };
    fileName = file.name;
    return { canceled: false, fileName, text: await file.text(options.mostBytes), error: null };
  } catch (error) {
    return { canceled: false, fileName, text: null, error: errorText(error) };
  }
}

/** The folder, or the result to give when there is none. */
async function pickFolder(fileName: string): Promise<PickedFolder | StreamSaveResult> {
  const { bytes: _, ...canceled } = CANCELED;
  try {
    return (await outsideFiles.pickFolder()) ?? canceled;
  } catch (error) {
    return { ...canceled, canceled: false, error: saveFailed(fileName, error) };
  }
}

function saveFailed(fileName: string, error: unknown): string {
  noteApp('app', `file save of ${fileName} failed (${errorText(error)})`);
  return errorText(error);
}

function errorText(error: unknown): string {
  return (error instanceof Error && error.message) || String(error);
}

function byteLength(text: string): number {
  return new TextEncoder().encode(text).length;
}
