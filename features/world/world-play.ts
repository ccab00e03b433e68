import { noteApp } from '../../foundation/logs/app-log';
import { timeOfDay } from '../../foundation/time/timing';
import { Published } from '../../seam/service';
import type { WorldPoint, WorldTile, WorldTileAddress } from '../../storage';
import type { SettledView } from '../map-drawing/map-camera';
import { inViewBox, viewBox } from '../map-drawing/view-box';
import type { WorldFeed } from './world-feed';
import type { WorldLayout } from './world-layout';
import {
  LIVE_MAX,
  LIVE_POLL_MS,
  PLAY_TICK_MS,
  PULSE_POLL_MS,
  playChanges,
  playPulse,
  RING_MS,
  RINGS_PER_SECOND,
  sampleRings,
  sinceForTiles,
  TILE_SLACK_MS,
  type WorldPlayItem,
  type WorldRing,
} from './world-live';

const RINGS_PER_TICK = Math.round((RINGS_PER_SECOND * PLAY_TICK_MS) / 1000);
const SEEN_PULSES = 50_000;

interface PlayState {
  readonly rings: readonly WorldRing[];
  /** Rises whenever something has moved or gone. */
  readonly version: number;
}

interface PlayStage {
  /** Whether anybody looks. */
  readonly isVisible: boolean;
  /** Where rings are wanted; null for none. */
  readonly ringsIn: SettledView | null;
}

/** Plays what has moved in the world since the tiles came in, for as long as somebody looks. */
export class WorldPlay {
  readonly state = new Published<PlayState>({ rings: [], version: 0 });
  /** What the tiles don't know yet, the latest last. */
  readonly live = new Map<string, WorldPoint>();
  /** By id, when the server said that they had gone. */
  private readonly gone = new Map<string, number>();
  private queue: readonly WorldPlayItem[] = [];
  private stage: PlayStage = { isVisible: false, ringsIn: null };
  private timer: ReturnType<typeof setTimeout> | undefined;
  private isResetNoted = false;

  setStage(stage: PlayStage): void {
    const { isVisible, ringsIn } = this.stage;
    this.stage = stage;
    if (isVisible !== stage.isVisible || (ringsIn === null) !== (stage.ringsIn === null)) this.go();
  }

  /** Asks what moves in these tiles, until the answered function is called. */
  followChanges(
    { changes, refreshTiles }: Pick<WorldFeed, 'changes' | 'refreshTiles'>,
    wanted: readonly WorldTileAddress[],
    shown: () => readonly WorldTile[],
  ): () => void {
    let cursor: number | null = null;
    return every(LIVE_POLL_MS, async (isWanted) => {
      cursor ??= sinceForTiles(shown().filter((tile) => wanted.some(({ z, x, y }) => isTile(tile, z, x, y))));
      const answer = cursor === null ? null : await changes(wanted, cursor);
      if (!answer || !isWanted()) return;
      if (answer.status === 'reset') {
        if (!this.isResetNoted) noteApp('map', 'world live: the server could not say what moved, tiles fetched whole');
        this.isResetNoted = true;
        cursor = answer.t - TILE_SLACK_MS;
        await refreshTiles(wanted, { live: true, force: true });
        // Whoever had gone may be among those who are there now.
        this.gone.clear();
        return;
      }
      this.isResetNoted = false;
      cursor = answer.t;
      for (const id of answer.gone) {
        this.live.delete(id);
        this.gone.set(id, answer.t);
      }
      if (answer.gone.length > 0) this.raiseVersion();
      this.enqueue(playChanges(answer.points, timeOfDay(), LIVE_POLL_MS));
    });
  }

  /** Asks where in the world something is heard, until the answered function is called. */
  followPulse({ pulse }: Pick<WorldFeed, 'pulse'>): () => void {
    const seen = new Set<string>();
    const stop = every(PULSE_POLL_MS, async (isWanted) => {
      const answer = await pulse();
      if (!answer || !isWanted()) return;
      if (seen.size > SEEN_PULSES) seen.clear();
      this.enqueue(playPulse(answer.cells, answer.t, timeOfDay(), seen));
    });
    return () => {
      stop();
      this.queue = this.queue.filter(({ point }) => point !== null);
    };
  }

  /** Who is to be taken out of a layout. Newer tiles may know somebody again who had gone. */
  goneFrom({ byId }: Pick<WorldLayout, 'byId'>): ReadonlySet<string> {
    const gone = [...this.gone].filter(([id, at]) => (byId.get(id)?.reportedAt ?? 0) <= at);
    return new Set(gone.map(([id]) => id));
  }

  /** The tiles have caught up with these. */
  forget(ids: readonly string[]): void {
    for (const id of ids) this.live.delete(id);
  }

  /** Leaves the tiles as they came in. */
  clear(): void {
    clearTimeout(this.timer);
    this.queue = [];
    this.live.clear();
    this.gone.clear();
    this.state.update(({ version }) => ({ rings: [], version: version + 1 }));
  }

  private enqueue(items: readonly WorldPlayItem[]): void {
    if (items.length === 0) return;
    this.queue = [...this.queue, ...items].sort((a, b) => a.at - b.at);
    this.go();
  }

  private go(): void {
    clearTimeout(this.timer);
    if (this.stage.isVisible) {
      this.tick();
      return;
    }
    this.queue = [];
    this.setRings([]);
  }

  private tick(): void {
    const now = timeOfDay();
    const later = this.queue.findIndex(({ at }) => at >= now + PLAY_TICK_MS);
    const due = later < 0 ? this.queue : this.queue.slice(0, later);
    this.queue = this.queue.slice(due.length);
    this.move(due.flatMap(({ point }) => point ?? []));

    const before = this.state.get().rings;
    const kept = before.filter(({ at }) => at + RING_MS > now);
    const started = this.ringsOf(due);
    if (started.length > 0 || kept.length < before.length) this.setRings([...kept, ...started]);
    if (this.queue.length > 0 || kept.length + started.length > 0) {
      this.timer = setTimeout(() => this.tick(), PLAY_TICK_MS);
    }
  }

  private move(points: readonly WorldPoint[]): void {
    if (points.length === 0) return;
    for (const point of points) {
      this.live.delete(point.id);
      this.live.set(point.id, point);
      this.gone.delete(point.id);
    }
    for (const id of this.live.keys()) {
      if (this.live.size <= LIVE_MAX) break;
      this.live.delete(id);
    }
    this.raiseVersion();
  }

  private ringsOf(items: readonly WorldPlayItem[]): readonly WorldRing[] {
    const { ringsIn } = this.stage;
    if (!ringsIn) return [];
    const box = viewBox(ringsIn);
    const inView = items.filter(({ ring }) => inViewBox(box, ring.latitude, ring.longitude));
    return sampleRings(
      inView.map(({ ring }) => ring),
      RINGS_PER_TICK,
    );
  }

  private setRings(rings: readonly WorldRing[]): void {
    this.state.update((state) => ({ ...state, rings }));
  }

  private raiseVersion(): void {
    this.state.update((state) => ({ ...state, version: state.version + 1 }));
  }
}

function isTile(tile: WorldTileAddress, z: number, x: number, y: number): boolean {
  return tile.z === z && tile.x === x && tile.y === y;
}

/** Asks at once and then every so often. What fails is asked again next time. */
function every(periodMs: number, ask: (isWanted: () => boolean) => Promise<void>): () => void {
  let isWanted = true;
  const run = () => void ask(() => isWanted).catch(() => {});
  run();
  const timer = setInterval(run, periodMs);
  return () => {
    isWanted = false;
    clearInterval(timer);
  };
}
