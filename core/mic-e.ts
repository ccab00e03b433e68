import { applyDao, extractDao } from './comment';
import type { Frame } from './frame';
import {
  type CourseSpeed,
  type MapSymbol,
  MIC_E_STATUSES,
  type MicEStatus,
  type Position,
  type StandardMicEStatus,
  type TelemetryReport,
} from './packet';
import { decodeBase91, encodeBase91 } from './position';
import { extractTelemetry } from './telemetry';
import { trimWireText, utf8Encode } from './wire-text';

interface ParsedMicE {
  readonly position: Position;
  readonly courseSpeed: CourseSpeed;
  readonly status: MicEStatus;
  readonly telemetry?: TelemetryReport;
  readonly comment: string;
}

export interface MicEOptions {
  readonly latitude: number;
  readonly longitude: number;
  /** How many digits of the position are left blank, 0 to 4. */
  readonly ambiguity?: number;
  readonly status: StandardMicEStatus;
  readonly speedKnots?: number;
  readonly course?: number;
  readonly altitudeMetres?: number;
  readonly symbol: MapSymbol;
  /** Whether the station can take messages; true unless given. */
  readonly messagingCapable?: boolean;
  readonly comment?: string;
}

interface EncodedMicE {
  /** The callsign to send the frame to: it holds the latitude. */
  readonly destination: string;
  readonly payload: string;
}

/** What one character of the destination callsign stands for. */
interface DestinationCharacter {
  /** A digit of the latitude; null for one that the sender left blank. */
  readonly digit: number | null;
  readonly messageBit: 0 | 1;
  /** The message bits choose among the custom statuses. */
  readonly custom: boolean;
  /** North, 100 degrees more or west, depending on the place. */
  readonly flag: boolean;
}

const CURRENT_FIX = '`';
const OLD_FIX = "'";
const IDENTIFIERS = `${CURRENT_FIX}${OLD_FIX}\x1c\x1d`;

const DESTINATION_LENGTH = 6;
const HEADER_LENGTH = 9;
/** Keeps the numbers of the payload out of the control characters, most of the time. */
const BYTE_OFFSET = 28;
/** Lets altitudes below the sea be sent. */
const ALTITUDE_OFFSET = 10000;
const ALTITUDE_DIGITS = 3;

const CUSTOM_STATUSES: readonly MicEStatus[] = [
  'Emergency',
  'Custom-6',
  'Custom-5',
  'Custom-4',
  'Custom-3',
  'Custom-2',
  'Custom-1',
  'Custom-0',
];

