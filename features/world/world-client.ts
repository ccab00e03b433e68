import { askBackEnd, type InstallAuth } from '../../foundation/remote/back-end';
import type { WorldTileAddress } from '../../storage';
import { tileId } from './world-tiles';

/** What one request to the world feed gave. The body is judged by those who read it. */
export type WorldAnswer =
  | { readonly kind: 'ok'; readonly body: unknown; readonly etag: string | null }
  /** What was known under the given tag still holds. */
  | { readonly kind: 'not-modified' };

type Asked = Promise<WorldAnswer | null>;

/** Every request answers null when the back-end didn't, for whatever reason. */
export interface WorldClient {
  tile(address: WorldTileAddress, etag: string | null): Asked;
  station(id: string, etag: string | null): Asked;
  weather(id: string, etag: string | null): Asked;
  search(text: string): Asked;
  /** What has changed in these tiles since the cursor of an earlier answer. */
  changes(tiles: readonly WorldTileAddress[], since: number | null): Asked;
  pulse(): Asked;
}

interface WorldClientOptions {
  readonly baseUrl: string;
  readonly auth: InstallAuth;
  readonly timeoutMs?: number;
}

const NOT_MODIFIED = 304;

export function createWorldClient({ baseUrl, auth, timeoutMs }: WorldClientOptions): WorldClient {
  async function ask(path: string, knownTag: string | null = null): Asked {
    try {
      const install = await auth();
      if (!install) return null;
      const headers = { ...install, ...(knownTag !== null && { 'If-None-Match': knownTag }) };
      const { status, ok, body, etag } = await askBackEnd(`/api/world${path}`, { headers, base: baseUrl, timeoutMs });
      if (status === NOT_MODIFIED) return { kind: 'not-modified' };
      return ok && body !== undefined ? { kind: 'ok', body, etag } : null;
    } catch {
      return null;
    }
  }

  return {
    tile: (address, etag) => ask(`/tile/${tileId(address)}`, etag),
    station: (id, etag) => ask(`/station?id=${encodeURIComponent(id)}`, etag),
    weather: (id, etag) => ask(`/weather?id=${encodeURIComponent(id)}`, etag),
    search: (text) => ask(`/search?q=${encodeURIComponent(text)}`),
    changes(tiles, since) {
      const cursor = since === null ? '' : `&since=${Math.max(0, Math.floor(since))}`;
      return ask(`/changes?tiles=${tiles.map(tileId).join(',')}${cursor}`);
    },
    pulse: () => ask('/pulse?window=recent'),
  };
}
