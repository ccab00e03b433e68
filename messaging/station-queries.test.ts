/*
 * Pins down how the station judges, answers and logs the one-word queries of others, by calling
 * the exported functions and the gate directly. Times and records are passed in as plain numbers
 * and objects, so no clock, store or radio link takes part. The expected labels are English text,
 * so they also depend on the locale in force.
 */
import { expect, test } from 'vitest';
import { parseCallsign } from '../core';
import {
  appendQueryRecord,
  declineQuery,
  queryOutcomeLabel,
  routeReply,
  StationQueryGate,
  sanitizeQueryLog,
  stationQueryKind,
  statusReport,
} from './station-queries';

// Case and outer spaces don't matter, but the rest must match a known query whole: one more word,
// or a missing last letter, gives null.
test.each([
  [' ?aprsp ', 'position'],
  ['?APRSP please', null],
  ['?APRS', null],
  ['?PING?', 'route'],
  ['?IGATE', 'igate'],
])('"%s" asks for %s', (text, kind) => {
  expect(stationQueryKind(text)).toBe(kind);
});

test('a query is declined for the first reason that holds', () => {
  const asked = { kind: 'status', toStation: true, answering: true, status: '>on air', igateRunning: false } as const;
  expect(declineQuery(asked)).toBeNull();
  expect(declineQuery({ ...asked, status: null })).toBe('no-comment');
  expect(declineQuery({ ...asked, kind: 'igate' })).toBe('igate-off');
  // Two reasons hold here, and the operator's setting is told before the IGate's state.
  expect(declineQuery({ ...asked, kind: 'igate', answering: false })).toBe('off');
  expect(declineQuery({ ...asked, toStation: false, answering: false })).toBe('other-callsign');
});

test('the station answers at most every 30 seconds, and the same question of one station every 5 minutes', () => {
  const gate = new StationQueryGate();
  const seconds = (time: number) => time * 1000;
  expect(gate.shouldRespond('status', 'N1PEER', seconds(0))).toBe(true);
  expect(gate.shouldRespond('position', 'N2PEER', seconds(29))).toBe(false);
  expect(gate.shouldRespond('route', 'N1PEER', seconds(60))).toBe(true);
  // The 30 seconds have long passed since 60, but the status answer from 0 is only 299 seconds
  // old. The refusal isn't recorded, so 300 is free again.
  expect(gate.shouldRespond('status', 'N1PEER', seconds(299))).toBe(false);
  expect(gate.shouldRespond('status', 'N1PEER', seconds(300))).toBe(true);
});

test.each([
  ['QRV\r\n145.500 |~', '>QRV 145.500'],
  ['|~', null],
  ['x'.repeat(70), `>${'x'.repeat(62)}`],
  // The two bytes of "é" don't both fit.
  [`${'x'.repeat(61)}é`, `>${'x'.repeat(61)}`],
])('the comment %j gives the status %j', (comment, status) => {
  expect(statusReport(comment)).toBe(status);
});

test('the way that a query took loses its last hops until it fits into a message', () => {
  // 77 characters with nine hops, 70 with eight, 63 with seven: whole hops go from the end until
  // the text fits.
  const header = `N1PEER-10>APRS,${Array.from({ length: 9 }, (_, i) => `DIGI${i}*`).join()}`;
  expect(routeReply(parseCallsign('N1PEER-10')!, header)).toBe(
    ':N1PEER-10:N1PEER-10>APRS,DIGI0*,DIGI1*,DIGI2*,DIGI3*,DIGI4*,DIGI5*,DIGI6*',
  );
});

test('the log keeps its newest 50 records and only what is one', () => {
  const record = { from: 'N1PEER', own: 'Q0OWN', query: '?APRSP', at: 1, outcome: 'answered' } as const;
  const log = Array.from({ length: 60 }, (_, at) => ({ ...record, at }));
  expect(sanitizeQueryLog(log)).toEqual(log.slice(0, 50));
  // The new record pushes out the one with `at` 49, leaving 0 to 48 behind it.
  expect(appendQueryRecord(log.slice(0, 50), { ...record, at: 99 }).map(({ at }) => at)).toEqual([
    99,
    ...Array.from({ length: 49 }, (_, at) => at),
  ]);
  // Without a query, a record counts as one for the position, so it comes back equal to `record`.
  const { query: _, ...old } = record;
  const stored = [old, { ...record, outcome: 'maybe' }, { ...record, query: '?else' }, { ...record, at: null }, 'x'];
  expect(sanitizeQueryLog(stored)).toEqual([record]);
  expect(sanitizeQueryLog({})).toEqual([]);
});

test('each outcome is told in words', () => {
  const record = { from: 'N1PEER', own: 'Q0OWN-9', query: '?APRSS', at: 1 };
  expect(queryOutcomeLabel({ ...record, outcome: 'answered' })).toBe('Answered');
  expect(queryOutcomeLabel({ ...record, outcome: 'other-callsign' })).toBe('Not answered: sent to Q0OWN-9');
  expect(queryOutcomeLabel({ ...record, outcome: 'failed', detail: 'no link' })).toBe('Answer failed: no link');
});
