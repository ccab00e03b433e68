/*
 * Keeps a window's view of the world feed: it answers from memory and the store, asks the back-end
 * for what has gone stale, and publishes a version so that screens know when to read again. A
 * fetched tile goes into memory first, then a rise of the version is scheduled, and last a write
 * joins the queue to the store. Details and weather share one path that weighs the kept copy
 * against a new answer. Tile writes reach the store only between the call of run and that of the
 * function it returns.
 */
import type { WorldCacheApi } from '../../engine/app-engine';
import { parseJson } from '../../foundation/json';
import { noteApp } from '../../foundation/logs/app-log';
import { isYoungerThan } from '../../foundation/time/stored-time';
import { timeOfDay } from '../../foundation/time/timing';
import { uptime } from '../../foundation/time/uptime';
import { Published } from '../../seam/service';
import type { WorldPoint, WorldTile, WorldTileAddress } from '../../storage';
import {
  parseChangesBody,
  parseDetailBody,
  parsePulseBody,
  parseSearchBody,
  parseTileBody,
  parseWeatherBody,
  type WorldChanges,
  type WorldDetail,
  type WorldPulse,
  type WorldStation,
  type WorldWeatherHour,
} from './world-answers';
import type { WorldAnswer, WorldClient } from './world-client';
import { LIVE_POINTS_STALE_MS } from './world-live';
import { WorldMemory } from './world-memory';
import { worldName } from './world-names';
import { DETAILS_STALE_MS, staleMsFor, tileId } from './world-tiles';

const WORLD_FETCH_WORKERS = 4;
const WORLD_BUMP_MIN_MS = 80;
const WORLD_BUMP_MS = 400;
const WORLD_PRUNE_MS = 600_000;

/** The back-end's stations as the screens of a window ask for them. Nothing here fails because there is no network. */
export interface WorldFeed extends WorldState, WorldOperations {
  readonly enabled: boolean;
}

interface WorldState {
  /** Whether the back-end answered the last question; null before the first one. */
  readonly online: boolean | null;
  /** Rises whenever there is something new to read. */
  readonly version: number;
}

interface RefreshOptions {
  /** Also what is still fresh. */
  readonly force?: boolean;
  /** Changes come in meanwhile, so tiles hold longer. */
  readonly live?: boolean;
  /**
   * Writes a line of totals to the log. A refresh that got no answer writes it in any case.
   */
  readonly log?: boolean;
}

export interface KeptDetail {
  readonly detail: WorldDetail;
  /**
   * When the server last sent this or confirmed it as unchanged, not when the station was heard.
   */
  readonly fetchedAt: number;
}

export interface KeptWeather {
  readonly hours: readonly WorldWeatherHour[];
  readonly fetchedAt: number;
}

interface WorldOperations {
  readTiles(addresses: readonly WorldTileAddress[]): Promise<readonly WorldTile[]>;
  refreshTiles(addresses: readonly WorldTileAddress[], options?: RefreshOptions): Promise<void>;
  changes(addresses: readonly WorldTileAddress[], since: number | null): Promise<WorldChanges | null>;
  pulse(): Promise<WorldPulse | null>;
  detail(id: string): Promise<KeptDetail | null>;
  weather(id: string): Promise<KeptWeather | null>;
  search(text: string): Promise<readonly WorldStation[]>;
  /** The newest points that were reported since then. */
  recent(since: number, limit: number): Promise<readonly WorldPoint[]>;
  latest(id: string): Promise<WorldPoint | null>;
  /** The best that there is of each tile. */
  standIns(addresses: readonly WorldTileAddress[]): Promise<readonly WorldTile[]>;
}

/** For builds and stations without the feed. */
export const NO_WORLD: WorldFeed = {
  enabled: false,
  online: null,
  version: 0,
  // The operations resolve to nothing, null or an empty list, so callers need no separate case for
  // a missing feed.
  readTiles: async () => [],
  refreshTiles: async () => {},
  changes: async () => null,
  pulse: async () => null,
  detail: async () => null,
  weather: async () => null,
  search: async () => [],
  recent: async () => [],
  latest: async () => null,
  standIns: async () => [],
};

/**
 * One day. Together with the next two limits it bounds the search through saved points.
 */
const SEARCHED_MS = 86_400_000;
const SEARCHED_POINTS = 5000;
const MOST_FOUND = 20;

