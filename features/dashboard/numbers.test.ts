/*
 * Checks the way from counted events to the words on a tile, with a real store in between. Each
 * test notes counts or touches stations at fixed times, loads the numbers with `loadDashboard`,
 * and then reads the bars or has `tileView` and `tileContent` turn them into texts. The store is
 * opened anew before each test and closed after it, so no count carries over. All times hang on
 * `NOW`, which makes the ranges and the written dates predictable.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { unitsFor } from '../../foundation/locale/format-measure';
import { t } from '../../foundation/locale/language';
import { type AprsStore, addDays, localDay, type StatMetric } from '../../storage';
import { openTestStore } from '../../test/test-store';
import type { OtaPointsFeed } from '../ota/site/points-log';
import { loadDashboard, numbersForBar } from './numbers';
import type { DashboardTile, TileShape } from './placement';
import { reshapeTile } from './placement';
import { tileContent } from './tile-content';
import { tileView } from './tile-figures';
import type { DashboardFilter, TileId } from './tile-specs';

/**
 * Noon in local time: going back by whole `DAY`s lands on the intended calendar day even if a
 * clock change shifts it by an hour.
 */
const NOW = new Date('2031-03-29T12:00:00').getTime();
const DAY = 86_400_000;
const metric = unitsFor('metric');

let store: AprsStore;
beforeEach(async () => {
  store = await openTestStore();
});
afterEach(() => store.close());

/**
 * Lets `reshapeTile` build the tile, so the tests need not know how a shape is stored.
 */
const tile = (id: TileId, shape: TileShape): DashboardTile => reshapeTile([{ id, size: 'small' }], id, shape)[0]!;

function note(counts: Partial<Record<StatMetric, number>>, at = NOW) {
  // `Object.entries` forgets the type of the keys, hence the cast.
  for (const [name, value] of Object.entries(counts)) store.statistics.note(name as StatMetric, value, at);
}

test('an empty station shows a week of nothing', async () => {
  const tiles = [tile('heard', 'tall'), tile('sent', 'small'), tile('airMiles', 'wide')];
  const numbers = await loadDashboard(store.statistics, { tiles, period: 'today', filter: 'is', now: NOW });
  expect(numbers).toMatchObject({ firstDay: null, heard: { seen: 0, fresh: 0 }, totals: { heardRf: 0 } });
  // Nothing flies over the internet, and small tiles have no room.
  expect([...numbers.bars.keys()]).toEqual(['heard']);
  // The totals of `today` cover one day, but its chart begins six days earlier, so there are seven
  // bars even with nothing counted.
  expect(numbers.bars.get('heard')!.map(({ value }) => value)).toEqual([0, 0, 0, 0, 0, 0, 0]);
});

test('over the internet came whoever the radio did not hear', async () => {
  // Three stations were heard and one of them by radio, which leaves 2 for the internet, both in
  // today's bar and in the figure.
  for (const call of ['Q0ABC', 'Q1ABC', 'Q2ABC']) store.statistics.touch('heard', call, NOW);
  store.statistics.touch('heard-rf', 'Q0ABC', NOW);
  const stations = tile('stations', 'tall');
  const numbers = await loadDashboard(store.statistics, { tiles: [stations], period: 'week', filter: 'is', now: NOW });
  expect(numbers.bars.get('stations')!.at(-1)).toMatchObject({ value: 2 });
  const shown = { numbers, period: 'week', filter: 'is', selectedDay: null } as const;
  expect(tileContent(stations, shown, metric, t as never).figures).toMatchObject({ value: '2', detail: null });
});

test('a picked day shows on every chart, and a run of days tells what its figure is', async () => {
  // Lies before the year that is charted at most, so it sets the first day without getting a bar.
  // It also makes the chart its full length.
  note({ heardRf: 3, heardIs: 1200 }, NOW - 400 * DAY);
  note({ heardRf: 2, beacons: 5 });
  store.statistics.touch('heard', 'Q0ABC', NOW - DAY);
  const tiles = [tile('heard', 'tall'), tile('stations', 'wide'), tile('beacons', 'small')];
  const numbers = await loadDashboard(store.statistics, { tiles, period: 'all', now: NOW });
  const bars = numbers.bars.get('heard')!;
  // 365 days in at most 53 bars make seven days a bar. 52 full bars hold 364 days, and the one day
  // left over is the oldest bar, which begins and ends on the same date.
  expect([bars.length, bars[0]!.from, bars[0]!.to]).toEqual([53, addDays(localDay(NOW), -364), bars[0]!.from]);

  // Three days ago falls into the newest bar, index 52, which covers the last seven days.
  const shown = { numbers, period: 'all', filter: 'all', selectedDay: addDays(localDay(NOW), -3) } as const;
  const [heard, stations, beacons] = tiles.map((one) => tileContent(one, shown, metric, t as never));
  expect(heard).toMatchObject({ selected: 52, dates: 'Mar 23, 2031 – Mar 29, 2031', figures: { value: '2' } });
  // A station heard on two days would count twice in a sum, so a bar of several days shows its
  // busiest day and the date line says so.
  expect(stations).toMatchObject({
    selected: 52,
    dates: 'Mar 23, 2031 – Mar 29, 2031 · busiest day',
    figures: { value: '1' },
  });
  // A small tile has no chart to pick from, so it keeps the figure of the whole period.
  expect(beacons).toMatchObject({ selected: null, dates: null, figures: { value: '5' } });
  // A bar knows the metrics of its own tile alone. This one belongs to `heard`, so beacons and
  // stations read 0 although both were counted in those days.
  expect(numbersForBar(bars[52]!, numbers)).toMatchObject({ totals: { heardRf: 2, beacons: 0 }, heard: { seen: 0 } });
});

