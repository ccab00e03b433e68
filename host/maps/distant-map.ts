import { promisify } from 'node:util';
import { gunzip, gzip } from 'node:zlib';
import { bytesToHeader, Compression, type Header, zxyToTileId } from 'pmtiles';
import { uptime } from '../../foundation/time/uptime';
import { parsePmtilesHeader } from '../../native/map-regions/region-file';
import { fetchPolitely, LARGEST_BYTES, NewerMap, SILENCE_MS } from './map-provider';

/** Holds the header and the first directory of every map file. */
const BEGINNING_BYTES = 16_384;
/** Over a weak phone, a new connection takes four round trips before it brings anything. */
const OPENS_WITHIN_MS = 20_000;
/** More than a map needs that moves about. */
const MOST_DIRECTORIES = 32;
/** From the first directory it is a step or two to the one that knows a tile. */
const DEEPEST_DIRECTORY = 3;

const pack = promisify(gzip);
const gunzipped = promisify(gunzip);

/** A few kilobytes may unpack to gigabytes. */
const unpack = (bytes: Uint8Array) => gunzipped(bytes, { maxOutputLength: LARGEST_BYTES });

export type TilePlace = readonly [z: number, x: number, y: number];

/**
 * A map file that lies elsewhere, of which single tiles are read. Of the whole world it has directories with tens of
 * thousands of entries: made into objects, each would hold the station up and take megabytes.
 */
export class DistantMap {
  private readonly url: string;
  private readonly beginning: Uint8Array;
  private readonly header: Header;
  private readonly silenceMs: number;
  /** Those looked into last, by their place in the file. */
  private readonly directories = new Map<number, Promise<Uint8Array>>();

  static async open(url: string): Promise<DistantMap> {
    const askedAt = uptime();
    const { bytes, etag } = await fetchPolitely(url, rangeOf(0, BEGINNING_BYTES), OPENS_WITHIN_MS);
    if (!parsePmtilesHeader(bytes)) throw new Error('not a map file');
    // Other connections take as long to open.
    const silenceMs = Math.min(SILENCE_MS + uptime() - askedAt, OPENS_WITHIN_MS);
    return new DistantMap(url, bytesToHeader(bytes.buffer, etag ?? undefined), bytes, silenceMs);
  }

  private constructor(url: string, header: Header, beginning: Uint8Array, silenceMs: number) {
    this.url = url;
    this.silenceMs = silenceMs;
    this.header = header;
    this.beginning = beginning;
  }

  /** Its first bytes as they are now, by which windows know a map. */
  async firstBytes(): Promise<Uint8Array> {
    return (await fetchPolitely(this.url, rangeOf(0, 7), this.silenceMs)).bytes;
  }

  /** A packed tile, empty where there is nothing to draw; null where the file has none of that size, or a damaged one. */
  async tile([z, x, y]: TilePlace): Promise<Uint8Array | null> {
    const { maxZoom, rootDirectoryOffset, rootDirectoryLength, leafDirectoryOffset, tileDataOffset } = this.header;
    if (z > maxZoom) return null;
    const id = zxyToTileId(z, x, y);
    let place = { offset: rootDirectoryOffset, length: rootDirectoryLength };
    for (let depth = 0; depth <= DEEPEST_DIRECTORY; depth++) {
      const entry = findEntry(await this.directory(place.offset, place.length), id);
      if (!entry) return pack('');
      const { offset, length } = entry;
      if (!entry.isDirectory) return this.packed(await this.read(tileDataOffset + offset, length));
      place = { offset: leafDirectoryOffset + offset, length };
    }
    throw new Error('its directories have no end');
  }

  /** It is kept for weeks, so nothing that windows can't unpack may pass. */
  private async packed(tile: Uint8Array): Promise<Uint8Array | null> {
    if (this.header.tileCompression !== Compression.Gzip) return pack(tile);
    return unpack(tile).then(
      () => tile,
      () => null,
    );
  }

  /** Tiles that lie together are in the same one: it is read once for them, and again where that failed. */
  private directory(offset: number, length: number): Promise<Uint8Array> {
    const directory = this.directories.get(offset) ?? this.read(offset, length).then((bytes) => unpack(bytes));
    this.directories.delete(offset);
    this.directories.set(offset, directory);
    directory.catch(() => this.directories.delete(offset));
    const [oldest] = this.directories.keys();
    if (this.directories.size > MOST_DIRECTORIES) this.directories.delete(oldest!);
    return directory;
  }

  private async read(offset: number, length: number): Promise<Uint8Array> {
    if (offset + length <= this.beginning.length) return this.beginning.subarray(offset, offset + length);
    const { bytes, etag } = await fetchPolitely(this.url, rangeOf(offset, length), this.silenceMs);
    if (this.header.etag && etag && etag !== this.header.etag) throw new NewerMap();
    if (bytes.length !== length) throw new Error(`${bytes.length} bytes came instead of ${length}`);
    return bytes;
  }
}

function rangeOf(offset: number, length: number): { readonly Range: string } {
  return { Range: `bytes=${offset}-${offset + length - 1}` };
}

interface DirectoryEntry {
  readonly offset: number;
  readonly length: number;
  /** It leads to another directory, which knows more. */
  readonly isDirectory: boolean;
}

const COLUMNS = 4;

/**
 * What a directory says of a tile; null when it knows none. Four columns of numbers follow each other: by how much each
 * entry's first tile is further on than the one before, for how many tiles it stands, and where its bytes lie.
 */
export function findEntry(directory: Uint8Array, id: number): DirectoryEntry | null {
  let at = 0;
  const next = () => {
    for (let value = 0, unit = 1; ; unit *= 128) {
      const byte = directory[at++] ?? 0;
      value += (byte & 127) * unit;
      if (byte < 128) return value;
    }
  };
  const count = next();
  if (count * COLUMNS > directory.length) throw new Error('a directory of the map file is damaged');
  let found = -1;
  let first = 0;
  for (let index = 0, tile = 0; index < count; index++) {
    tile += next();
    if (tile > id) continue;
    found = index;
    first = tile;
  }
  let run = 0;
  for (let index = 0; index < count; index++) {
    const tiles = next();
    if (index === found) run = tiles;
  }
  // Directories stand for all tiles up to the next entry.
  if (found < 0 || (run > 0 && id >= first + run)) return null;
  const lengths = new Float64Array(count);
  for (let index = 0; index < count; index++) lengths[index] = next();
  let offset = 0;
  for (let index = 0; index <= found; index++) {
    const given = next();
    // Nothing stands for where the one before it ends.
    offset = given === 0 ? offset + (lengths[index - 1] ?? 0) : given - 1;
  }
  return { offset, length: lengths[found]!, isDirectory: run === 0 };
}