/** Asks the back-end for what is stale, and the store and its own memory for the rest. */
export class LiveWorldFeed {
  readonly state = new Published<WorldState>({ online: null, version: 0 });
  readonly operations: WorldOperations;
  private readonly store: WorldCacheApi;
  private readonly client: WorldClient;
  private readonly memory: WorldMemory;
  /**
   * Read when a queued write gets its turn, so ending the feed also drops the writes still
   * waiting.
   */
  private isOn = false;
  /**
   * Ids of the tiles being asked for, shared by overlapping refreshes so that they don't ask for
   * the same one twice at once.
   */
  private readonly inFlight = new Set<string>();
  /** Counts the refreshes: a new one ends those before it. */
  private refreshes = 0;
  private writing: Promise<unknown> = Promise.resolve();
  /**
   * Includes the write that is running. When it falls to zero the burst is over and the version
   * rises once.
   */
  private waitingWrites = 0;
  private bump: ReturnType<typeof setTimeout> | undefined;
  private bumpedAt = Number.NEGATIVE_INFINITY;

  constructor(store: WorldCacheApi, client: WorldClient) {
    this.store = store;
    this.client = client;
    this.memory = new WorldMemory(store);
    // These are closures over the feed, so a caller can take single operations off the object and
    // pass them on.
    this.operations = {
      readTiles: (addresses) => store.tiles(addresses, timeOfDay()),
      refreshTiles: (addresses, options) => this.refreshTiles(addresses, options),
      changes: async (addresses, since) =>
        addresses.length === 0 ? null : readAnswer(await client.changes(addresses, since), parseChangesBody),
      pulse: async () => readAnswer(await client.pulse(), parsePulseBody),
      detail: shared((id) => this.detail(id)),
      weather: shared((id) => this.weather(id)),
      search: (text) => this.search(text),
      recent: (since, limit) => store.recentPoints(since, limit),
      latest: async (id) => (await store.latestPoints([id])).get(id) ?? null,
      standIns: (addresses) => this.memory.standIns(addresses),
    };
  }

  /** Keeps the store small until the answered function is called. */
  run(): () => void {
    this.isOn = true;
    const prune = async () => {
      // A failed prune counts as nothing removed, and the next interval tries again.
      const pruned = await this.store.prune(timeOfDay()).catch(() => 0);
      if (pruned > 0) this.raiseVersion();
    };
    void prune();
    const timer = setInterval(prune, WORLD_PRUNE_MS);
    return () => {
      this.isOn = false;
      clearInterval(timer);
      clearTimeout(this.bump);
      this.bump = undefined;
    };
  }

  private async refreshTiles(addresses: readonly WorldTileAddress[], options: RefreshOptions = {}): Promise<void> {
    const { force = false, live = false, log = false } = options;
    // Counted before the first await, so that a newer call ends this one even while it is still
    // loading.
    const refresh = ++this.refreshes;
    // The filter below reads memory only. Without this step, saved tiles would have neither a time
    // nor a tag there and would be fetched in full.
    await this.memory.load(addresses);
    const start = timeOfDay();
    const wanted = addresses.filter((address) => {
      if (this.inFlight.has(tileId(address))) return false;
      // The longer limit wins, so live changes can lengthen the life of a tile but never shorten
      // it.
      const staleMs = Math.max(staleMsFor(address.z), live ? LIVE_POINTS_STALE_MS : 0);
      return force || !isYoungerThan(staleMs, this.memory.get(address)?.fetchedAt ?? null, start);
    });
    if (wanted.length === 0) return;

    const seen = { fresh: 0, points: 0, unchanged: 0, firstMs: 0, failed: false };
    // Reversed because pop takes from the end: tiles a, b, c wait as c, b, a and are still fetched
    // with a first.
    const waiting = wanted.toReversed();
    const work = async () => {
      // Looked at between tiles only. A request already under way is finished and its answer kept,
      // even when the view has moved on.
      while (!seen.failed && refresh === this.refreshes) {
        const address = waiting.pop();
        if (!address) return;
        // Another refresh may have started on this tile since the list was made.
        if (this.inFlight.has(tileId(address))) continue;
        const outcome = await this.fetchTile(address);
        // One missing answer stops all workers, so without a network a long list costs at most
        // four requests instead of a timeout for each tile.
        if (outcome.kind === 'failed') seen.failed = true;
        if (outcome.kind === 'unchanged') seen.unchanged++;
        if (outcome.kind === 'new') {
          if (seen.fresh === 0) seen.firstMs = timeOfDay() - start;
          seen.fresh++;
          seen.points += outcome.points;
        }
      }
    };
    await Promise.all(Array.from({ length: Math.min(WORLD_FETCH_WORKERS, wanted.length) }, work));

    if (!log && !seen.failed) return;
    const asked = `${wanted.length} of ${addresses.length} tiles at level ${addresses[0]?.z ?? '?'}`;
    const got = `${seen.fresh} new with ${seen.points} stations, ${seen.unchanged} unchanged`;
    const ending = [
      seen.failed && 'then no answer',
      refresh !== this.refreshes && 'view moved on',
      seen.fresh > 0 && `first after ${seen.firstMs} ms`,
      `done after ${timeOfDay() - start} ms`,
    ];
    noteApp('map', [`world: asked ${asked}`, got, ...ending.filter((part) => part !== false)].join(', '));
  }

