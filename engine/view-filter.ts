import { isRecord } from '../foundation/json';
import { textsOf } from '../foundation/state/stored-values';
import type { SettingsStore, ThreadKind } from '../storage';

/** What the map, the stations and the packets show. */
export interface ViewFilter {
  /** Null for no limit. */
  readonly maxAgeMin: number | null;
  readonly origin: 'all' | 'rf' | 'is';
  /** Never an empty list, and never all of them: both are null. The same holds for the channels. */
  readonly kinds: readonly StationKind[] | null;
  readonly channels: readonly string[] | null;
  readonly pinnedOnly: boolean;
  readonly viaIssOnly: boolean;
  /** Hides the stations of the world-wide feed. */
  readonly hideGlobal?: boolean;
}

export const ALL_KINDS = ['digi', 'igate', 'weather', 'mobile', 'fixed'] as const;
export type StationKind = (typeof ALL_KINDS)[number];

export interface FilterPrefs {
  readonly viewFilter: ViewFilter;
  /** The kinds of threads in the list of messages. */
  readonly threadKinds: readonly ThreadKind[];
}

export const DEFAULT_VIEW_FILTER: ViewFilter = {
  maxAgeMin: 180,
  origin: 'all',
  kinds: null,
  channels: null,
  pinnedOnly: false,
  viaIssOnly: false,
};

/** In the order in which they are offered. */
export const ALL_THREAD_KINDS: readonly ThreadKind[] = [
  'direct',
  'net',
  'group',
  'sms',
  'email',
  'service',
  'packet',
  'bulletin',
  'app',
];

export const DEFAULT_THREAD_KINDS: readonly ThreadKind[] = [
  'direct',
  'net',
  'group',
  'sms',
  'email',
  'bulletin',
  'app',
];

const DEFAULT_FILTER_PREFS: FilterPrefs = {
  viewFilter: DEFAULT_VIEW_FILTER,
  threadKinds: DEFAULT_THREAD_KINDS,
};

const FILTERS_KEY = 'filters.v1';

/** The kinds that a record knew which doesn't say. */
const LEGACY_KNOWN_THREAD_KINDS: readonly ThreadKind[] = ['direct', 'service', 'bulletin', 'sms', 'net'];

/** Keeps the chosen channels that are still configured; none or all of them mean every channel. */
export function withChannels(filter: ViewFilter, chosen: readonly string[], configured: readonly string[]): ViewFilter {
  const channels = chosen.filter((id) => configured.includes(id));
  return { ...filter, channels: channels.length === 0 || channels.length === configured.length ? null : channels };
}

/** While every channel shows, choosing one leaves it alone. */
export function toggleChannel(filter: ViewFilter, id: string, configured: readonly string[]): ViewFilter {
  return withChannels(filter, toggled(filter.channels, id), configured);
}

export function toggleKind(filter: ViewFilter, kind: StationKind): ViewFilter {
  return { ...filter, kinds: someOf(toggled(filter.kinds, kind), ALL_KINDS.length) };
}

/** Whether the filter lets everything pass. The default one doesn't: it ends after some hours. */
export function isNoopViewFilter({ maxAgeMin, origin, ...filter }: ViewFilter): boolean {
  const { kinds, channels, pinnedOnly, viaIssOnly, hideGlobal } = filter;
  const open = maxAgeMin === null && origin === 'all' && kinds === null && channels === null;
  return open && !pinnedOnly && !viaIssOnly && hideGlobal !== true;
}

export async function loadFilterPrefs(settings: Pick<SettingsStore, 'getJson'>): Promise<FilterPrefs> {
  const stored: unknown = await settings.getJson<unknown>(FILTERS_KEY, {});
  if (!isRecord(stored)) return DEFAULT_FILTER_PREFS;
  return { viewFilter: asViewFilter(stored.viewFilter), threadKinds: asThreadKinds(stored) };
}

export async function saveFilterPrefs(
  settings: Pick<SettingsStore, 'setJson'>,
  prefs: FilterPrefs,
  now: number,
): Promise<void> {
  await settings.setJson(FILTERS_KEY, { ...prefs, knownThreadKinds: ALL_THREAD_KINDS }, now);
}

function asViewFilter(stored: unknown): ViewFilter {
  if (!isRecord(stored)) return DEFAULT_VIEW_FILTER;
  const { maxAgeMin, origin, hideGlobal } = stored;
  const filter: ViewFilter = {
    maxAgeMin: maxAgeMin === null || typeof maxAgeMin === 'number' ? maxAgeMin : DEFAULT_VIEW_FILTER.maxAgeMin,
    origin: origin === 'rf' || origin === 'is' ? origin : 'all',
    kinds: someOf(listOf(stored.kinds, ALL_KINDS), ALL_KINDS.length),
    channels: someOf(textsOf(stored.channels), Number.POSITIVE_INFINITY),
    pinnedOnly: stored.pinnedOnly === true,
    viaIssOnly: stored.viaIssOnly === true,
  };
  return hideGlobal === true ? { ...filter, hideGlobal } : filter;
}

/** A kind that is new since the record was saved is shown, when it is shown by default. */
function asThreadKinds({ threadKinds, knownThreadKinds }: Readonly<Record<string, unknown>>): readonly ThreadKind[] {
  if (!Array.isArray(threadKinds)) return DEFAULT_THREAD_KINDS;
  const kinds = listOf(threadKinds, ALL_THREAD_KINDS);
  const known = Array.isArray(knownThreadKinds) ? knownThreadKinds : LEGACY_KNOWN_THREAD_KINDS;
  return [...kinds, ...DEFAULT_THREAD_KINDS.filter((kind) => !known.includes(kind) && !kinds.includes(kind))];
}

/** In the stored order, which is the one they were chosen in. */
function listOf<T extends string>(stored: unknown, among: readonly T[]): readonly T[] {
  const words: readonly unknown[] = Array.isArray(stored) ? [...new Set(stored)] : [];
  return words.filter((word): word is T => among.some((known) => known === word));
}

function toggled<T>(chosen: readonly T[] | null, one: T): readonly T[] {
  const others = (chosen ?? []).filter((other) => other !== one);
  return others.length === chosen?.length || chosen === null ? [...others, one] : others;
}

function someOf<T>(chosen: readonly T[], all: number): readonly T[] | null {
  return chosen.length === 0 || chosen.length === all ? null : chosen;
}
