import { type PacketLogReadResult, readPacketLog } from '../../../storage';
import { type FileKind, pickTextFile, writeTextStreamToFolder } from '../../../ui';

const CAPTURE_KIND: FileKind = { mimeType: 'application/x-ndjson', uti: 'public.data' };
const PICKED_MIME_TYPES = [CAPTURE_KIND.mimeType, 'application/json', 'text/plain', '*/*'];
/** More packets than this are left in the file. */
export const MOST_PACKETS = 200_000;
/** Room for all of them, however long they are. The log of a busy month is longer than a text can be. */
const MOST_BYTES = 256 * 1024 * 1024;

/** Writes a packet log piece by piece into a folder that the operator picks. */
export function writeCaptureToFolder(name: string, produce: Parameters<typeof writeTextStreamToFolder>[2]) {
  return writeTextStreamToFolder(name, CAPTURE_KIND, produce);
}

export interface CapturePick {
  readonly canceled: boolean;
  readonly fileName: string | null;
  readonly parsed: PacketLogReadResult | null;
  readonly error: string | null;
}

/** Reads a packet log that the operator picks. */
export async function pickCapture(limit = MOST_PACKETS): Promise<CapturePick> {
  const { text, ...picked } = await pickTextFile({ mimeTypes: PICKED_MIME_TYPES, mostBytes: MOST_BYTES });
  return { ...picked, parsed: text === null ? null : readPacketLog(text, { limit }) };
}
