/*
 * Packs entries into a gzipped tar in memory: for each a 512-byte header, then its padded content.
 */
import { gzipSync } from 'node:zlib';

const BLOCK_BYTES = 512;

export interface TarEntry {
  readonly name: string;
  readonly content?: string;
  /** "0" is a file, "2" a link, "5" a folder. */
  readonly kind?: string;
}

export function tarArchive(entries: readonly TarEntry[]): Buffer {
  const blocks = entries.flatMap(({ name, content = '', kind = '0' }) => {
    const header = Buffer.alloc(BLOCK_BYTES);
    header.write(name);
    header.write('0000755', 100);
    // Size in bytes, not characters, as 11 octal digits: 600 gives 00000001130.
    header.write(Buffer.byteLength(content).toString(8).padStart(11, '0'), 124);
    header.write(kind, 156);
    // Rounded up to whole blocks: 600 bytes take 1024, empty content takes none.
    const file = Buffer.alloc(Math.ceil(Buffer.byteLength(content) / BLOCK_BYTES) * BLOCK_BYTES);
    file.write(content);
    return [header, file];
  });
  // Two zero blocks end a tar.
  return gzipSync(Buffer.concat([...blocks, Buffer.alloc(2 * BLOCK_BYTES)]));
}
