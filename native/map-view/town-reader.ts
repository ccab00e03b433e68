import { fromGeojsonVt } from '@maplibre/vt-pbf';
import { type addProtocol, LngLat, MercatorCoordinate } from 'maplibre-gl';
import type { Region } from '../place-finder/gazetteer';
import { type TownTile, townTileAt } from '../place-finder/town-address';
import { worldTowns } from '../place-finder/world-towns';

interface TownLabel {
  readonly type: 1;
  readonly geometry: [number, number][];
  /** What the basemap's layer of towns asks for. */
  readonly tags: Readonly<Record<string, string | number>>;
}

/** In how many pieces a tile is cut each way. The largest town of each is named: there is no room for more. */
const PIECES = 7;
const EXTENT = 4096;
/** From how many people on a town has the next rank. */
const RANKS = [0, 200, 1e3, 2e3, 5e3, 1e4, 2e4, 5e4, 1e5, 2e5, 5e5, 1e6, 5e6, 1e7, 2e7];

/** Makes the tiles that name towns where no map does. */
export const townReader: Parameters<typeof addProtocol>[1] = async ({ url }) => ({
  data: await drawTowns(townTileAt(url)),
});

/** A vector tile with nothing but the names of towns. */
export async function drawTowns(tile: TownTile): Promise<ArrayBuffer> {
  const features = [...townsOf(tile, await worldTowns())];
  return fromGeojsonVt({ places: { features } }, { version: 2, extent: EXTENT }).slice().buffer;
}

export function townsOf({ z, x, y, named }: TownTile, regions: readonly Region[]): readonly TownLabel[] {
  const tiles = 2 ** z;
  const { lng: west, lat: north } = new MercatorCoordinate(x / tiles, y / tiles).toLngLat();
  const { lng: east, lat: south } = new MercatorCoordinate((x + 1) / tiles, (y + 1) / tiles).toLngLat();
  if (named.some(([left, bottom, right, top]) => left < east && right > west && bottom < north && top > south))
    return [];

  const largest = new Map<number, { readonly reach: number; readonly label: () => TownLabel }>();
  for (const [, , names, places] of regions) {
    let [townNorth, townEast] = [0, 0];
    for (let at = 0; at < places.length; at += 3) {
      townNorth += places[at]!;
      townEast += places[at + 1]!;
      const latitude = townNorth / 1000;
      const longitude = townEast / 1000;
      // They are listed from south to north.
      if (latitude > north) break;
      if (latitude <= south || longitude < west || longitude >= east) continue;
      const reach = places[at + 2]!;
      const place = MercatorCoordinate.fromLngLat(new LngLat(longitude, latitude));
      const [across, down] = [place.x * tiles - x, place.y * tiles - y];
      const piece = Math.floor(down * PIECES) * PIECES + Math.floor(across * PIECES);
      if (reach <= (largest.get(piece)?.reach ?? -1)) continue;
      const geometry: [number, number][] = [[Math.floor(across * EXTENT), Math.floor(down * EXTENT)]];
      const label = () => ({ type: 1, geometry, tags: tagsOf(names.split('|')[at / 3]!, reach) }) as const;
      largest.set(piece, { reach, label });
    }
  }
  return [...largest.values()].map(({ label }) => label());
}

function tagsOf(name: string, reach: number): TownLabel['tags'] {
  // The list has rounded how many people live there to how far the town reaches.
  const people = (reach * 20) ** 2;
  const rank = RANKS.filter((least) => people >= least).length;
  return { kind: 'locality', name, population_rank: rank, min_zoom: 17 - rank, sort_key: -reach };
}
