import { createReadStream } from 'node:fs';
import { mkdir, open } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { createGunzip } from 'node:zlib';

const BLOCK_BYTES = 512;

/**
 * Unpacks what lies below one path of a .tar.gz file. A release consists of files and folders with plain names: an archive
 * in which anything else stands, such as a link or a way out of the folder, is none.
 */
export async function unpack(archive: string, below: string, folder: string): Promise<void> {
  await pipeline(createReadStream(archive), createGunzip(), async (unzipped: AsyncIterable<Buffer>) => {
    const blocks = new Blocks(unzipped);
    for (let header = await blocks.take(1); header !== null; header = await blocks.take(1)) {
      const { name, bytes, isExecutable } = readHeader(header);
      const isWanted = bytes !== null && name.startsWith(below);
      const file = isWanted ? await create(join(folder, name.slice(below.length)), isExecutable) : null;
      try {
        for (let missing = bytes ?? 0; missing > 0; ) {
          const content = await blocks.take(Math.ceil(missing / BLOCK_BYTES));
          if (!content) throw new Error('the archive ends in the middle of a file');
          await file?.appendFile(content.subarray(0, missing));
          missing -= content.length;
        }
        // Else a power cut could leave a release whose files are all there, and empty.
        await file?.sync();
      } finally {
        await file?.close();
      }
    }
  });
}

async function create(path: string, isExecutable: boolean) {
  await mkdir(dirname(path), { recursive: true });
  return open(path, 'wx', isExecutable ? 0o755 : 0o644);
}

interface Entry {
  /** Empty in the blocks that fill up the archive. */
  readonly name: string;
  /** Null for a folder. */
  readonly bytes: number | null;
  readonly isExecutable: boolean;
}

/** The places of its fields are those of POSIX's "ustar". */
function readHeader(block: Buffer): Entry {
  const text = (from: number, to: number) => block.toString('utf8', from, to).replace(/\0.*/s, '');
  const octal = (from: number, to: number) => Number.parseInt(text(from, to), 8) || 0;
  const name = [text(345, 500), text(0, 100)].filter(Boolean).join('/');
  const kind = text(156, 157);
  if (!['0', '5', ''].includes(kind)) throw new Error(`the archive holds "${name}", which is neither file nor folder`);
  if (name !== '' && !name.replace(/\/$/, '').split('/').every(isPlain))
    throw new Error(`the archive holds "${name}", which leads out of its folder`);
  return { name, bytes: kind === '5' ? null : octal(124, 136), isExecutable: (octal(100, 108) & 0o100) !== 0 };
}

/** Windows reads drives and folders out of colons and backslashes as well. */
function isPlain(name: string): boolean {
  return /^[^\\:]+$/.test(name) && name !== '.' && name !== '..';
}

/** Cuts a stream anew: everything in an archive fills whole blocks. */
class Blocks {
  private readonly stream: AsyncIterator<Buffer>;
  private rest: Buffer = Buffer.alloc(0);

  constructor(stream: AsyncIterable<Buffer>) {
    this.stream = stream[Symbol.asyncIterator]();
  }

  /** The next ones, at most so many; null at the end. */
  async take(most: number): Promise<Buffer | null> {
    while (this.rest.length < BLOCK_BYTES) {
      const { done, value } = await this.stream.next();
      if (done) return null;
      this.rest = Buffer.concat([this.rest, value]);
    }
    const end = Math.min(most, Math.floor(this.rest.length / BLOCK_BYTES)) * BLOCK_BYTES;
    const taken = this.rest.subarray(0, end);
    this.rest = this.rest.subarray(end);
    return taken;
  }
}
