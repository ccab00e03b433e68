/*
 * Runs whole lines through parseLine and compares everything it makes of them. One table holds
 * payloads that decode without errors, the next holds damaged ones with their error texts and the
 * parts that must survive. The tests behind them deal with packets wrapped in other packets, lines
 * that are no packet, and a long run of generated traffic. The tables go through decode, which
 * puts a frame around each payload and takes it off the result again.
 */
import { expect, test } from 'vitest';
import { traffic } from '../test/traffic';
import { parseLine } from './decode-packet';
import type { Packet } from './packet';

/**
 * Stamps such as "141200z" hold only day, hour and minute, so year and month have to come from
 * this fixed time. `at` repeats the same year and month and must change with it.
 */
const NOW = Date.UTC(2026, 5, 15, 12);
/**
 * In degrees this is 49 + 3.50 / 60 = 49.058333 and, being west, -(72 + 1.75 / 60) = -72.029167,
 * as `position` expects.
 */
const PLACE = '4903.50N/07201.75W';

/** What a payload says, without the frame around it. */
function decode(payload: string, destination = 'APRS'): Omit<Packet, 'frame'> {
  const packet = parseLine(`N0CALL>${destination}:${payload}`, NOW);
  if (!packet) throw new Error('No frame');
  const { frame, ...content } = packet;
  // The payload must come through unchanged, whatever was trimmed or cut out of it for the other
  // fields.
  expect(frame.payload).toBe(payload);
  return content;
}

const at = (day: number, hour: number, minute: number) => Date.UTC(2026, 5, day, hour, minute);
const position = (code: string) => ({
  latitude: expect.closeTo(49.058333, 6),
  longitude: expect.closeTo(-72.029167, 6),
  ambiguity: 0,
  symbol: { table: '/', code },
});

