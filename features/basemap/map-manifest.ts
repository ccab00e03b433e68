import { MAP_FILES_URL, MAP_MANIFEST_URL, PLANET_URL } from '../../foundation/build-settings';
import { isRecord, parseJson } from '../../foundation/json';
import { stateFile } from '../../foundation/state/state-file';
import { within } from '../../foundation/within';

/** Which map files there are: one of the whole world for drawing online, and regions to download. */
export interface MapManifest {
  readonly schemaVersion: number;
  readonly online: {
    /** Empty in a build that knows of no map file. */
    readonly planetUrl: string;
    readonly tileSchema: string;
    readonly buildDate: string;
  };
  readonly regions: readonly ManifestRegion[];
}

export interface ManifestRegion {
  readonly id: string;
  readonly name: string;
  /** The heading that the region is listed under. */
  readonly group: string;
  readonly url: string;
  readonly bytes: number;
  readonly sha256: string;
  readonly tileSchema: string;
  /** Eight digits: year, month and day. */
  readonly buildDate: string;
}

/** The kind of vector tiles that the basemap's layers draw. */
const TILE_SCHEMA = 'v4';

const REFRESH_TIMEOUT_MS = 8000;
const BUILD_DATE = '20260830';
const FILES = `${MAP_FILES_URL}/maps/protomaps/v4`;

/** What this version knows before it has heard from the back-end. */
export const DEFAULT_MANIFEST: MapManifest = {
  schemaVersion: 1,
  online: {
    planetUrl: MAP_FILES_URL ? `${FILES}/planet-${BUILD_DATE}.pmtiles` : PLANET_URL,
    tileSchema: TILE_SCHEMA,
    buildDate: BUILD_DATE,
  },
  regions: MAP_FILES_URL
    ? [
        knownRegion('us-in', 'Indiana', 433_122_555),
        knownRegion('us-ky', 'Kentucky', 427_452_420),
        knownRegion('us-oh', 'Ohio', 588_263_600),
        knownRegion('us-tn', 'Tennessee', 398_678_148),
        knownRegion('us-va', 'Virginia', 972_834_853),
        knownRegion('us-wv', 'West Virginia', 577_523_132),
      ]
    : [],
};

function knownRegion(id: string, name: string, bytes: number): ManifestRegion {
  return {
    id,
    name,
    group: 'United States',
    url: `${FILES}/regions/${id}-${BUILD_DATE}.pmtiles`,
    bytes,
    // Nobody has told this version the digests. A download is checked by its size and its form then.
    sha256: '',
    tileSchema: TILE_SCHEMA,
    buildDate: BUILD_DATE,
  };
}

const file = stateFile('map-manifest.json');

/** The last good manifest of the back-end, or the one that this version came with. */
export async function cachedManifest(): Promise<MapManifest> {
  try {
    if (file.exists()) return readUsable(await file.text()) ?? DEFAULT_MANIFEST;
  } catch {
    // As good as none: the next one that arrives takes its place.
  }
  return DEFAULT_MANIFEST;
}

/** Asks the back-end. Whatever goes wrong, the answer is the last good manifest. */
export async function refreshManifest(address = MAP_MANIFEST_URL): Promise<MapManifest> {
  const text = address && (await fetchText(address).catch(() => null));
  const manifest = text ? readUsable(text) : null;
  if (!text || !manifest) return cachedManifest();
  try {
    file.write(text);
  } catch {
    // This run has the manifest, the next one asks again.
  }
  return manifest;
}

function fetchText(address: string): Promise<string | null> {
  return within(REFRESH_TIMEOUT_MS, async (signal) => {
    const response = await fetch(address, { signal });
    return response.ok ? response.text() : null;
  });
}

function readUsable(text: string): MapManifest | null {
  const manifest = readManifest(text);
  return manifest?.online.tileSchema === TILE_SCHEMA ? manifest : null;
}

/** Null for a text that is no manifest. Regions that make no sense are left out. */
export function readManifest(text: string): MapManifest | null {
  const document = parseJson(text);
  if (!isRecord(document) || !isRecord(document.online)) return null;
  const { schemaVersion, regions } = document;
  const { planetUrl, tileSchema, buildDate } = document.online;
  if (typeof schemaVersion !== 'number' || !isSecureAddress(planetUrl)) return null;
  if (typeof tileSchema !== 'string' || typeof buildDate !== 'string') return null;
  return {
    schemaVersion,
    online: { planetUrl, tileSchema, buildDate },
    regions: Array.isArray(regions) ? regions.flatMap(readRegion) : [],
  };
}

function readRegion(entry: unknown): readonly ManifestRegion[] {
  if (!isRecord(entry)) return [];
  const { id, name, group, url, bytes, sha256, tileSchema, buildDate } = entry;
  if (typeof id !== 'string' || typeof name !== 'string' || !isSecureAddress(url) || typeof bytes !== 'number')
    return [];
  if (typeof sha256 !== 'string' || typeof tileSchema !== 'string' || typeof buildDate !== 'string') return [];
  return [{ id, name, group: typeof group === 'string' ? group : '', url, bytes, sha256, tileSchema, buildDate }];
}

function isSecureAddress(value: unknown): value is string {
  return typeof value === 'string' && value.startsWith('https://');
}
