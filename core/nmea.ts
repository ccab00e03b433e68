/*
 * Turns an RMC or GGA sentence into a position with whatever course, speed, altitude and time it
 * holds, and builds checksummed sentences from a body. The parser trims the payload, compares the
 * checksum, splits the body at its commas and hands the fields to the reader for that kind. Both
 * readers share the coordinate code and refuse a sentence without a fix before they look at its
 * coordinates. A refusal comes back as a result with an error text.
 */
import { readDecimalWithExponent } from './numbers';
import type { CourseSpeed, Position } from './packet';
import { parseTimestamp } from './timestamp';
import { trimWireText } from './wire-text';

type ParsedNmea =
  | {
      readonly ok: true;
      readonly position: Position;
      readonly courseSpeed?: CourseSpeed;
      /** Milliseconds since the epoch. */
      readonly timestamp?: number;
    }
  | { readonly ok: false; readonly error: string };

const CHECKSUM = /\*([0-9A-Fa-f]{2})$/;
const SENTENCE = /^[A-Z]{2}(RMC|GGA)$/;
/**
 * Degrees and minutes run together, so "4903.50" splits into 49 and 03.50.
 */
const LATITUDE = /^([0-9]{2})([0-9]{2}(?:\.[0-9]*)?)$/;
const LONGITUDE = /^([0-9]{3})([0-9]{2}(?:\.[0-9]*)?)$/;
/**
 * Left open at the end, so that fractions of a second, as in "123519.00", are passed over.
 */
const TIME = /^([0-9]{2})([0-9]{2})([0-9]{2})/;
const DATE = /^([0-9]{2})([0-9]{2})([0-9]{2})$/;

/** Reads the GPS sentence that simple trackers send as their payload. */
export function parseNmea(payload: string, now: number): ParsedNmea {
  const sentence = trimWireText(payload);
  const checksum = CHECKSUM.exec(sentence);
  // Without a checksum the index is undefined and the slice runs to the end, so such a sentence is
  // still read.
  const body = sentence.slice(1, checksum?.index);
  if (checksum && nmeaChecksum(body) !== Number.parseInt(checksum[1]!, 16)) return failure('NMEA checksum mismatch');
  const fields = body.split(',');
  const kind = SENTENCE.exec(fields[0]!)?.[1];
  if (kind === 'GGA') return readGga(fields, now);
  if (kind === 'RMC') return readRmc(fields, now);
  return failure(`unsupported NMEA sentence "${fields[0]!.slice(0, 8)}"`);
}

function readGga(fields: readonly string[], now: number): ParsedNmea {
  const [, time = '', latitude, north, longitude, east, quality = '', , , height = '', unit] = fields;
  if (quality === '' || quality === '0') return failure('NMEA GGA reports no fix');
  const position = readPosition(latitude, north, longitude, east);
  if (!position) return failure('unparseable NMEA GGA coordinates');
  const altitude = unit === 'M' ? readDecimalWithExponent(height) : null;
  // GGA has a time but no date, so "123519.00" goes on as "123519h" and `now` has to settle the
  // day. An unreadable time costs only the timestamp, not the position.
  const timestamp = TIME.test(time) ? parseTimestamp(`${time.slice(0, 6)}h`, now)?.date : undefined;
  return {
    ok: true,
    position,
    ...(altitude !== null && { courseSpeed: { altitude } }),
    ...(timestamp !== undefined && { timestamp }),
  };
}

function readRmc(fields: readonly string[], now: number): ParsedNmea {
  const [, time = '', status, latitude, north, longitude, east, speedText = '', courseText = '', date = ''] = fields;
  if (status !== 'A') return failure('NMEA RMC reports no fix');
  const position = readPosition(latitude, north, longitude, east);
  if (!position) return failure('unparseable NMEA RMC coordinates');
  // A missing speed becomes -1, which the check below drops; a real 0 is kept.
  const speed = readDecimalWithExponent(speedText) ?? -1;
  // A missing course becomes 0 and is left out, as is one that rounds to 0; 359.6 becomes 360.
  const course = Math.round(readDecimalWithExponent(courseText) ?? 0);
  const courseSpeed: CourseSpeed = {
    ...(course >= 1 && course <= 360 && { course }),
    ...(speed >= 0 && { speed }),
  };
  const timestamp = readDateTime(date, time, now);
  return {
    ok: true,
    position,
    ...(Object.keys(courseSpeed).length > 0 && { courseSpeed }),
    ...(timestamp !== null && { timestamp }),
  };
}

function readPosition(...fields: readonly (string | undefined)[]): Position | null {
  const point = readNmeaPoint(...fields);
  return point && { ...point, ambiguity: 0, symbol: { table: '/', code: '/' } };
}

/** The point that four fields of a sentence name: latitude, "N" or "S", longitude, "E" or "W". */
export function readNmeaPoint(
  latitudeText = '',
  north = '',
  longitudeText = '',
  east = '',
): Pick<Position, 'latitude' | 'longitude'> | null {
  const latitude = readCoordinate(LATITUDE.exec(latitudeText), north, 'N', 'S', 90);
  const longitude = readCoordinate(LONGITUDE.exec(longitudeText), east, 'E', 'W', 180);
  return latitude === null || longitude === null ? null : { latitude, longitude };
}

/**
 * Gives signed degrees: "4903.50" with "S" is 49 + 3.5 / 60, returned as about -49.0583. A missing
 * field arrives as an empty text, fails the pattern and gives null.
 */
function readCoordinate(
  match: RegExpExecArray | null,
  hemisphere: string,
  positive: string,
  negative: string,
  limit: number,
): number | null {
  if (!match || (hemisphere !== positive && hemisphere !== negative)) return null;
  const minutes = Number(match[2]);
  const degrees = Number(match[1]) + minutes / 60;
  if (minutes >= 60 || degrees > limit) return null;
  // Subtracting from 0 keeps a southern or western zero from becoming -0.
  return hemisphere === negative ? 0 - degrees : degrees;
}

function readDateTime(date: string, time: string, now: number): number | null {
  const [, day, month, yearInCentury] = (DATE.exec(date) ?? []).map(Number);
  const [, hours, minutes, seconds] = (TIME.exec(time) ?? []).map(Number);
  // Day and month can't be 0, but the year 00 and the hour 0 are valid, so those are compared with
  // undefined instead.
  if (!day || !month || yearInCentury === undefined) return null;
  if (hours === undefined || minutes === undefined || seconds === undefined) return null;
  if (day > 31 || month > 12 || hours > 23 || minutes > 59 || seconds > 59) return null;
  // With a clock in 2026, "27" stays 2027 while "28" becomes 1928.
  const year = 2000 + yearInCentury;
  // Receivers with a worn-out calendar report dates of the last century.
  const inCentury = year > new Date(now).getUTCFullYear() + 1 ? year - 100 : year;
  return Date.UTC(inCentury, month - 1, day, hours, minutes, seconds);
}

/** A whole sentence out of what stands between its "$" and its "*". */
export function nmeaSentence(body: string): string {
  // The checksum needs both digits, because the pattern for reading it asks for two: "AB" sums to
  // 3 and gives "$AB*03".
  return `$${body}*${nmeaChecksum(body).toString(16).toUpperCase().padStart(2, '0')}`;
}

/** Of what stands between the "$" and the "*" of a sentence. */
export function nmeaChecksum(text: string): number {
  let sum = 0;
  for (let i = 0; i < text.length; i++) sum ^= text.charCodeAt(i);
  return sum;
}

function failure(error: string): ParsedNmea {
  return { ok: false, error };
}
