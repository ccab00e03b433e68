import { asError } from '../../foundation/as-error';
import { HOSTED_MAP_URL } from '../../foundation/build-settings';
import { isDesktop } from '../../foundation/desktop';
import { detached } from '../../foundation/detached';
import { noteApp } from '../../foundation/logs/app-log';
import { within } from '../../foundation/within';
import { PLANET_ADDRESS } from '../../native/map-cache/planet-address';
import { Published } from '../../seam/service';
import { cachedManifest, DEFAULT_MANIFEST, type MapManifest, refreshManifest } from './map-manifest';

/** Where every map of the app gets its basemap from: chosen once, for all of them. */

export interface BasemapChoice {
  readonly source: 'planet' | 'hosted' | 'none';
  /** Why the map file was not used; null when it was. */
  readonly planetWhy: string | null;
  /** Why the hosted service was not used; null when it was, or wasn't needed. */
  readonly hostedWhy: string | null;
  /** Whether this build knows of a hosted service. */
  readonly hostedBuiltIn: boolean;
}

const PROBE_TIMEOUT_MS = 4000;
const MAGIC = 'PMTiles';

interface BasemapSourceDeps {
  /** Empty in a build that knows of none. */
  readonly hostedUrl: string;
  readonly cachedManifest: () => Promise<MapManifest>;
  readonly refreshManifest: () => Promise<MapManifest>;
}

export class BasemapSource {
  /** The address of the online source; empty where there is none. */
  readonly onlineUrl = new Published(sourceAddress(DEFAULT_MANIFEST));
  /** Grows whenever the maps have to load their style again. */
  readonly epoch = new Published(0);
  private readonly deps: BasemapSourceDeps;
  private noted: BasemapChoice['source'] | null = null;
  private hasChosen = false;
  /** The newest choice; what an earlier one finds out is no longer wanted. */
  private newest = 0;

  constructor(deps: BasemapSourceDeps) {
    this.deps = deps;
  }

  /** Chooses, unless that was done. */
  begin(): void {
    if (this.hasChosen) return;
    detached('basemap.source', this.reprobeOnlineBasemap());
  }

  /** Chooses anew, as after a failure. */
  async reprobeOnlineBasemap(): Promise<void> {
    this.hasChosen = true;
    const choice = ++this.newest;
    const refreshed = this.deps.refreshManifest();
    const known = await this.deps.cachedManifest();
    await this.resolveOnlineSource(known, choice);
    // The back-end may know of a newer map file.
    const fresh = await refreshed;
    if (fresh.online.planetUrl !== known.online.planetUrl) await this.resolveOnlineSource(fresh, choice);
  }

  reloadBasemap(): void {
    this.epoch.update((epoch) => epoch + 1);
  }

  private async resolveOnlineSource(manifest: MapManifest, choice: number): Promise<void> {
    const { hostedUrl } = this.deps;
    const planet = sourceAddress(manifest);
    if (planet === '' && hostedUrl === '') return;
    const planetWhy = planet === '' ? 'this build names none' : await probePmtiles(planetAddress(manifest));
    const hostedWhy = planetWhy === null || hostedUrl === '' ? null : await probeTilejson(hostedUrl);
    if (choice !== this.newest) return;
    const isHosted = planetWhy !== null && hostedUrl !== '' && hostedWhy === null;
    const source = planetWhy === null ? 'planet' : isHosted ? 'hosted' : 'none';
    this.noteSource({ source, planetWhy, hostedWhy, hostedBuiltIn: hostedUrl !== '' });
    // Without an answer from either, the map draws what it keeps.
    this.onlineUrl.set(isHosted ? serviceAddress(hostedUrl) : planet);
  }

  private noteSource(choice: BasemapChoice): void {
    const line = sourceNote(choice, this.noted);
    this.noted = choice.source;
    if (line !== null) noteApp('map', line);
  }
}

export const basemapSource = new BasemapSource({ hostedUrl: HOSTED_MAP_URL, cachedManifest, refreshManifest });

/** Windows of a host leave the fetching to it, from the service too. */
function planetAddress({ online }: MapManifest): string {
  return online.planetUrl && isDesktop() ? PLANET_ADDRESS : online.planetUrl;
}

function serviceAddress(hostedUrl: string): string {
  return isDesktop() ? `pmtiles://${PLANET_ADDRESS}` : hostedUrl;
}

function sourceAddress(manifest: MapManifest): string {
  return planetAddress(manifest) && `pmtiles://${planetAddress(manifest)}`;
}

/** The line for the log; null while nothing worth one has changed. */
export function sourceNote(choice: BasemapChoice, previous: BasemapChoice['source'] | null): string | null {
  const { source, planetWhy, hostedWhy, hostedBuiltIn } = choice;
  if (source === previous) return null;
  if (source === 'planet') return previous === null ? null : 'basemap: our map file answers again';
  const planet = `basemap: our map file did not answer (${planetWhy ?? 'no answer'})`;
  if (source === 'hosted') return `${planet}; drawing from the hosted fallback`;
  const hosted = hostedBuiltIn
    ? `the hosted fallback did not either (${hostedWhy ?? 'no answer'})`
    : 'this build has no hosted fallback';
  return `${planet} and ${hosted}; showing what is already stored`;
}

/** Null when the file answers with its first bytes. */
async function probePmtiles(address: string): Promise<string | null> {
  try {
    return await within(PROBE_TIMEOUT_MS, async (signal) => {
      const response = await fetch(address, { headers: { Range: 'bytes=0-6' }, cache: 'no-store', signal });
      if (!response.ok) return `HTTP ${response.status}`;
      // The host got no answer itself.
      if (response.status === 204) return 'no answer';
      return (await beginning(response)) === MAGIC ? null : 'not a map file';
    });
  } catch (error) {
    return unanswered(error, PROBE_TIMEOUT_MS);
  }
}

/** A server that doesn't know ranges sends the map of the whole world, so only the first of it is read. */
async function beginning(response: Response): Promise<string> {
  const reader = response.body?.getReader();
  const bytes = reader ? (await reader.read()).value : new Uint8Array(await response.arrayBuffer());
  return String.fromCharCode(...(bytes ?? []).slice(0, MAGIC.length));
}

/** Null when the service answers. Its address holds a key, so a failure's own words are left out. */
async function probeTilejson(address: string): Promise<string | null> {
  try {
    const response = await within(PROBE_TIMEOUT_MS, (signal) => fetch(address, { signal }));
    return response.ok ? null : `HTTP ${response.status}`;
  } catch {
    return 'no answer';
  }
}

/** Why a request got no answer, in a few words. */
export function unanswered(error: unknown, timeoutMs: number): string {
  if (error instanceof Error && error.name === 'AbortError') return `no answer in ${Math.round(timeoutMs / 1000)} s`;
  const text = asError(error).message.replace(/\s+/g, ' ').trim();
  return text === '' ? 'no answer' : `no answer: ${text.slice(0, 80)}`;
}
