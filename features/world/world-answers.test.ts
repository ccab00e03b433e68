/*
 * Feeds hand-written answers of the back-end to the parsers, and raw packet lines to the functions
 * that read them. A damaged entry has to vanish alone, while a body without its status, time or
 * main list gives null as a whole. Nothing is mocked, and the tests share only constants.
 */
import { expect, test } from 'vitest';
import {
  parseChangesBody,
  parseDetailBody,
  parsePulseBody,
  parseSearchBody,
  parseTileBody,
  parseWeatherBody,
} from './world-answers';
import { worldFacts, worldPacket } from './world-lines';

/**
 * What the entry with 9 seconds becomes; tiles and changes read their points alike.
 */
const POINT = { id: 'Q1', latitude: 50, longitude: 8, symbol: '/>', reportedAt: 9000, object: false };

test('of a tile every entry that makes sense is kept', () => {
  // The second stays without its symbol, which has one character instead of two, and its true is
  // not the 1 that marks an object. The last four fail: latitude as text, latitude beyond 90, a
  // number as id, no list.
  const p = [
    ['Q1', 50, 8, '/>', 9, 0],
    ['Q2', 50, 8, '/', 9, true],
    [';NET', 50, 8, '\\n', 9, 1],
    ['Q3', '50', 8, '/>', 9, 0],
    ['Q4', 90.0002, 8, '/>', 9, 0],
    [7, 50, 8, '/>', 9, 0],
    null,
  ];
  expect(parseTileBody({ status: 'ok', p, c: [[1, 2, 3], [1, 2], 'x'] })).toEqual({
    points: [POINT, { ...POINT, id: 'Q2', symbol: null }, { ...POINT, id: ';NET', symbol: '\\n', object: true }],
    clusters: [{ latitude: 1, longitude: 2, count: 3 }],
  });
  expect(parseTileBody({ status: 'ok', p: [] })).toEqual({ points: [], clusters: [] });
  for (const body of [{ status: 'ok' }, { status: 'busy', p: [] }, [], null, 'ok'])
    expect(parseTileBody(body)).toBeNull();
});

test('a station says what it can, and only when it says who it is', () => {
  // The name is missing and comes from the id without its semicolon; a comment that is no text
  // becomes null.
  const station = { id: ';NET', heard: 9, object: true, source: 'Q9', lat: 50, lon: null, position: 8, comment: 5 };
  const detail = parseDetailBody({ status: 'ok', station, raw: [[9, 'Q9>APRS:>hi'], [9], ['9', 'x']] });
  expect(detail?.raw).toEqual([{ at: 9000, line: 'Q9>APRS:>hi' }]);
  expect(detail?.station).toMatchObject({
    ...{ name: 'NET', object: true, source: 'Q9', latitude: 50, longitude: null },
    ...{ comment: null, heardAt: 9000, positionAt: 8000 },
  });
  expect(parseDetailBody({ status: 'ok', station: { id: 'Q1' } })).toBeNull();
  expect(parseSearchBody({ status: 'ok', results: [station, { id: 'Q1' }, null] })).toEqual([detail?.station]);
});

test('hours of weather come in any order, with whatever columns', () => {
  // Cells are found by column name: 'x' is no number and gives null, a missing count gives 0, and
  // a row without a start is dropped.
  const hours = [[7200, 12, null], [3600, 'x', 8], ['?'], null];
  expect(parseWeatherBody({ status: 'ok', cols: ['t', 'rain', 'n'], hours })).toMatchObject([
    { at: 3_600_000, rain: null, samples: 8, gust: null },
    { at: 7_200_000, rain: 12, samples: 0 },
  ]);
});

test('changes carry the server’s time on, and a pulse four numbers for each place', () => {
  // Unlike the other times, this one is not multiplied by 1000; the pulse below turns 9 into 9000.
  expect(parseChangesBody({ status: 'reset', t: 5 })).toEqual({ status: 'reset', t: 5 });
  expect(parseChangesBody({ status: 'ok', t: 5, p: [['Q1', 50, 8, '/>', 9, 0]], gone: ['Q2', 3] })).toEqual({
    ...{ status: 'ok', t: 5 },
    ...{ points: [POINT], gone: ['Q2'] },
  });
  expect([parseChangesBody({ status: 'ok', p: [] }), parseChangesBody({ status: 'ok', t: 5 })]).toEqual([null, null]);
  // The unknown kind 7 falls back to 0, the second four have no age, and the single number left
  // over is ignored.
  expect(parsePulseBody({ t: 9, p: [501, -80, 3, 7, 1, 1, null, 1, 502] })).toEqual({
    t: 9000,
    cells: [{ latitude: 50.1, longitude: -8, ageMs: 3000, kind: 0 }],
  });
});

const LINE = 'Q1-9>APRS,Q2DIGI*,WIDE2-1,qAR,Q3GATE:!5006.60N/00840.92E>';

test('the lines of a station tell where it has been and how it moves', () => {
  const raw = [
    { at: 3000, line: `${LINE}090/020/A=000328 newest` },
    { at: 2000, line: 'Q1-9>APRS:T#005,1,2,3,4,5,00000000' },
    { at: 1500, line: '# no packet' },
    { at: 1000, line: LINE },
  ];
  // Lines come newest first and the track runs oldest first; telemetry and the line that is no
  // packet add no place to it.
  const { track, ...facts } = worldFacts(raw);
  expect(track.map(({ at }) => at)).toEqual([1000, 3000]);
  expect(facts).toMatchObject({ isWeather: false, isTelemetry: true, course: 90, speed: 20, ambiguity: 0 });
  expect(worldFacts([])).toMatchObject({ track: [], course: null, ambiguity: null });
});

test('a line can be looked at like a packet of the log', () => {
  // The asterisk marks a repeater that has passed the packet on; the q construct and the gate are
  // split off the path.
  expect(worldPacket(LINE, 5)).toMatchObject({
    ...{ source: 'Q1-9', path: 'Q2DIGI*,WIDE2-1', digipeated: true, qConstruct: 'qAR', igate: 'Q3GATE' },
    ...{ isLocalRF: false, onInternet: true, receivedAt: 5 },
  });
  expect(worldPacket('hello', 5)).toBeNull();
});
