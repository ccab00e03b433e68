import type { WorldCacheApi } from '../../engine/app-engine';
import { timeOfDay } from '../../foundation/time/timing';
import { uptime } from '../../foundation/time/uptime';
import type { WorldPoint, WorldTile, WorldTileAddress } from '../../storage';
import { ancestorsOf, standInFrom, tileBounds, tileId } from './world-tiles';

const WORLD_MEMORY_MAX_POINTS = 200_000;
const WORLD_AREA_SUBSTITUTE_MS = 60_000;

/** The tiles that a window holds, and what it shows in the place of those that it doesn't. */
export class WorldMemory {
  private readonly store: Pick<WorldCacheApi, 'tiles' | 'pointsIn'>;
  /** The one that was used last is the last. */
  private readonly tiles = new Map<string, WorldTile>();
  /** What the store has been asked for, or is being asked for now. */
  private readonly asked = new Set<string>();
  private readonly reading = new Set<Promise<void>>();
  private readonly areas = new Map<string, { readonly at: number; readonly tile: WorldTile | null }>();
  /** By what they were cut from, so that the same cut is the same object for as long as that stays. */
  private readonly cuts = new WeakMap<readonly WorldPoint[], Map<string, WorldTile>>();

  constructor(store: Pick<WorldCacheApi, 'tiles' | 'pointsIn'>) {
    this.store = store;
  }

  get(address: WorldTileAddress): WorldTile | undefined {
    return this.tiles.get(tileId(address));
  }

  put(tile: WorldTile): void {
    const id = tileId(tile);
    this.areas.delete(id);
    this.use(id, tile);
    this.evict();
  }

  /** Brings in what the store has of these. */
  async load(addresses: readonly WorldTileAddress[]): Promise<void> {
    const missing = addresses.filter((address) => {
      const id = tileId(address);
      return !this.tiles.has(id) && !this.asked.has(id);
    });
    if (missing.length > 0) {
      for (const address of missing) this.asked.add(tileId(address));
      const read = this.read(missing).finally(() => this.reading.delete(read));
      this.reading.add(read);
    }
    await Promise.all(this.reading);
  }

  /** The best that there is of each tile. Those of which nothing is known are left out. */
  async standIns(addresses: readonly WorldTileAddress[]): Promise<readonly WorldTile[]> {
    await this.load(addresses.flatMap((address) => [address, ...ancestorsOf(address)]));
    const found: WorldTile[] = [];
    for (const address of addresses) {
      const tile = await this.standIn(address);
      if (tile) found.push(tile);
    }
    return found;
  }

  private async standIn(address: WorldTileAddress): Promise<WorldTile | null> {
    const own = this.get(address);
    const wider = ancestorsOf(address)
      .flatMap((ancestor) => this.get(ancestor) ?? [])
      .reduce<WorldTile | null>((newest, tile) => (newest && newest.fetchedAt >= tile.fetchedAt ? newest : tile), null);
    if (own && (!wider || wider.fetchedAt <= own.fetchedAt)) {
      this.use(tileId(own), own);
      return own;
    }
    if (!wider) return this.area(address);
    this.use(tileId(wider), wider);
    return this.cut(address, wider);
  }

  private cut(address: WorldTileAddress, from: WorldTile): WorldTile {
    const id = tileId(address);
    const cuts = this.cuts.get(from.points) ?? new Map<string, WorldTile>();
    this.cuts.set(from.points, cuts);
    const known = cuts.get(id);
    if (known) return known.fetchedAt === from.fetchedAt ? known : { ...known, fetchedAt: from.fetchedAt };
    const cut = standInFrom(address, from);
    cuts.set(id, cut);
    return cut;
  }

  /** What other tiles in the store know of the area. */
  private async area(address: WorldTileAddress): Promise<WorldTile | null> {
    const id = tileId(address);
    const known = this.areas.get(id);
    if (known && uptime() - known.at <= WORLD_AREA_SUBSTITUTE_MS) return known.tile;
    const found = await this.store.pointsIn(tileBounds(address));
    const { z, x, y } = address;
    const tile = found && { z, x, y, fetchedAt: found.fetchedAt, etag: null, points: found.points, clusters: [] };
    this.areas.set(id, { at: uptime(), tile });
    return tile;
  }

  private async read(missing: readonly WorldTileAddress[]): Promise<void> {
    try {
      for (const tile of await this.store.tiles(missing, timeOfDay())) {
        if (!this.tiles.has(tileId(tile))) this.use(tileId(tile), tile);
      }
      this.evict();
    } catch {
      // The next one who needs them asks anew.
      for (const address of missing) this.asked.delete(tileId(address));
    }
  }

  private use(id: string, tile: WorldTile): void {
    this.tiles.delete(id);
    this.tiles.set(id, tile);
  }

  private evict(): void {
    let points = 0;
    for (const tile of this.tiles.values()) points += tile.points.length;
    for (const [id, tile] of this.tiles) {
      if (points <= WORLD_MEMORY_MAX_POINTS) return;
      points -= tile.points.length;
      this.tiles.delete(id);
      this.asked.delete(id);
    }
  }
}
