import { nmeaChecksum, readDecimalWithExponent, readNmeaPoint } from '../../../core';
import type { LatLon } from '../../../foundation/great-circle';

/** What GPS receivers say of their position. Each sentence tells a part of it. */
export type NmeaSentence = GgaSentence | RmcSentence | GsaSentence | GstSentence;

/** Where, and by how many satellites. */
export interface GgaSentence {
  readonly kind: 'GGA';
  readonly timeOfDayMs: number | null;
  readonly point: LatLon | null;
  readonly quality: number;
  readonly satellites: number | null;
  readonly hdop: number | null;
  readonly altitude: number | null;
}

/** Where, how fast and on which day. */
export interface RmcSentence {
  readonly kind: 'RMC';
  readonly timeOfDayMs: number | null;
  readonly valid: boolean;
  readonly point: LatLon | null;
  readonly speedMps: number | null;
  readonly course: number | null;
  /** Midnight of the day. */
  readonly dateUtcMs: number | null;
}

/** How the satellites stand. */
export interface GsaSentence {
  readonly kind: 'GSA';
  /** 1 for no fix, 2 for one without altitude, 3 for a whole one. */
  readonly mode: 1 | 2 | 3 | null;
  readonly hdop: number | null;
  readonly vdop: number | null;
}

/** By how many metres the position may be off. */
export interface GstSentence {
  readonly kind: 'GST';
  readonly timeOfDayMs: number | null;
  readonly latitudeErrorM: number | null;
  readonly longitudeErrorM: number | null;
  readonly altitudeErrorM: number | null;
}

/** NMEA allows 82 characters, and receivers with many digits send more. */
export const LONGEST_SENTENCE = 120;
const SHORTEST_SENTENCE = 4;
const SHAPE = /^\$([\x20-\x7e]*)\*([0-9A-Fa-f]{2})$/;

/** GPS, all systems together, GLONASS, Galileo, BeiDou, QZSS and NavIC. */
const TALKERS = new Set(['GP', 'GN', 'GL', 'GA', 'BD', 'GB', 'GQ', 'QZ', 'GI']);

const METRES_PER_SECOND_IN_KNOT = 1852 / 3600;

type Fields = readonly string[];

const KINDS = new Map<string, { readonly fields: number; readonly read: (fields: Fields) => NmeaSentence | null }>([
  ['GGA', { fields: 10, read: readGga }],
  ['RMC', { fields: 10, read: readRmc }],
  ['GSA', { fields: 18, read: readGsa }],
  ['GST', { fields: 9, read: readGst }],
]);

/** Whether a line is a whole sentence. At a wrong line speed, none is. */
export function nmeaChecksumOk(line: string): boolean {
  return bodyOf(line) !== null;
}

/** Null for a sentence of another kind, and for one whose position makes no sense. */
export function parseNmeaSentence(line: string): NmeaSentence | null {
  const fields = bodyOf(line)?.split(',') ?? [];
  const [address = ''] = fields;
  const kind = KINDS.get(address.slice(2));
  if (!kind || !TALKERS.has(address.slice(0, 2)) || fields.length < kind.fields) return null;
  return kind.read(fields);
}

function bodyOf(line: string): string | null {
  const sentence = line.trim();
  if (sentence.length < SHORTEST_SENTENCE || sentence.length > LONGEST_SENTENCE) return null;
  const [, body = '', checksum = ''] = SHAPE.exec(sentence) ?? [];
  return nmeaChecksum(body) === Number.parseInt(checksum, 16) ? body : null;
}

function readGga(fields: Fields): GgaSentence | null {
  const [, time, latitude, north, longitude, east, qualityText = '', satellites = '', hdop, altitude] = fields;
  const point = readPoint(latitude, north, longitude, east);
  const quality = qualityText === '' ? 0 : readNumber(qualityText);
  if (point === 'malformed' || quality === null) return null;
  return {
    kind: 'GGA',
    timeOfDayMs: readTime(time),
    point,
    quality: Math.trunc(quality),
    satellites: /^[0-9]+$/.test(satellites) ? Number(satellites) : null,
    hdop: readNumber(hdop),
    altitude: readNumber(altitude),
  };
}

function readRmc(fields: Fields): RmcSentence | null {
  const [, time, status, latitude, north, longitude, east, speed, course, date, , , mode = ''] = fields;
  const point = readPoint(latitude, north, longitude, east);
  if (point === 'malformed') return null;
  const knots = readWithin(speed, 0, Number.POSITIVE_INFINITY);
  const degrees = readWithin(course, 0, 360);
  return {
    kind: 'RMC',
    timeOfDayMs: readTime(time),
    valid: status === 'A' && !mode.startsWith('N'),
    point,
    speedMps: knots === null ? null : knots * METRES_PER_SECOND_IN_KNOT,
    course: degrees === null ? null : degrees % 360,
    dateUtcMs: readDate(date),
  };
}

function readGsa(fields: Fields): GsaSentence {
  return {
    kind: 'GSA',
    mode: ([1, 2, 3] as const).find((mode) => fields[2] === String(mode)) ?? null,
    hdop: knownDilution(readNumber(fields[16])),
    vdop: knownDilution(readNumber(fields[17])),
  };
}

function readGst(fields: Fields): GstSentence {
  const error = (at: number) => readWithin(fields[at], 0, Number.POSITIVE_INFINITY);
  return {
    kind: 'GST',
    timeOfDayMs: readTime(fields[1]),
    latitudeErrorM: error(6),
    longitudeErrorM: error(7),
    altitudeErrorM: error(8),
  };
}

/** Receivers write 99.99, or 0, for a dilution of precision that they don't know. */
export function knownDilution(value: number | null): number | null {
  return value !== null && value > 0 && value < 99 ? value : null;
}

function readPoint(latitude = '', north = '', longitude = '', east = ''): LatLon | 'malformed' | null {
  if (latitude === '' || longitude === '') return null;
  return readNmeaPoint(latitude, north, longitude, east) ?? 'malformed';
}

function readNumber(field = ''): number | null {
  return readDecimalWithExponent(field);
}

function readWithin(field: string | undefined, least: number, most: number): number | null {
  const value = readNumber(field);
  return value !== null && value >= least && value <= most ? value : null;
}

function readTime(field = ''): number | null {
  const [, hours, minutes, seconds] = (/^([0-9]{2})([0-9]{2})([0-9]{2}(?:\.[0-9]*)?)$/.exec(field) ?? []).map(Number);
  if (hours === undefined || minutes === undefined || seconds === undefined) return null;
  // A leap second is the 60th.
  if (hours > 23 || minutes > 59 || seconds >= 61) return null;
  return Math.round(((hours * 60 + minutes) * 60 + seconds) * 1000);
}

function readDate(field = ''): number | null {
  const [, day, month, year] = (/^([0-9]{2})([0-9]{2})([0-9]{2})$/.exec(field) ?? []).map(Number);
  if (!day || !month || year === undefined || day > 31 || month > 12) return null;
  return Date.UTC(year < 80 ? 2000 + year : 1900 + year, month - 1, day);
}
