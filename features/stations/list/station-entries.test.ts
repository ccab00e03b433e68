/*
 * Checks the rows of the list from making them to filtering, searching and sorting, and also how a
 * frequency is read from text. The list tests share one set of heard things, one `EntryMaker` and
 * the rows in `inView`, all made as the module loads. The lookups have no database, so only this
 * app's own devices have names.
 */
import { expect, test } from 'vitest';
import { DEFAULT_VIEW_FILTER } from '../../../engine/view-filter';
import type { AprsObject, Station } from '../../../storage';
import { lookupDevice, lookupMicE } from '../device-ids';
import { parseFrequency } from '../mobiles/parse-frequency';
import { type Asked, EntryMaker, entriesInView, findEntries, sortEntries } from './station-entries';

/**
 * A fixed time that is passed in, so ages don't depend on the real clock.
 */
const NOW = 1_000_000_000;
const HOME = { latitude: 50, longitude: 8 };

/**
 * `change` is spread last and so overrides the defaults. The cast allows fields to be left out
 * that these tests don't need.
 */
function station(callsign: string, minutesAgo: number, change: Partial<Station> = {}): Station {
  const place = { latitude: null, longitude: null };
  const told = { comment: null, status: null, micEStatus: null, lastTocall: null, isWeather: false, pinned: false };
  const heard = { lastHeardAt: NOW - minutesAgo * 60_000, heardRF: true, heardInternet: false, heardOn: [] };
  return { callsign, symbol: null, ...place, ...told, ...heard, ...change } as unknown as Station;
}

const HEARD = {
  stations: [
    station('N1NEW', 1),
    station('N2FAR', 2, { latitude: 52, longitude: 8, comment: '  ', status: 'QRV 145.500 mhz T088' }),
    station('N3NEAR', 3, { latitude: 50.1, longitude: 8, comment: 'Car ^A', micEStatus: 'En Route' }),
    station('N4PIN', 60, { pinned: true, isWeather: true }),
    station('N5GONE', 200),
  ],
  objects: [{ ...station('', 4, { latitude: 51, longitude: 8, comment: 'Net' }), name: 'NET 1', owner: 'N9OWN' }],
} as unknown as { readonly stations: readonly Station[]; readonly objects: readonly AprsObject[] };

const maker = new EntryMaker({
  lookupDevice: (tocall) => lookupDevice(null, tocall),
  lookupMicEDevice: (comment) => lookupMicE(null, comment),
});
/**
 * N5GONE, heard 200 minutes ago, is held back by the default filter, while N4PIN at 60 minutes
 * gets through. Five rows remain.
 */
const inView = entriesInView(HEARD, maker, DEFAULT_VIEW_FILTER, new Set(), NOW);
/**
 * Keys begin with "sta:" or "obj:", four characters each, so the rest is the name.
 */
const names = (entries: typeof inView) => entries.map(({ key }) => key.slice(4));

test('pinned stations come first, then the nearest, or those heard last where nobody knows how far they are', () => {
  // From home N3NEAR is about 11 km away, NET 1 about 111 km and N2FAR about 222 km. N1NEW has no
  // position and comes last, although it was heard most recently.
  expect(names(sortEntries(inView, HOME))).toEqual(['N4PIN', 'N3NEAR', 'NET 1', 'N2FAR', 'N1NEW']);
  expect(names(sortEntries(inView, null))).toEqual(['N4PIN', 'N1NEW', 'N2FAR', 'N3NEAR', 'NET 1']);
});

// "car ^a" finds nothing because the device code is cut from the comment before the searchable
// text is built, while "quilvane" finds the same station by its device.
test.each<[Partial<Asked>, string[]]>([
  [{ kind: 'objects' }, ['NET 1']],
  [{ kind: 'stations', search: 'n' }, ['N1NEW', 'N2FAR', 'N3NEAR', 'N4PIN']],
  [{ onFrequency: true }, ['N2FAR']],
  [{ search: ' 145.500 mhz t088 ' }, ['N2FAR']],
  [{ search: 'quilvane' }, ['N3NEAR']],
  [{ search: 'car ^a' }, []],
  [{ search: 'weather' }, ['N4PIN']],
  [{ search: 'n9own' }, ['NET 1']],
])('%j finds %s', (asked, found) => {
  expect(names(findEntries(inView, { kind: 'all', onFrequency: false, search: '', ...asked }))).toEqual(found);
});

test('a row says what its station says, and is the same one until that changes', () => {
  // The comment of N2FAR is blank, so its status speaks for it.
  expect(inView.map((entry) => (entry.kind === 'station' ? entry.said : null))).toEqual([
    null,
    'QRV 145.500 mhz T088',
    'Car',
    null,
    null,
  ]);
  // Only N1NEW is a new object here. The others are the same objects as before, so the maker has
  // to return the very same rows.
  const later = { ...HEARD, stations: [station('N1NEW', 0), ...HEARD.stations.slice(1)] };
  const again = entriesInView(later, maker, DEFAULT_VIEW_FILTER, new Set(), NOW);
  expect(again.map((entry, i) => entry === inView[i])).toEqual([false, true, true, true, true]);
});

// The unit has to follow the number itself: in "145.300 -.600 MHz" it follows the offset, so there
// is no frequency. A tone counts only after the frequency, and labels are rounded to three
// decimals, 439.5625 to "439.563 MHz".
test.each([
  ['QSY 146.52MHz T100', { mhz: 146.52, tone: 'T100', label: '146.520 MHz' }],
  ['00 MHz or 439.5625 MHz -760 C067', { mhz: 439.5625, tone: 'C067', label: '439.563 MHz' }],
  ['T100 then 145.5 MHz', { mhz: 145.5, tone: null, label: '145.500 MHz' }],
  ['439.56250MHz', { mhz: 439.5625, tone: null, label: '439.563 MHz' }],
  ['QRV 145,500 MHz', { mhz: 145.5, tone: null, label: '145.500 MHz' }],
  ['145.500,438.5 MHz', { mhz: 438.5, tone: null, label: '438.500 MHz' }],
  ['A96.100MHz Net', { mhz: 1296.1, tone: null, label: '1296.100 MHz' }],
  ['FM29.6 MHz', { mhz: 29.6, tone: null, label: '29.600 MHz' }],
  ['1.2 Voice 1286.6250 -12 MHz', null],
  ['2m Voice 145.300 -.600 MHz', null],
  ['RU692 -438.650 MHz', { mhz: 438.65, tone: null, label: '438.650 MHz' }],
  ['146.52', null],
])('"%s" gives the frequency %j', (text, frequency) => {
  expect(parseFrequency(null, text)).toEqual(frequency);
});
