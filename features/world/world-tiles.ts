import type { WorldBounds, WorldPoint, WorldTile, WorldTileAddress } from '../../storage';
import { latitudeAt, mercatorY, TILE_SIZE } from '../map-drawing/fit-view';
import type { SettledView } from '../map-drawing/map-camera';

/** The back-end cuts the world into the tiles of web maps. Of all their levels it serves two: a wide and a close one. */

export const WORLD_CLOSE_TILE_ZOOM = 6;

/** Each level with the zoom of the map from which it is used. */
export const WORLD_TILE_LEVELS = [
  { z: WORLD_CLOSE_TILE_ZOOM, from: WORLD_CLOSE_TILE_ZOOM },
  { z: 3, from: Number.NEGATIVE_INFINITY },
] as const;

export function tileZoomFor(zoom: number): number {
  return WORLD_TILE_LEVELS.find(({ from }) => zoom >= from)?.z ?? WORLD_TILE_LEVELS[1].z;
}

export function tileId({ z, x, y }: WorldTileAddress): string {
  return `${z}/${x}/${y}`;
}

/** The first and the last row reach the poles, which the map's projection can't. */
export function tileBounds({ z, x, y }: WorldTileAddress): WorldBounds {
  const count = 2 ** z;
  return {
    west: (x / count) * 360 - 180,
    east: ((x + 1) / count) * 360 - 180,
    north: y === 0 ? 90 : latitudeAt(y / count),
    south: y === count - 1 ? -90 : latitudeAt((y + 1) / count),
  };
}

/** The tiles of the wider levels that contain this one. */
export function ancestorsOf({ z, x, y }: WorldTileAddress): readonly WorldTileAddress[] {
  return WORLD_TILE_LEVELS.filter((level) => level.z < z).map((level) => {
    const steps = z - level.z;
    return { z: level.z, x: x >> steps, y: y >> steps };
  });
}

/** What a wider tile knows of the area of a closer one. */
export function standInFrom(address: WorldTileAddress, source: WorldTile): WorldTile {
  const bounds = tileBounds(address);
  const isInside = ({ latitude, longitude }: Pick<WorldPoint, 'latitude' | 'longitude'>) =>
    bounds.west <= longitude && longitude < bounds.east && bounds.south < latitude && latitude <= bounds.north;
  const { z, x, y } = address;
  return {
    ...{ z, x, y },
    fetchedAt: source.fetchedAt,
    etag: null,
    points: source.points.filter(isInside),
    clusters: source.clusters.filter(isInside),
  };
}

// ---- How long an answer holds.

const POINTS_STALE_MS = 120_000;
const WIDE_POINTS_STALE_MS = 600_000;
/** Of one station: what it says, and its weather. */
export const DETAILS_STALE_MS = 300_000;

export function staleMsFor(level: number): number {
  return level >= WORLD_CLOSE_TILE_ZOOM ? POINTS_STALE_MS : WIDE_POINTS_STALE_MS;
}

// ---- What a view of the map needs.

const MAX_TILES_PER_VIEW = 36;

/** The tiles of the view and of half a view beyond each of its edges, the nearest first. */
export function tilesForView({ center, zoom, width, height }: SettledView): readonly WorldTileAddress[] {
  const z = tileZoomFor(zoom);
  const count = 2 ** z;
  const tilePt = TILE_SIZE * 2 ** (zoom - z);
  const centreX = ((center[0] + 180) / 360) * count;
  const centreY = mercatorY(center[1]) * count;
  const [reachX, reachY] = [width / tilePt, height / tilePt];
  const firstRow = Math.max(0, Math.floor(centreY - reachY));
  const lastRow = Math.min(count - 1, Math.floor(centreY + reachY));

  const found = new Map<string, { readonly tile: WorldTileAddress; readonly far: number }>();
  for (let column = Math.floor(centreX - reachX); column <= Math.floor(centreX + reachX); column++) {
    const x = ((column % count) + count) % count;
    for (let y = firstRow; y <= lastRow; y++) {
      const tile = { z, x, y };
      const far = (column + 0.5 - centreX) ** 2 + (y + 0.5 - centreY) ** 2;
      // A view that is wider than the world shows a tile several times: the copy in its middle counts.
      const known = found.get(tileId(tile));
      if (!known || far < known.far) found.set(tileId(tile), { tile, far });
    }
  }
  return [...found.values()]
    .sort((a, b) => a.far - b.far)
    .slice(0, MAX_TILES_PER_VIEW)
    .map(({ tile }) => tile);
}
