import { expect, test } from 'vitest';
import {
  DEFAULT_VIEW_FILTER,
  toggleChannel,
  toggleKind,
  type ViewFilter,
  withChannels,
} from '../../engine/view-filter';
import type { Translate } from '../../foundation/locale/i18n-provider';
import { t } from '../../foundation/locale/language';
import type { AprsObject, Station, StoredPacket } from '../../storage';
import { classifyStation, objectMatches, packetMatches, stationMatches } from './view-filter-matching';
import { summarizeViewFilter } from './view-filter-texts';

const OPEN: ViewFilter = { ...DEFAULT_VIEW_FILTER, maxAgeMin: null };
const NOW = 10_000_000;
const summary = (filter: ViewFilter, name?: (id: string) => string) =>
  summarizeViewFilter(filter, t as Translate, name);

test.each([
  ['/>', 0, 'mobile'],
  ['/-', 12, 'mobile'],
  ['/-', 0, 'fixed'],
  ['\\#', null, 'digi'],
  ['L&', null, 'igate'],
  ['/_', 3, 'weather'],
  ['\\O', 0, 'fixed'],
  ['\\k', 0, 'mobile'],
  ['', null, 'fixed'],
])('takes a station with the symbol "%s" at speed %s for %s', (symbol, speed, kind) => {
  const [table, code] = symbol;
  expect(classifyStation({ symbol: table && code ? { table, code } : null, speed, isWeather: false })).toBe(kind);
});

const heard = { lastHeardAt: NOW, heardRF: true, heardInternet: false, heardOn: ['tnc'] };
const station = {
  ...heard,
  callsign: 'N1CALL',
  symbol: null,
  speed: null,
  isWeather: false,
  pinned: false,
} as unknown as Station;
const object = heard as unknown as AprsObject;
const packet = {
  source: 'N1CALL',
  receivedAt: NOW,
  isLocalRF: true,
  onInternet: false,
  transportId: 'tnc',
  path: 'WIDE1-1',
} as StoredPacket;

test.each<[Partial<ViewFilter>, passes: { station: boolean; object: boolean; packet: boolean }]>([
  [{ maxAgeMin: 15 }, { station: true, object: true, packet: true }],
  [{ origin: 'is' }, { station: false, object: false, packet: false }],
  [{ channels: ['other'] }, { station: false, object: false, packet: false }],
  [{ kinds: ['fixed'] }, { station: true, object: false, packet: true }],
  [{ kinds: ['digi'] }, { station: false, object: false, packet: false }],
  [{ pinnedOnly: true }, { station: false, object: false, packet: false }],
  [{ viaIssOnly: true }, { station: false, object: false, packet: false }],
])('the filter %o hides what it should', (change, passes) => {
  const filter = { ...OPEN, ...change };
  // Exactly at the limit something is still young enough.
  const now = NOW + (filter.maxAgeMin ?? 0) * 60_000;
  expect({
    station: stationMatches(filter, station, now),
    object: objectMatches(filter, object, now),
    packet: packetMatches(filter, packet, () => 'fixed', now),
  }).toEqual(passes);
  if (filter.maxAgeMin !== null) expect(stationMatches(filter, station, now + 1)).toBe(false);
});

test('a packet counts for every channel that it went out on, and for no kind when its station is unknown', () => {
  const sent = { ...packet, sentVia: ['tnc', 'hf'] };
  expect(packetMatches({ ...OPEN, channels: ['hf'] }, sent, () => undefined, NOW)).toBe(true);
  expect(packetMatches({ ...OPEN, kinds: ['fixed'] }, sent, () => undefined, NOW)).toBe(false);
});

test('choosing none or all of something means everything', () => {
  const ids = ['a', 'b', 'c'];
  const second = toggleChannel(OPEN, 'b', ids);
  expect(second.channels).toEqual(['b']);
  expect(toggleChannel(second, 'b', ids).channels).toBeNull();
  expect(withChannels(OPEN, ids, ids).channels).toBeNull();
  expect(withChannels(OPEN, ['gone', 'c'], ids).channels).toEqual(['c']);
  const kinds = (['fixed', 'digi', 'igate', 'weather'] as const).reduce(toggleKind, OPEN);
  expect(kinds.kinds).toEqual(['fixed', 'digi', 'igate', 'weather']);
  expect(toggleKind(kinds, 'mobile').kinds).toBeNull();
});

test('sums a filter up in the order in which things were chosen', () => {
  expect(summary(DEFAULT_VIEW_FILTER)).toBe('3H');
  const filter: ViewFilter = { ...OPEN, maxAgeMin: 45, origin: 'rf', channels: ['A', 'B'], kinds: ['mobile', 'digi'] };
  const name = (id: string) => (id === 'A' ? 'Home' : id);
  expect(summary(filter, name)).toBe('45M · RF · Home+1 · Mobile+1');
});
