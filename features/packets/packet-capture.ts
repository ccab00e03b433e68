import { type FileKind, writeTextStreamToFolder } from '../../ui';

const CAPTURE_KIND: FileKind = { mimeType: 'application/x-ndjson', uti: 'public.data' };

/** Writes a packet log piece by piece into a folder that the operator picks. */
export function writeCaptureToFolder(name: string, produce: Parameters<typeof writeTextStreamToFolder>[2]) {
  return writeTextStreamToFolder(name, CAPTURE_KIND, produce);
}
