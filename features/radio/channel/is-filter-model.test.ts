/*
 * Checks the way from the builder's model to a filter line, the way back, and the warnings that a
 * line gets. The tables compare whole strings and whole models, so the order of the terms counts
 * as well.
 */
import { describe, expect, test } from 'vitest';
import { defaultFilter } from '../../../links/aprs-is/aprs-is-filter';
import { buildFilter, DEFAULT_MODEL, filterWarnings, type IsFilterModel, parseFilter } from './is-filter-model';

/**
 * The SSID is there to be lost: "N1CALL-9" has to come out as "b/N1CALL*".
 */
const CALL = 'N1CALL-9';
/**
 * One identity shares the station's base call and adds no b/ entry of its own; the other has a
 * star and yields "EVENT*" under b/, but both "EVENT" and "EVENT-*" under g/.
 */
const IDENTITIES = ['N1CALL-5', 'EVENT-*'];
/**
 * What parseFilter starts from before it has read a term; the radius still stands at 150.
 */
const NOTHING: IsFilterModel = { ...DEFAULT_MODEL, ownTraffic: false, rangeMode: 'none' };

test.each([
  ['b/N1CALL* m/150', {}],
  ['b/N1CALL*/EVENT* g/N1CALL-5/EVENT/EVENT-* m/150', {}, IDENTITIES],
  ['b/N1CALL* r/40.5000/-105.0000/50', { rangeMode: 'point', rangeKm: 50, pointLat: '40.5', pointLon: '-105' }],
  // A German keyboard writes a comma, and a few kilometres would be lost without a word.
  ['b/N1CALL* r/47.7500/8.5000/50', { rangeMode: 'point', rangeKm: 50, pointLat: '47,75', pointLon: '8,5' }],
  ['b/N1CALL* r/-33.8700/151.2100/50', { rangeMode: 'point', rangeKm: 50, pointLat: '33.87 S', pointLon: '151.21E' }],
  ['b/N1CALL*', { rangeMode: 'point', pointLat: '', pointLon: '8' }],
  ['b/N1CALL* m/150 b/N2CALL-12/N3CALL* p/KO4/W4', { watch: ' n2call-12,  N3CALL*,', prefixes: 'KO4 w4*, *' }],
] satisfies [string, Partial<IsFilterModel>, string[]?][])('builds "%s"', (filter, change, identities = []) => {
  // Each row gives only what differs from DEFAULT_MODEL. With no latitude the range term is left
  // out, and "KO4 w4*, *" becomes "p/KO4/W4", the lone star vanishing.
  expect(buildFilter({ ...DEFAULT_MODEL, ...change }, CALL, identities)).toBe(filter);
});

test('the builder starts with the filter that the station has without it', () => {
  expect(buildFilter(DEFAULT_MODEL, CALL, IDENTITIES)).toBe(defaultFilter(CALL, null, IDENTITIES));
  // "b/*" would bring every packet in the world.
  expect(buildFilter(DEFAULT_MODEL, '', IDENTITIES)).toBe('m/150');
});

describe('reading a filter', () => {
  test.each([
    ['b/N1CALL* m/150', DEFAULT_MODEL],
    ['b/n1call*/N2CALL-12 m/50', { ...DEFAULT_MODEL, rangeKm: 50, watch: 'N2CALL-12' }],
    ['b/N2CALL  b/N3CALL p/KO4/W4', { ...NOTHING, watch: 'N2CALL, N3CALL', prefixes: 'KO4, W4' }],
    ['m/20 r/40.5/-105/30', { ...NOTHING, rangeMode: 'point', pointLat: '40.5', pointLon: '-105', rangeKm: 30 }],
    ['g/event-*', { ...NOTHING, ownTraffic: true }],
  ])('understands "%s"', (filter, model) => expect(parseFilter(filter, CALL, IDENTITIES)).toEqual(model));

  // A single unknown term refuses the whole line, as the last row shows: its b/ term is fine, but
  // the plus sign is not. "m/50.5" fails because a radius must be whole digits.
  test.each(['m/50.5', 't/p', '-b/N1CALL', 'g/CQ', 'g/', 'B/N1CALL', 'b/N1CALL* r/+40/5/10'])(
    'leaves "%s" to who typed it',
    (filter) => expect(parseFilter(filter, CALL, IDENTITIES)).toBeNull(),
  );
});

test.each([
  ['', ['note: Empty']],
  ['t/p', ['danger: "t/p" admits', 'note: No b/ term']],
  ['B/N1CALL', ['note: "B/N1CALL" does not look', 'note: No b/ term']],
  ['-b/N1CALL', ['note: No b/ term']],
  ['b/N1CALL* m/150', []],
])('warns of "%s"', (filter, beginnings) => {
  // Only the beginning of each message is compared, but the arrays must be equally long, so a
  // surplus warning fails the test too.
  const warnings = filterWarnings(filter).map(({ severity, message }) => `${severity}: ${message}`);
  expect(warnings).toEqual(beginnings.map((beginning) => expect.stringMatching(new RegExp(`^${beginning}`))));
});