// The symbol "_" turns a position into weather, and the course and speed behind it into wind. The
// comment "Grüße" arrives as UTF-8 and "café" as a single Latin-1 byte, and both must be readable.
// In the telemetry between bars, two characters make a number in base 91 counted from "!": "ss" is
// 82 * 91 + 82 = 7544, and "!\"" is 1, which sets the first digital bit. Bars around ordinary
// words stay in the comment.
test.each<[payload: string, content: Partial<Packet>]>([
  [
    `!${PLACE}>088/036/A=001000 Gr\xc3\xbc\xc3\x9fe`,
    {
      type: 'position',
      position: position('>'),
      courseSpeed: { course: 88, speed: 36, altitude: 304.8 },
      comment: 'Grüße',
    },
  ],
  [
    `=${PLACE}-PHG5132 caf\xe9`,
    {
      type: 'position',
      position: position('-'),
      phg: { power: 25, height: 20, gain: 3, directivity: 90 },
      comment: 'café',
    },
  ],
  [
    `@141200z${PLACE}_090/010t072 sunny`,
    {
      type: 'weather',
      timestamp: at(14, 12, 0),
      position: position('_'),
      weather: { windDirection: 90, windSpeed: 10, temperature: 72 },
      comment: 'sunny',
    },
  ],
  [
    '!/5L!!<*e7_7P[t072',
    {
      type: 'weather',
      position: expect.objectContaining({ latitude: 49.5 }),
      weather: { windDirection: 88, windSpeed: expect.closeTo(41.695, 3), temperature: 72 },
      comment: '',
    },
  ],
  [
    `!${PLACE}>QRV|ss1122334455!"|!w7B!`,
    {
      type: 'position',
      position: { ...position('>'), latitude: expect.closeTo(49.058374, 6), longitude: expect.closeTo(-72.029227, 6) },
      telemetry: {
        sequence: 7544,
        analog: [1472, 1564, 1656, 1748, 1840],
        digital: [true, ...Array(7).fill(false)],
      },
      comment: 'QRV',
    },
  ],
  [
    `!${PLACE}>/A=000100|"1!:!K|LoRa 433`,
    {
      type: 'position',
      position: position('>'),
      courseSpeed: { altitude: 30.48 },
      telemetry: { sequence: 107, analog: [25, 42], digital: [] },
      comment: 'LoRa 433',
    },
  ],
  [`!${PLACE}-mail|info|web`, { type: 'position', position: position('-'), comment: 'mail|info|web' }],
  [`!${PLACE}-|info|web`, { type: 'position', position: position('-'), comment: '|info|web' }],
  [`/141200/${PLACE}-`, { type: 'position', position: position('-'), comment: '' }],
  [
    `;LEADER   *141200z${PLACE}_g010`,
    {
      type: 'object',
      name: 'LEADER',
      live: true,
      timestamp: at(14, 12, 0),
      position: position('_'),
      weather: { windGust: 10 },
      comment: '',
    },
  ],
  [`)AID!${PLACE}-x`, { type: 'item', name: 'AID', live: true, position: position('-'), comment: 'x' }],
  [`)_${PLACE}-`, { type: 'item', name: '', live: false, position: position('-'), comment: '' }],
  [
    '_06141200c090s010g015 rest',
    {
      type: 'weather',
      timestamp: at(14, 12, 0),
      weather: { windDirection: 90, windSpeed: 10, windGust: 15 },
      comment: 'rest',
    },
  ],
  ['>141200zNet at 8 ', { type: 'status', timestamp: at(14, 12, 0), status: 'Net at 8' }],
  ['>141200/Net', { type: 'status', status: '141200/Net' }],
  [
    'T#012,1,2.5,3,4,5,10100000,rest',
    {
      type: 'telemetry',
      telemetry: {
        sequence: 12,
        analog: [1, 2.5, 3, 4, 5],
        digital: [true, false, true, false, false, false, false, false],
      },
    },
  ],
  [
    'T#MIC199,000,255,073,123,01101001',
    {
      type: 'telemetry',
      telemetry: {
        sequence: -1,
        analog: [199, 0, 255, 73, 123],
        digital: [false, true, true, false, true, false, false, true],
      },
    },
  ],
  ['<IGATE,MSG_CNT=1 ', { type: 'capabilities', comment: 'IGATE,MSG_CNT=1' }],
  ['?APRS? ', { type: 'query', comment: 'APRS?' }],
  ['{Q1 x ', { type: 'user-defined', comment: 'Q1 x ' }],
  [
    ':N0CALL   :BITS.1',
    {
      type: 'message',
      message: { kind: 'telemetry', addressee: 'N0CALL', text: 'BITS.1' },
      telemetryDefinition: { kind: 'BITS', bitSense: [true, ...Array(7).fill(false)] },
    },
  ],
])('decodes %s', (payload, content) => {
  // toEqual treats a property that is undefined like one that is absent, so the rows name only the
  // fields that have a value.
  expect(decode(payload)).toEqual({ ...content, dataTypeId: payload[0], errors: [] });
});