  /**
   * Asks for one tile with the tag that memory holds and tells the worker how it went. A missing
   * answer is failed, which ends the refresh; an answer that can't be used is only useless, and
   * the worker goes on.
   */
  private async fetchTile(address: WorldTileAddress): Promise<TileOutcome> {
    const id = tileId(address);
    const { z, x, y } = address;
    // Nothing is awaited between the worker's check and this line, so two workers can't both take
    // the tile.
    this.inFlight.add(id);
    try {
      const answer = this.noted(await this.client.tile(address, this.memory.get(address)?.etag ?? null));
      if (!answer) return { kind: 'failed' };
      const fetchedAt = timeOfDay();
      if (answer.kind === 'not-modified') {
        const known = this.memory.get(address);
        // An unchanged answer brings no content, so without a copy in memory there is nothing to
        // renew.
        if (!known) return { kind: 'useless' };
        this.memory.put({ ...known, fetchedAt });
        this.write(() => this.store.touchTile({ z, x, y }, fetchedAt));
        return { kind: 'unchanged' };
      }
      const content = parseTileBody(answer.body);
      if (!content) return { kind: 'useless' };
      const { etag } = answer;
      const { points, clusters } = content;
      // Memory comes before the store, so that the tile can be shown without waiting for the
      // database, and a failed write costs only the saved copy.
      this.memory.put({ z, x, y, fetchedAt, etag, points, clusters });
      this.raiseVersionSoon();
      this.write(() => this.store.putTile({ z, x, y }, points, clusters, etag, fetchedAt));
      return { kind: 'new', points: points.length };
    } finally {
      this.inFlight.delete(id);
    }
  }

  private async detail(id: string): Promise<KeptDetail | null> {
    const entry = await this.store.detail(id, timeOfDay());
    const found = await this.newest({
      kept: entry && { text: entry.body, etag: entry.etag, fetchedAt: entry.fetchedAt },
      read: parseDetailBody,
      ask: (etag) => this.client.station(id, etag),
      touch: (at) => this.store.touchDetail(id, at),
      put: (text, { station }, etag, at) => this.store.putDetail(id, text, station.heardAt, etag, at),
    });
    return found && { detail: found.value, fetchedAt: found.fetchedAt };
  }

  private async weather(id: string): Promise<KeptWeather | null> {
    // The same entry holds details and weather, each with its own text, tag and time, so one can
    // be stale while the other is fresh.
    const entry = await this.store.detail(id, timeOfDay());
    const found = await this.newest({
      kept: entry && { text: entry.weather, etag: entry.weatherEtag, fetchedAt: entry.weatherFetchedAt },
      read: parseWeatherBody,
      ask: (etag) => this.client.weather(id, etag),
      touch: (at) => this.store.touchWeather(id, at),
      put: (text, _, etag, at) => this.store.putWeather(id, text, etag, at),
    });
    return found && { hours: found.value, fetchedAt: found.fetchedAt };
  }

  /** What is kept while it is fresh, or while the server has nothing better. */
  private async newest<Value>({ kept, read, ask, touch, put }: KeptAnswer<Value>): Promise<Dated<Value> | null> {
    // Saved text goes through the same reader as an answer. Text that it refuses counts as not
    // kept.
    const value = kept?.text ? read(parseJson(kept.text)) : null;
    const known = kept && value !== null ? { value, fetchedAt: kept.fetchedAt ?? 0 } : null;
    if (known && isYoungerThan(DETAILS_STALE_MS, known.fetchedAt, timeOfDay())) return known;

    // The tag is sent only along with a readable copy. Otherwise the server could answer that
    // nothing has changed, and there would be nothing to show.
    const answer = this.noted(await ask(known && kept ? kept.etag : null));
    const now = timeOfDay();
    if (answer?.kind === 'not-modified' && known) {
      await saved(touch(now));
      return { ...known, fetchedAt: now };
    }
    const newest = readAnswer(answer, read);
    // The test for ok adds no case of its own, since readAnswer gives null for the others; it lets
    // the type checker see the body and tag used below.
    if (newest === null || answer?.kind !== 'ok') return known;
    // The body is saved as it came, not as parsed, because it is read by the same parser next
    // time.
    await saved(put(JSON.stringify(answer.body), newest, answer.etag, now));
    return { value: newest, fetchedAt: now };
  }

