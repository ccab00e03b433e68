/*
 * Checks Mic-E reports against fixed bytes and by sending them through the encoder and back
 * through the parser. The destination callsign carries the latitude, the status and three flags,
 * and the payload carries the rest, so both must travel together. Tests of the text behind the
 * position keep the first nine payload characters fixed and vary what follows.
 */
import { expect, test } from 'vitest';
import { encodeMicE, type MicEOptions, parseMicE } from './mic-e';

const CAR = { table: '/', code: '>' };

/**
 * The parser takes only the destination's call and the payload from a frame; the other fields just
 * complete the type.
 */
function read(destination: string, payload: string) {
  const callsign = { call: destination, ssid: 0 };
  return parseMicE({ source: callsign, destination: callsign, path: [], payload, raw: '' });
}

function sentAndRead(options: MicEOptions) {
  const encoded = encodeMicE(options);
  // A refused report stays null, so the checks on its fields fail instead of throwing.
  return encoded && read(encoded.destination, encoded.payload);
}

test('writes and reads the bytes that radios send', () => {
  const options: MicEOptions = {
    latitude: 33.4274,
    longitude: -112.129,
    status: 'In Service',
    speedKnots: 20,
    course: 251,
    altitudeMetres: 100,
    symbol: CAR,
  };
  // Less 28, \x28 is 12, and the flag in "V" adds 100 degrees; \x5f is 67, less 60 gives 7
  // minutes. \x6e and \x22 give 820 knots, less 800 is 20. The last four bytes are the altitude:
  // 8281 + 19 * 91 + 90 = 10100, less 10000 is 100.
  const payload = '\x60\x28\x5f\x66\x6e\x22\x4f\x3e\x2f\x60\x22\x34\x7b\x7d';
  expect(encodeMicE(options)).toEqual({ destination: 'S3RUVT', payload });
  const report = sentAndRead(options);
  expect(report?.position.latitude).toBeCloseTo(33.427333, 6);
  expect(report?.position.longitude).toBeCloseTo(-112.129, 6);
  expect(report).toMatchObject({
    position: { ambiguity: 0, symbol: CAR },
    courseSpeed: { speed: 20, course: 251, altitude: 100 },
    status: 'In Service',
    comment: '',
  });
});

test('blank digits go for latitude and longitude', () => {
  const options = { latitude: 49.0583, longitude: -72.0292, ambiguity: 2, status: 'Off Duty', symbol: CAR } as const;
  expect(encodeMicE(options)?.destination).toBe('TYPSLZ');
  const position = sentAndRead(options)?.position;
  expect(position?.ambiguity).toBe(2);
  // Both blanks are hundredths of a minute: 49°03.50' comes back as 49°03', and 72°01.75' as
  // 72°01'.
  expect(position?.latitude).toBeCloseTo(49.05, 6);
  expect(position?.longitude).toBeCloseTo(-72.016667, 6);
});

test('every longitude, speed and course comes back', () => {
  for (let step = 0; step <= 360; step++) {
    const longitude = step - 180;
    const speedKnots = (step * 7) % 800;
    const report = sentAndRead({
      latitude: -step / 4,
      longitude,
      status: 'Priority',
      speedKnots,
      course: step,
      symbol: CAR,
    });
    expect(report?.position.latitude).toBeCloseTo(-step / 4, 6);
    // 180 degrees is sent as 179°59.99', about 0.00017 short.
    expect(Math.abs((report?.position.longitude ?? 0) - longitude)).toBeLessThan(0.0002);
    // North is sent as 360, because the reader leaves out a course of 0.
    expect(report?.courseSpeed).toEqual({ speed: speedKnots, course: step || 360 });
  }
});

test('a place outside the world or an unknown status is not written', () => {
  const options: MicEOptions = { latitude: 0, longitude: 0, status: 'Emergency', symbol: CAR };
  expect(encodeMicE({ ...options, latitude: 90.1 })).toBeNull();
  expect(encodeMicE({ ...options, longitude: Number.NaN })).toBeNull();
  // The cast gets past the type; a custom status has no place in the list of standard ones.
  expect(encodeMicE({ ...options, status: 'Custom-0' as 'Emergency' })).toBeNull();
});

/**
 * Nine characters, ending with the symbol's code and table.
 */
const HEADER = '`(_fn"O>/';

test.each([
  ['an altitude', '`"4{}hello', { comment: 'hello', altitude: 100 }],
  ['the type of a radio and an altitude', ']"4{}hello=', { comment: ']hello=', altitude: 100 }],
  ['an altitude behind the comment', '`12.7V"4{}', { comment: '12.7V', altitude: 100 }],
  ['telemetry and the name of a device', '`73 |ss1122|!w7B!|3', { comment: '73 |3' }],
  ['a brace too early for an altitude', 'a}bc', { comment: 'a}bc' }],
  ['a brace in the comment', '`on {146.52} today', { comment: 'on {146.52} today' }],
  ['channels of telemetry', '`12Ef \r', { comment: '' }],
  ['the same digits behind an old fix', "'12Ef", { comment: '12Ef' }],
  ['a feet altitude, which Mic-E does not have', '`/A=001234', { comment: '/A=001234' }],
  ['control characters', '`\x01\x02 hi', { comment: 'hi' }],
])('behind the position stands %s', (_, rest, { comment, altitude }: { comment: string; altitude?: number }) => {
  const report = read('S3RUVT', HEADER + rest);
  expect(report?.comment).toBe(comment);
  expect(report?.courseSpeed.altitude).toBe(altitude);
});

test('no comment of our own can be taken for an altitude', () => {
  const options: MicEOptions = {
    latitude: 0,
    longitude: 0,
    status: 'Off Duty',
    symbol: CAR,
    comment: 'QRV}net {146.52}',
  };
  // A blank goes between any three characters that could be an altitude and their brace. With a
  // real altitude in front, the reader stops at that one and the comment stays as it was.
  expect(sentAndRead(options)?.comment).toBe('QRV }net {146.52 }');
  expect(sentAndRead({ ...options, altitudeMetres: 5 })).toMatchObject({
    courseSpeed: { altitude: 5 },
    comment: options.comment,
  });
});

test('custom statuses have their own letters', () => {
  // "A" and "C" each set a message bit and mark it as custom: 111 picks the last custom status,
  // 001 the second entry.
  expect(read('ACCUVT', HEADER)?.status).toBe('Custom-0');
  expect(read('00CUVT', HEADER)?.status).toBe('Custom-6');
  expect(read('000UVT', HEADER)?.status).toBe('Emergency');
});

// In turn: too short, too long, a letter outside the table, a blank digit before filled ones, 99
// degrees of latitude, a payload of eight characters, a byte below 28, and a longitude byte of 32
// - 28 = 4, under the lowest allowed 10.
test.each([
  ['S3RUV', HEADER],
  ['S3RUVTT', HEADER],
  ['S3MUVT', HEADER],
  ['S3RZVT', HEADER],
  ['Y9RUVT', HEADER],
  ['S3RUVT', HEADER.slice(0, 8)],
  ['S3RUVT', HEADER.replace('_', '\x1b')],
  ['S3RUVT', HEADER.replace('(', ' ')],
])('refuses what no radio sends: %s %j', (destination, payload) => expect(read(destination, payload)).toBeNull());
