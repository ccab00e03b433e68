/*
 * Checks what a station report keeps on its way between devices: reportBody orders and cuts it,
 * parseStationReport reads it back field by field, and reportKey tells whether it holds news. The
 * tests start from one full report and change single fields of it.
 */
import { expect, test } from 'vitest';
import type { ReportLink, StationReport } from '../../engine/features/cloud';
import { parseStationReport, reportBody, reportKey } from './station-report';

const link = (name: string, rf = false): ReportLink => ({ name, rf, up: true, rx: 5, tx: 6 });
const REPORT: StationReport = {
  at: 1000,
  background: false,
  takesRequests: true,
  links: [link('Internet'), link('Radio', true)],
  beacon: { at: 900, rf: true, internet: false, repeated: true },
  asked: { at: 950, problem: 'No fix' },
  held: [{ id: 'out:1', reason: 'no-radio' }],
};

test('the other devices read what the one on the air has sent, its radios first and nothing overlong', () => {
  // The version sent along is checked by the parser but not handed on, so the result equals the
  // report apart from the order of links.
  expect(parseStationReport(JSON.parse(JSON.stringify(reportBody(REPORT))))).toEqual({
    ...REPORT,
    links: [link('Radio', true), link('Internet')],
  });
  const names = ['1', '2', '3', '4', '5', '6'];
  // Seven links for six places: the radio moves from last to first, "6" drops out, and the name of
  // 300 characters is cut to 200.
  const many = { ...REPORT, links: [...names.map((name) => link(name)), link('R'.repeat(300), true)] };
  expect(reportBody(many).links.map(({ name }) => name)).toEqual(['R'.repeat(200), '1', '2', '3', '4', '5']);
});

test.each<[received: object | null, read: Partial<StationReport> | null]>([
  [null, null],
  [{ v: 2 }, null],
  [{ at: 0 }, null],
  [
    { takesRequests: undefined, background: 1 },
    { takesRequests: true, background: false },
  ],
  [
    { links: [{ rf: true }, null, { name: 'A', rf: 1, rx: -1, tx: 3.7 }] },
    { links: [{ name: 'A', rf: false, up: false, rx: 0, tx: 3 }] },
  ],
  [
    { links: 'none', held: {}, beacon: [], asked: { at: '1' } },
    { links: [], held: [], beacon: null, asked: null },
  ],
  [
    {
      held: [
        { id: 'a', reason: 'not-taking' },
        { id: 'b', reason: 'path' },
      ],
    },
    { held: [{ id: 'b', reason: 'path' }] },
  ],
])('a report with %o reads as %o', (received, read) => {
  // The row's fields overlay a valid body, so that just these are put to the test. An undefined
  // takesRequests reads as true, since only false counts as a no.
  const report = parseStationReport(received && { ...reportBody(REPORT), ...received });
  if (read === null) expect(report).toBeNull();
  else expect(report).toMatchObject(read);
});

test('time and counters are no news, a link that goes down is', () => {
  const later = { ...REPORT, at: 2000, links: REPORT.links.map((one) => ({ ...one, rx: 99 })) };
  expect(reportKey(later)).toBe(reportKey(REPORT));
  expect(reportKey({ ...REPORT, links: REPORT.links.map((one) => ({ ...one, up: false })) })).not.toBe(
    reportKey(REPORT),
  );
});
