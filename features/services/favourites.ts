import { textsOf } from '../../foundation/state/stored-values';

/** A favourite is a service by its id, or a bot's own screen by this prefix and the name of its route. */
export const SCREEN_FAVORITE_PREFIX = 'screen:';
const MAX_SERVICE_FAVORITES = 200;
const MAX_FAVORITE_KEY_LENGTH = 80;

/** The stored favourites, oldest first, each once. */
export function normalizeServiceFavorites(value: unknown): readonly string[] {
  const keys = textsOf(value).filter((key) => key !== '' && key.length <= MAX_FAVORITE_KEY_LENGTH);
  return [...new Set(keys)].slice(0, MAX_SERVICE_FAVORITES);
}

/** One press of the star. A full list lets its oldest favourite go. */
export function toggleServiceFavorite(keys: readonly string[], key: string): readonly string[] {
  if (keys.includes(key)) return keys.filter((other) => other !== key);
  return [...keys, key].slice(-MAX_SERVICE_FAVORITES);
}

interface SplitFavorites<Entry> {
  /** In the order in which they were starred. */
  readonly starred: readonly Entry[];
  readonly rest: readonly Entry[];
}

export function splitFavorites<Entry>(
  keys: readonly string[],
  entries: readonly Entry[],
  keyOf: (entry: Entry) => string,
): SplitFavorites<Entry> {
  if (keys.length === 0) return { starred: [], rest: entries };
  const byKey = new Map<string, Entry>();
  for (const entry of entries) if (!byKey.has(keyOf(entry))) byKey.set(keyOf(entry), entry);
  const starred = new Set<Entry>();
  for (const key of keys) {
    const entry = byKey.get(key);
    if (entry !== undefined) starred.add(entry);
  }
  return { starred: [...starred], rest: entries.filter((entry) => !starred.has(entry)) };
}
