import { gzipSync } from 'node:zlib';
import { zxyToTileId } from 'pmtiles';

const HEADER_BYTES = 127;
const GZIP = 2;
const VECTOR_TILES = 1;

/**
 * Writes vector tiles as one PMTiles file: a header, one directory, no metadata to speak of, and the tiles. A directory
 * that outgrows the first 16 KB has to be shared out among several, which then stand at the end.
 *
 * @param {readonly { readonly z: number, readonly x: number, readonly y: number, readonly bytes: Uint8Array }[]} tiles
 */
export function mapFile(tiles, entriesTogether = Number.POSITIVE_INFINITY) {
  const inOrder = tiles.map((tile) => ({ ...tile, id: zxyToTileId(tile.z, tile.x, tile.y) }));
  inOrder.sort((a, b) => a.id - b.id);
  const places = new Map();
  const contents = [];
  const entries = [];
  let end = 0;
  for (const { id, bytes } of inOrder) {
    const content = gzipSync(bytes, { level: 9 });
    const key = content.toString('latin1');
    const at = places.get(key) ?? end;
    const before = entries.at(-1);
    // Wide plains look the same in every tile.
    if (before?.at === at && before.id + before.run === id) {
      before.run++;
      continue;
    }
    entries.push({ id, run: 1, at, length: content.length });
    if (places.has(key)) continue;
    places.set(key, at);
    contents.push(content);
    end += content.length;
  }

  const leaves = [];
  const top = entries.length > entriesTogether ? [] : entries;
  for (let from = 0, at = 0; top !== entries && from < entries.length; from += entriesTogether) {
    const part = entries.slice(from, from + entriesTogether);
    const leaf = gzipSync(Buffer.from(directoryOf(part)));
    top.push({ id: part[0].id, run: 0, at, length: leaf.length });
    leaves.push(leaf);
    at += leaf.length;
  }
  const leavesLength = leaves.reduce((sum, { length }) => sum + length, 0);

  const directory = gzipSync(Buffer.from(directoryOf(top)), { level: 9 });
  const metadata = gzipSync('{}');
  const metadataAt = HEADER_BYTES + directory.length;
  const tilesAt = metadataAt + metadata.length;
  const header = Buffer.alloc(HEADER_BYTES);
  header.write('PMTiles');
  header[7] = 3;
  const parts = [
    HEADER_BYTES,
    directory.length,
    metadataAt,
    metadata.length,
    tilesAt + end,
    leavesLength,
    tilesAt,
    end,
  ];
  for (const [index, number] of [...parts, tiles.length, entries.length, contents.length].entries()) {
    header.writeBigUInt64LE(BigInt(number), 8 + 8 * index);
  }
  const zooms = tiles.map(({ z }) => z);
  header.set([1, GZIP, GZIP, VECTOR_TILES, Math.min(...zooms), Math.max(...zooms)], 96);
  for (const [index, degrees] of [-180, -85, 180, 85].entries()) header.writeInt32LE(degrees * 1e7, 102 + 4 * index);
  return Buffer.concat([header, directory, metadata, ...contents, ...leaves]);
}

export function directoryOf(entries) {
  return [
    ...varint(entries.length),
    ...entries.flatMap(({ id }, index) => varint(id - (entries[index - 1]?.id ?? 0))),
    ...entries.flatMap(({ run }) => varint(run)),
    ...entries.flatMap(({ length }) => varint(length)),
    // Nothing stands for where the one before it ends.
    ...entries.flatMap(({ at }, index) => {
      const before = entries[index - 1];
      return varint(before && at === before.at + before.length ? 0 : at + 1);
    }),
  ];
}

function varint(value) {
  const bytes = [];
  for (let rest = value; ; rest = Math.floor(rest / 128)) {
    if (rest < 128) return [...bytes, rest];
    bytes.push((rest % 128) | 128);
  }
}