// An error doesn't discard what else was read: a bad timestamp still leaves the position, and a
// bad position still leaves the object's name. The same impossible day is an error in a position
// report but passes without one in an object, which merely has no timestamp. An empty telemetry
// channel keeps its place as null and isn't counted in the error text.
test.each<[payload: string, errors: string[], content: Partial<Packet>]>([
  ['', ['unrecognised data type identifier ""'], { type: 'unknown' }],
  ['x', ['unrecognised data type identifier "x"'], { type: 'unknown' }],
  ['!no position', ['unparseable position'], { type: 'unknown' }],
  ['!!006B00C003B3003C2764022B02AE----011901D0', ['unparseable position'], { type: 'unknown' }],
  ['@141200zno position', ['unparseable position'], { type: 'unknown', timestamp: at(14, 12, 0) }],
  [`@991200z${PLACE}-`, ['unparseable timestamp'], { type: 'position', position: position('-'), comment: '' }],
  [`@${PLACE}-`, ['unparseable timestamp'], { type: 'position', position: position('-'), comment: '' }],
  ['`short', ['malformed Mic-E packet'], { type: 'unknown' }],
  ['>991200zNet', ['unparseable status timestamp'], { type: 'status', status: 'Net' }],
  [';LEADER   *141200', ['object report too short'], { type: 'unknown' }],
  [
    ';LEADER   x141200zno position',
    ['unexpected object state character "x"', 'unparseable object position'],
    {
      type: 'object',
      name: 'LEADER',
      live: false,
    },
  ],
  [
    `;LEADER   *991200z${PLACE}-`,
    [],
    {
      type: 'object',
      name: 'LEADER',
      live: true,
      position: position('-'),
      comment: '',
    },
  ],
  [')TOO LONG A NAME!', ['item report missing name delimiter'], { type: 'unknown' }],
  [')AID!no position', ['unparseable item position'], { type: 'item', name: 'AID', live: true }],
  ['_99999999t072', ['unparseable weather timestamp'], { type: 'weather', weather: { temperature: 72 }, comment: '' }],
  [
    'Tx,1,,3',
    ['telemetry has 2 analogue channels, expected 5'],
    {
      type: 'telemetry',
      telemetry: { sequence: -1, analog: [1, null, 3], digital: [] },
    },
  ],
  ['$GPGSV,1', ['unsupported NMEA sentence "GPGSV"'], { type: 'unknown' }],
  [':N0CALL', ['missing addressee terminator ":"'], { type: 'unknown' }],
  ['}no frame', ['unparseable third-party payload: missing source/destination separator ">"'], { type: 'third-party' }],
])('keeps what can be read of "%s"', (payload, errors, content) => {
  // `slice` gives an empty string for the empty payload in the first row, where indexing would
  // give undefined.
  expect(decode(payload)).toEqual({ ...content, dataTypeId: payload.slice(0, 1), errors });
});

// The frame is the innermost one, from MOBILE-9, and its `raw` holds none of the wrapping. GATE is
// the outermost sender; RELAY, in between, appears in neither place.
test('a forwarded packet counts as its sender’s, forwarded by the outermost station', () => {
  const packet = parseLine('GATE>APRS:}RELAY>APRS,TCPIP*:}MOBILE-9>S3RUVT:`(_fn"O>/`"4{}', NOW);
  expect(packet).toMatchObject({
    type: 'position',
    frame: { source: { call: 'MOBILE', ssid: 9 }, raw: 'MOBILE-9>S3RUVT:`(_fn"O>/`"4{}' },
    dataTypeId: '`',
    micEStatus: 'In Service',
    forwardedBy: { call: 'GATE', ssid: 0 },
    errors: [],
  });
});

// Unwrapping by one nested call for each layer could exhaust the stack at this depth, so the
// layers have to be taken off in a way that doesn't grow it.
test('a packet wrapped a hundred thousand times is only long', () => {
  const packet = parseLine(`${'A>B:}'.repeat(100_000)}A>B:>inside`, NOW);
  expect(packet).toMatchObject({ type: 'status', status: 'inside', forwardedBy: { call: 'A' } });
});

// Null is for lines that hold no frame at all. A frame with an empty payload is different: it
// gives a packet of type "unknown" with an error.
test('a server comment is no packet', () => {
  expect(parseLine('# server')).toBeNull();
  expect(parseLine('')).toBeNull();
});

test('every sound packet of a busy network decodes without an error', () => {
  const feed = traffic(5);
  for (let i = 0; i < 10_000; i++) {
    const { kind, line } = feed.next().value;
    // The line stands on both sides so that a failed comparison prints it. If parseLine returns
    // null, `errors` is undefined and doesn't equal the empty list, so a line without a packet
    // fails too.
    if (kind !== 'broken') expect([line, parseLine(line, NOW)?.errors]).toEqual([line, []]);
  }
});