const DESTINATION_CHARACTERS = destinationCharacters();
/** Five channels of two hex digits behind an old fix, two behind a current one. */
const TELEMETRY = /^(?:'[0-9A-Fa-f]{10}|`[0-9A-Fa-f]{4})[ \t\r\n]*$/;
/** Some radios put the character that tells their type in front of the altitude. */
const ALTITUDE = /^([ >\]]?)([!-{]{3})\}/;
/** Others put it behind their comment. There only heights up to 14,842 m count, or texts with braces would be some. */
const LATE_ALTITUDE = /^(.*?)(["#][!-{]{2})\}/s;

export function isMicE(payload: string): boolean {
  return payload !== '' && IDENTIFIERS.includes(payload[0]!);
}

export function parseMicE(frame: Frame): ParsedMicE | null {
  const { payload, destination } = frame;
  if (!isMicE(payload) || payload.length < HEADER_LENGTH || destination.call.length !== DESTINATION_LENGTH) return null;
  const characters: DestinationCharacter[] = [];
  for (const character of destination.call) {
    const decoded = DESTINATION_CHARACTERS.get(character);
    if (!decoded) return null;
    characters.push(decoded);
  }
  const [a, b, c, north, offset, west] = characters as [
    DestinationCharacter,
    DestinationCharacter,
    DestinationCharacter,
    DestinationCharacter,
    DestinationCharacter,
    DestinationCharacter,
  ];
  const latitude = readLatitude(characters);
  const longitude = readLongitude(payload, offset.flag);
  const motion = readMotion(payload);
  if (!latitude || longitude === null || !motion) return null;

  const statuses = a.custom || b.custom || c.custom ? CUSTOM_STATUSES : MIC_E_STATUSES;
  const { altitude, rest } = parseMicEAltitude(withoutTelemetry(payload.slice(HEADER_LENGTH)));
  const report = extractTelemetry(rest);
  const text = report?.rest ?? rest;
  const dao = extractDao(text);
  const position: Position = {
    latitude: north.flag ? latitude.degrees : 0 - latitude.degrees,
    longitude: west.flag ? 0 - longitude : longitude,
    ambiguity: latitude.ambiguity,
    symbol: { table: payload[8]!, code: payload[7]! },
  };
  return {
    position: dao ? applyDao(position, dao) : position,
    courseSpeed: altitude === undefined ? motion : { ...motion, altitude },
    status: statuses[a.messageBit * 4 + b.messageBit * 2 + c.messageBit]!,
    ...(report && { telemetry: report.telemetry }),
    comment: trimWireText((dao ? dao.rest : text).replace(/^[\x00-\x1f]+/, '')),
  };
}

/** Null for a place outside the world or a status that has no code. */
export function encodeMicE(options: MicEOptions): EncodedMicE | null {
  const { latitude, longitude, symbol, altitudeMetres, messagingCapable = true, comment = '' } = options;
  const status = MIC_E_STATUSES.indexOf(options.status);
  if (!(Math.abs(latitude) <= 90) || !(Math.abs(longitude) <= 180) || status < 0) return null;
  const ambiguity = clamp(Math.round(options.ambiguity ?? 0), 0, 4);

  const east = encodeLongitudeBytes(longitude, ambiguity);
  const flags = [(status & 4) > 0, (status & 2) > 0, (status & 1) > 0, latitude >= 0, east.offset, longitude < 0];
  const hundredths = Math.min(Math.round(Math.abs(latitude) * 6000), 540000);
  const digits = String(Math.floor(hundredths / 6000) * 10000 + (hundredths % 6000)).padStart(DESTINATION_LENGTH, '0');
  const destination = flags.map((flag, place) => {
    if (place >= DESTINATION_LENGTH - ambiguity) return flag ? 'Z' : 'L';
    return String.fromCharCode(Number(digits[place]) + (flag ? 0x50 : 0x30));
  });

  const altitude =
    altitudeMetres === undefined ? null : encodeBase91(Math.round(altitudeMetres) + ALTITUDE_OFFSET, ALTITUDE_DIGITS);
  const payload = [
    CURRENT_FIX,
    ...[...east.bytes, ...encodeMotion(options)].map((value) => String.fromCharCode(value + BYTE_OFFSET)),
    symbol.code,
    symbol.table,
    messagingCapable ? CURRENT_FIX : OLD_FIX,
    altitude === null ? withoutAltitude(utf8Encode(comment)) : `${altitude}}${utf8Encode(comment)}`,
  ];
  return { destination: destination.join(''), payload: payload.join('') };
}

function destinationCharacters(): ReadonlyMap<string, DestinationCharacter> {
  const table = new Map<string, DestinationCharacter>();
  const addRow = (firstDigit: string, blank: string, kind: Omit<DestinationCharacter, 'digit'>) => {
    for (let digit = 0; digit <= 9; digit++) {
      table.set(String.fromCharCode(firstDigit.charCodeAt(0) + digit), { digit, ...kind });
    }
    table.set(blank, { digit: null, ...kind });
  };
  addRow('0', 'L', { messageBit: 0, custom: false, flag: false });
  addRow('A', 'K', { messageBit: 1, custom: true, flag: false });
  addRow('P', 'Z', { messageBit: 1, custom: false, flag: true });
  return table;
}

/** Degrees without their sign. */
function readLatitude(characters: readonly DestinationCharacter[]): { degrees: number; ambiguity: number } | null {
  let ambiguity = 0;
  while (ambiguity < 4 && characters[DESTINATION_LENGTH - 1 - ambiguity]!.digit === null) ambiguity++;
  let digits = 0;
  for (let place = 0; place < DESTINATION_LENGTH; place++) {
    const { digit } = characters[place]!;
    if (digit === null && place < DESTINATION_LENGTH - ambiguity) return null;
    digits = digits * 10 + (digit ?? 0);
  }
  const minutes = (digits % 10000) / 100;
  const degrees = Math.floor(digits / 10000) + minutes / 60;
  return minutes >= 60 || degrees > 90 ? null : { degrees, ambiguity };
}

/** Degrees without their sign. */
function readLongitude(payload: string, offset: boolean): number | null {
  const sentDegrees = readByte(payload, 1);
  // No sender writes less than 10. Some gateways write a blank for what they take for a control character.
  if (sentDegrees < 10) return null;
  let degrees = sentDegrees + (offset ? 100 : 0);
  let minutes = readByte(payload, 2);
  const hundredths = readByte(payload, 3);
  if (degrees >= 190 && degrees <= 199) degrees -= 190;
  else if (degrees >= 180 && degrees <= 189) degrees -= 80;
  if (minutes >= 60) minutes -= 60;
  const longitude = degrees + (minutes + hundredths / 100) / 60;
  return minutes < 60 && longitude <= 180 ? longitude : null;
}

function readMotion(payload: string): CourseSpeed | null {
  const tens = readByte(payload, 4);
  const middle = readByte(payload, 5);
  const units = readByte(payload, 6);
  if (Number.isNaN(tens + middle + units)) return null;
  let speed = tens * 10 + Math.floor(middle / 10);
  let course = (middle % 10) * 100 + units;
  if (speed >= 800) speed -= 800;
  if (course >= 400) course -= 400;
  return course > 0 ? { course, speed } : { speed };
}

/** NaN for a byte that no sender makes. */
function readByte(payload: string, index: number): number {
  const value = payload.charCodeAt(index) - BYTE_OFFSET;
  return value < 0 ? Number.NaN : value;
}

function withoutTelemetry(text: string): string {
  if (TELEMETRY.test(text)) return '';
  return text.startsWith(CURRENT_FIX) || text.startsWith(OLD_FIX) ? text.slice(1) : text;
}

function parseMicEAltitude(text: string): { readonly altitude?: number; readonly rest: string } {
  const match = ALTITUDE.exec(text) ?? LATE_ALTITUDE.exec(text);
  const value = match && decodeBase91(match[2]!);
  if (!match || value === null) return { rest: text };
  return { altitude: value - ALTITUDE_OFFSET, rest: match[1]! + text.slice(match[0].length) };
}

/** Some programs take any three characters in front of a brace for an altitude, so a blank parts them. */
function withoutAltitude(comment: string): string {
  return comment.replace(/([!-{]{3})\}/g, '$1 }');
}

function encodeLongitudeBytes(longitude: number, ambiguity: number): { bytes: readonly number[]; offset: boolean } {
  const total = Math.min(Math.round(Math.abs(longitude) * 6000), 180 * 6000 - 1);
  const degrees = Math.floor(total / 6000);
  let minutes = Math.floor((total % 6000) / 100);
  let hundredths = total % 100;
  if (ambiguity >= 1) hundredths -= hundredths % 10;
  if (ambiguity >= 2) hundredths = 0;
  if (ambiguity >= 3) minutes -= minutes % 10;
  if (ambiguity >= 4) minutes = 0;
  const offset = degrees < 10 || degrees >= 100;
  const sentDegrees =
    degrees < 10 ? degrees + 90 : degrees < 100 ? degrees : degrees < 110 ? degrees - 20 : degrees - 100;
  return { bytes: [sentDegrees, minutes < 10 ? minutes + 60 : minutes, hundredths], offset };
}

function encodeMotion({ speedKnots = 0, course }: MicEOptions): readonly number[] {
  const speed = clamp(Math.round(speedKnots), 0, 799);
  const direction = course === undefined ? 0 : clamp(Math.round(course), 0, 720) % 360 || 360;
  // 800 knots and 400 degrees more are taken off again by the reader and keep the bytes printable.
  return [
    Math.floor(speed / 10) + (speed < 200 ? 80 : 0),
    (speed % 10) * 10 + Math.floor(direction / 100) + 4,
    direction % 100,
  ];
}

function clamp(value: number, lowest: number, highest: number): number {
  return Math.min(Math.max(value, lowest), highest);
}