  private async search(text: string): Promise<readonly WorldStation[]> {
    const sought = text.trim().toUpperCase();
    if (sought === '') return [];
    const answer = this.noted(await this.client.search(sought));
    // An answer that can't be read gives an empty list. Saved points are searched only when there
    // was no answer at all.
    if (answer) return readAnswer(answer, parseSearchBody) ?? [];
    const points = await this.store.recentPoints(timeOfDay() - SEARCHED_MS, SEARCHED_POINTS);
    return points
      .filter(({ id }) => worldName(id).toUpperCase().startsWith(sought))
      .slice(0, MOST_FOUND)
      .map(stationFromPoint);
  }

  /** Every answer passes through here, also the missing ones. */
  private noted(answer: WorldAnswer | null): WorldAnswer | null {
    const online = answer !== null;
    const before = this.state.get().online;
    // Logs changes, not single failures: the first missing answer is noted, also when nothing was
    // asked before, and those that follow it are not.
    if (!online && before !== false) noteApp('map', 'world: the server did not answer, showing what is saved');
    if (online && before === false) noteApp('map', 'world: the server is answering again');
    this.state.update((state) => ({ ...state, online }));
    return answer;
  }

  /** One after the other, since each is a transaction of the station's database. */
  private write(work: () => Promise<unknown>): void {
    this.waitingWrites++;
    this.writing = this.writing.then(async () => {
      if (this.isOn) await saved(work());
      // Skipped writes are counted down as well, or the count would never reach zero again.
      if (--this.waitingWrites === 0) this.raiseVersion();
    });
  }

  /** Tiles come in bursts, and each time the map is laid out anew. */
  private raiseVersionSoon(): void {
    if (this.bump !== undefined) return;
    // Rises are kept about 400 ms apart, but one is never sooner than 80 ms. If the last was 150
    // ms ago the pause is 250 ms; if it was 390 ms ago, 80 ms. The first takes 80 ms too, since
    // bumpedAt starts at minus infinity.
    const pause = Math.max(WORLD_BUMP_MIN_MS, WORLD_BUMP_MS - (uptime() - this.bumpedAt));
    this.bump = setTimeout(() => {
      this.bump = undefined;
      this.bumpedAt = uptime();
      this.raiseVersion();
    }, pause);
  }

  private raiseVersion(): void {
    this.state.update((state) => ({ ...state, version: state.version + 1 }));
  }
}

type TileOutcome =
  | { readonly kind: 'new'; readonly points: number }
  | { readonly kind: 'unchanged' }
  /** An answer that says nothing about the tile. */
  | { readonly kind: 'useless' }
  | { readonly kind: 'failed' };

interface Dated<Value> {
  readonly value: Value;
  readonly fetchedAt: number;
}

/**
 * What newest needs to treat details and weather alike. After an unchanged answer touch moves only
 * the time, while put replaces text, tag and time.
 */
interface KeptAnswer<Value> {
  readonly kept: {
    readonly text: string | null;
    readonly etag: string | null;
    readonly fetchedAt: number | null;
  } | null;
  readonly read: (body: unknown) => Value | null;
  readonly ask: (etag: string | null) => Promise<WorldAnswer | null>;
  readonly touch: (at: number) => Promise<unknown>;
  readonly put: (text: string, value: Value, etag: string | null, at: number) => Promise<unknown>;
}

/**
 * Null covers a missing answer, an unchanged one and a body that the reader refuses; callers that
 * must tell these apart look at the answer itself.
 */
function readAnswer<Value>(answer: WorldAnswer | null, read: (body: unknown) => Value | null): Value | null {
  return answer?.kind === 'ok' ? read(answer.body) : null;
}

/** The copy is for when there is no network. What has come in is shown all the same. */
async function saved(write: Promise<unknown>): Promise<void> {
  // Turning the rejection into a log line lets callers return what they fetched and lets the queue
  // go on to its next write.
  await write.catch((error: unknown) => {
    noteApp('map', `world: not saved, ${error instanceof Error ? error.message : error}`);
  });
}

/** A page and its parts ask about the same station at once. */
function shared<Answer>(ask: (id: string) => Promise<Answer>): (id: string) => Promise<Answer> {
  const asking = new Map<string, Promise<Answer>>();
  return (id) => {
    // Callers share a promise only while it is pending. It is removed on success and failure
    // alike, so a later call asks anew. That removal runs after the set below, never before it.
    const answer = asking.get(id) ?? ask(id).finally(() => asking.delete(id));
    asking.set(id, answer);
    return answer;
  };
}

/**
 * A saved point has no comment, status or path, so these are null, and its one time serves both as
 * last heard and as time of the position.
 */
function stationFromPoint({ id, object, latitude, longitude, symbol, reportedAt }: WorldPoint): WorldStation {
  const name = worldName(id);
  return {
    ...{ id, name, object, source: name, latitude, longitude, symbol },
    ...{ comment: null, status: null, path: null, heardAt: reportedAt, positionAt: reportedAt },
  };
}