const MINUTE = 60_000;

// Each row gives a tile, a filter, the counts noted and the expected text, with null for a tile
// that has nothing to say under that filter. Durations are cut, not rounded: 59.9 minutes read as
// 59, and 2879 minutes as 47 h 59 min. Under `rf`, messages add 1 sent and 2 received by radio and
// leave the 9 of all ways aside.
test.each<[TileId, DashboardFilter, Partial<Record<StatMetric, number>>, string | null]>([
  ['airMiles', 'all', { airM: 99_940, airLegs: 1 }, '99.9 km · 1 leg'],
  ['airMiles', 'all', { airM: 1_234_000, airLegs: 1234 }, '1,234 km · 1234 legs'],
  ['airMiles', 'is', { airM: 1000 }, null],
  ['reach', 'all', {}, '–'],
  ['gated', 'rf', { gatedRf: 2, gatedIs: 1000 }, '1,002 · 2 to RF · 1,000 to APRS-IS'],
  ['heard', 'all', { heardRf: 1, heardIs: 2 }, '3 · RF 1 · internet 2'],
  ['heard', 'is', { heardRf: 1, heardIs: 2 }, '2'],
  ['messages', 'rf', { messagesSent: 9, messagesSentRf: 1, messagesReceivedRf: 2 }, '3 · 1 sent · 2 received'],
  ['uptime', 'all', { runningMs: 60 * MINUTE, connectedMs: 59.9 * MINUTE }, '1 h 0 min · 59 min connected'],
  ['uptime', 'all', { runningMs: 48 * 60 * MINUTE, connectedMs: 2879 * MINUTE }, '2 d 0 h · 47 h 59 min connected'],
])('%s under "%s" with %j', async (id, filter, counts, text) => {
  note(counts);
  // No tiles are asked for, because the figures come from the totals and rosters; tiles decide
  // just which bars are loaded.
  const numbers = await loadDashboard(store.statistics, { tiles: [], period: 'month', filter, now: NOW });
  const figures = tileView(id, numbers, 'month', metric, t, filter);
  // Joins figure, unit and detail into one string and leaves out those that are missing; a null
  // from `tileView` stays null.
  const said = figures && [[figures.value, figures.unit].filter(Boolean).join(' '), figures.detail];
  expect(said?.filter(Boolean).join(' · ') ?? null).toBe(text);
});

test('the tiles of the on-the-air programme show its points log, or why there is none', async () => {
  // Shared by two contacts that differ in time and role: one as host today, one as chaser
  // yesterday.
  const contact = { points: 1200, country: 'Canada', newCountry: true, newStation: false, other: 'Q1ABC' };
  const log = {
    call: 'Q0OWN',
    points: null,
    qsos: null,
    opsHosted: null,
    since: 0,
    complete: true,
    countriesComplete: false,
    allTime: null,
    log: [{ ...contact, at: NOW, role: 'host' } as const, { ...contact, at: NOW - DAY, role: 'chaser' } as const],
    ops: [],
  };
  const tiles = [tile('otaPoints', 'tall')];
  const read = async (ota: OtaPointsFeed) => {
    const numbers = await loadDashboard(store.statistics, { tiles, period: 'week', ota, now: NOW });
    // Four tiles are read though one is on the dashboard, as their figures need no bars.
    const said = (['otaPoints', 'otaChases', 'otaOps', 'otaCountries'] as const).map((id) => {
      const figures = tileView(id, numbers, 'week', metric, t);
      return [figures?.value, figures?.detail];
    });
    return { said, bars: numbers.bars.get('otaPoints')!.map(({ value }) => value) };
  };
  // Both contacts lie within the week: 1200 points each make 2,400, and the last two of seven bars
  // hold one each. `countriesComplete` is false, so the count of countries is marked as
  // unfinished.
  expect(await read({ state: 'ready', log })).toEqual({
    said: [
      ['2,400', 'hosting 1,200 · chasing 1,200'],
      ['1', '1 host'],
      ['0', null],
      ['1', 'Still counting'],
    ],
    bars: [0, 0, 0, 0, 0, 1200, 1200],
  });
  // With no log the figure is a dash, not 0, and the detail gives the reason.
  expect((await read({ state: 'not-found', log: null })).said[0]).toEqual(['–', 'Not on the Quorvik site yet']);
});
