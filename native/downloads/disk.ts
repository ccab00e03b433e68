import { createHash } from 'node:crypto';
import { type FileHandle, statfs } from 'node:fs/promises';
import { failed, type TransferFailure, type TransferOptions, transfer, type WantedFile } from './transfer';

interface WantedOnDisk extends WantedFile {
  /** Empty where nobody knows it. */
  readonly sha256: string;
}

/**
 * Node.js only: fetches a file into an open one, which may have its beginning already. Answers null once it is there as it
 * was wanted.
 */
export async function downloadInto(
  part: FileHandle,
  wanted: WantedOnDisk,
  options: Omit<TransferOptions, 'target'>,
): Promise<TransferFailure | null> {
  let { size: held } = await part.stat();
  if (held > wanted.bytes) {
    await part.truncate();
    held = 0;
  }
  const target = {
    held,
    write: (block: Uint8Array) => part.appendFile(block),
    startOver: () => part.truncate(),
  };
  const failure = await transfer(wanted, { ...options, target });
  if (failure || wanted.sha256 === '' || (await sha256Of(part)) === wanted.sha256.toLowerCase()) return failure;
  await part.truncate();
  return failed('the file arrived damaged');
}

export async function freeBytes(folder: string): Promise<number> {
  const { bavail, bsize } = await statfs(folder);
  return bavail * bsize;
}

async function sha256Of(file: FileHandle): Promise<string> {
  const hash = createHash('sha256');
  for await (const piece of file.createReadStream({ start: 0, autoClose: false })) hash.update(piece);
  return hash.digest('hex');
}
