import { AJAXError, type addProtocol } from 'maplibre-gl';
import { type Entry, FetchSource, PMTiles, Protocol, type RangeResponse, ResolvedValueCache } from 'pmtiles';
import { PLANET_ADDRESS } from '../map-cache/planet-address';
import { MAP_REGIONS_ADDRESS } from '../map-regions/region-file';
import { storedRegionSource } from '../map-regions/stored-region';
import { GROUND_TILES } from './ground';
import { drawTowns } from './town-reader';

type Read = Parameters<typeof addProtocol>[1];

/** An address alone asks what the file holds, one with three numbers for a tile. */
const REQUEST = /^pmtiles:\/\/(.+?)(?:\/(\d+)\/(\d+)\/(\d+))?$/;
/** What the map of the whole world holds, for when it can't be asked. */
const WORLD = { minzoom: 0, maxzoom: 15 };
/** A tile from farther out draws coasts worse than the ground under it does. */
const STEPS_OUT = 4;
/** Of the whole world's map, each takes some 4 MB of memory. */
const MOST_DIRECTORIES = 16;

/** The tiles that maps have to do without. */
const missing = new Set<string>();
/** Reads one for the map that was opened last, or fails. Those of closed maps would hold on to all that they have read. */
let readTile: (url: string) => Promise<object>;

/**
 * Whether maps can have again what they do without. Only one of the tiles is asked for: a map that asks for all of them is
 * drawn anew, which without a network would be for nothing.
 */
export async function areTilesBack(): Promise<boolean> {
  const [url] = missing;
  if (url === undefined) return false;
  // A tile may be in no map at all, so the next question is for another one.
  missing.delete(url);
  missing.add(url);
  const answer = await readTile(url).catch(() => null);
  if (answer) missing.clear();
  return answer !== null;
}

/**
 * Reads map files by their address, and those that the browser keeps for the app, which have none. Where the map of the
 * whole world can't be had, a tile from a little farther out stands in, or else the names of towns.
 */
export function mapFileReader(): Read {
  const files = new Protocol();

  const read: Read = async (request, abort) => {
    const [, address = ''] = REQUEST.exec(request.url) ?? [];
    if (address === PLANET_ADDRESS) return readFromHost(request, abort);
    if (!files.get(address)) {
      files.add(
        new PMTiles(storedRegionSource(address) ?? new RemoteFile(address), new SharedDirectories(MOST_DIRECTORIES)),
      );
    }
    return files.tile(request, abort);
  };
  readTile = (url) => read({ url, type: 'arrayBuffer' }, new AbortController());

  async function standInFor(url: string, abort: AbortController): Promise<ArrayBuffer> {
    const [, address, ...place] = REQUEST.exec(url) ?? [];
    const [z, x, y] = place.map(Number) as [number, number, number];
    for (let steps = 1; steps <= Math.min(STEPS_OUT, z); steps++) {
      const outer = `pmtiles://${address}/${z - steps}/${x >> steps}/${y >> steps}`;
      const isThere = await read({ url: outer, type: 'arrayBuffer' }, abort).catch(() => null);
      abort.signal.throwIfAborted();
      if (!isThere) continue;
      // The map then looks for it by itself, and cuts out what it needs.
      throw new AJAXError(404, 'Not kept', url, new Blob());
    }
    return drawTowns({ z, x, y, named: await regionBounds() });
  }

  /** Regions lie over the world's map and name their own towns. */
  function regionBounds() {
    const regions = [...files.tiles].filter(([address]) => isRegion(address)).map(([, file]) => file.getHeader());
    return Promise.all(
      regions.map(async (header) => {
        const { minLon, minLat, maxLon, maxLat } = await header;
        return [minLon, minLat, maxLon, maxLat] as const;
      }),
    );
  }

  return async (request, abort) => {
    const { url, type } = request;
    const [, address = ''] = REQUEST.exec(url) ?? [];
    if (isRegion(address) || address === GROUND_TILES) return read(request, abort);
    const answer = await read(request, abort).catch(() => null);
    abort.signal.throwIfAborted();
    if (type === 'json') {
      return { data: Object.assign({ tiles: [`${url}/{z}/{x}/{y}`], ...WORLD, sparse: true }, answer?.data) };
    }
    if (answer) {
      missing.delete(url);
      return answer;
    }
    missing.add(url);
    return { data: await standInFor(url, abort) };
  };
}

function isRegion(address: string): boolean {
  return address.startsWith(MAP_REGIONS_ADDRESS) || storedRegionSource(address) !== null;
}

/** The host reads the map of the whole world itself, and hands out its tiles. */
const readFromHost: Read = async ({ url, type }, { signal }) => {
  if (type === 'json') return { data: {} };
  const response = await fetch(url.slice('pmtiles://'.length), { signal });
  if (response.status !== 200) throw new Error('no answer');
  return { data: await response.arrayBuffer() };
};

class RemoteFile extends FetchSource {
  override async getBytes(...wanted: Parameters<FetchSource['getBytes']>): Promise<RangeResponse> {
    const answer = await super.getBytes(...wanted);
    // So the page's service worker says that it can't fetch this now.
    if (answer.data.byteLength === 0) throw new Error('no answer');
    return answer;
  }
}

/** Tiles that lie together are found in the same directory: it is read once for them, and again where that failed. */
class SharedDirectories extends ResolvedValueCache {
  private readonly underWay = new Map<number, Promise<Entry[]>>();

  override getDirectory(...wanted: Parameters<ResolvedValueCache['getDirectory']>): Promise<Entry[]> {
    const [source, offset, length, header] = wanted;
    const known = this.underWay.get(offset);
    if (known) return known;
    const directory = super.getDirectory(source, offset, length, header).finally(() => this.underWay.delete(offset));
    this.underWay.set(offset, directory);
    return directory;
  }
}
