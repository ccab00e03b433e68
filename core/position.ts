import type { CourseSpeed, MapSymbol, Position } from './packet';
import { truncateUtf8, utf8Encode } from './wire-text';

export interface ParsedPosition {
  readonly position: Position;
  /** Compressed positions only. */
  readonly courseSpeed?: CourseSpeed;
  /** The text after the position. */
  readonly rest: string;
}

interface PositionReportOptions {
  readonly latitude: number;
  readonly longitude: number;
  /** How many digits of the position are left blank, 0 to 4. */
  readonly ambiguity?: number;
  readonly symbol: MapSymbol;
  /** Whether the station can take messages; true unless given. */
  readonly messagingCapable?: boolean;
  readonly courseSpeed?: CourseSpeed;
  /** Four digits: power, height, gain and directivity. Goes before course and speed. */
  readonly phg?: string;
  readonly comment?: string;
}

interface ObjectReportOptions extends Omit<PositionReportOptions, 'messagingCapable'> {
  readonly name: string;
  /** False takes the object off the map; true unless given. */
  readonly live?: boolean;
  /** The instant stamped, in milliseconds since the epoch. */
  readonly at: number;
}

/** One of the two coordinates of a plain position. */
interface Axis {
  /** Where its field begins and ends in the text. */
  readonly start: number;
  readonly end: number;
  readonly degreeDigits: number;
  readonly positive: string;
  readonly negative: string;
  readonly limit: number;
}

interface Coordinate {
  readonly degrees: number;
  readonly ambiguity: number;
}

export const METRES_PER_FOOT = 0.3048;

const LATITUDE: Axis = { start: 0, end: 8, degreeDigits: 2, positive: 'N', negative: 'S', limit: 90 };
const LONGITUDE: Axis = { start: 9, end: 18, degreeDigits: 3, positive: 'E', negative: 'W', limit: 180 };
const PLAIN_LENGTH = 19;
const COMPRESSED_LENGTH = 13;
/** Where a compressed position has its symbol table and its symbol. Without this check many a text would be a place. */
const COMPRESSED_SYMBOL = /^[/\\A-Za-j].{8}[^ ]/s;
const OBJECT_NAME_WIDTH = 9;

/** The digits that ambiguity hides, counted from the end of a coordinate field, in the order it hides them. */
const HIDDEN_DIGITS = [2, 3, 5, 6] as const;

/** Bits of the compression type that tell where the fix came from, and their value for a GGA sentence. */
const FIX_SOURCE = 0x18;
const FIX_FROM_GGA = 0x10;

/** A frequency with its tone, offset, range and receive frequency, which radios look for at the start of a comment. */
const FREQUENCY_RUN =
  /^(?:[0-9A-O][0-9]{2}\.[0-9]{2}[0-9 ]MHz|[_ 0-9]{2}[0-9]\.[0-9]{3}GHz)(?: (?:[TtCcDd][0-9]{3}|[Tt]off|[1l]750|[+-][0-9]{3}|[RNSEW][0-9]{2}[mk]|[0-9]{3}\.[0-9]{3}rx)(?= |$))*/;

/** Reads the position at the start of a text, in either of the two formats. */
export function parsePosition(text: string): ParsedPosition | null {
  return /^[0-9]/.test(text) ? parseUncompressedPosition(text) : parseCompressedPosition(text);
}

export function parseUncompressedPosition(text: string): ParsedPosition | null {
  if (text.length < PLAIN_LENGTH) return null;
  const latitude = readCoordinate(text, LATITUDE);
  const longitude = latitude && readCoordinate(text, LONGITUDE);
  if (!latitude || !longitude) return null;
  const symbol = { table: text[8]!, code: text[18]! };
  return {
    position: {
      latitude: latitude.degrees,
      longitude: longitude.degrees,
      ambiguity: latitude.ambiguity,
      symbol,
    },
    rest: text.slice(PLAIN_LENGTH),
  };
}

export function parseCompressedPosition(text: string): ParsedPosition | null {
  if (text.length < COMPRESSED_LENGTH || !COMPRESSED_SYMBOL.test(text)) return null;
  const y = decodeBase91(text.slice(1, 5));
  const x = decodeBase91(text.slice(5, 9));
  if (y === null || x === null) return null;
  const latitude = 90 - y / 380926;
  const longitude = x / 190463 - 180;
  if (latitude < -90 || longitude > 180) return null;
  const position = { latitude, longitude, ambiguity: 0, symbol: { table: symbolTable(text[0]!), code: text[9]! } };
  const courseSpeed = compressedCourseSpeed(text[10]!, text[11]!, text.charCodeAt(12) - 33);
  const rest = text.slice(COMPRESSED_LENGTH);
  return courseSpeed ? { position, courseSpeed, rest } : { position, rest };
}

/** Phones and trackers without a fix send zeros. Any other digit, or one left out, is of somebody who may be near there. */
export function isWithoutFix({ latitude, longitude, ambiguity }: Position): boolean {
  return latitude === 0 && longitude === 0 && ambiguity === 0;
}

function isBase91Digit(character: string): boolean {
  return character >= '!' && character <= '{';
}

export function decodeBase91(text: string): number | null {
  let value = 0;
  for (let i = 0; i < text.length; i++) {
    const digit = text.charCodeAt(i) - 33;
    if (digit < 0 || digit > 90) return null;
    value = value * 91 + digit;
  }
  return text === '' ? null : value;
}

/** Exactly `width` digits, or null when the value doesn't fit. */
export function encodeBase91(value: number, width: number): string | null {
  if (!Number.isInteger(value) || value < 0) return null;
  let left = value;
  let digits = '';
  for (let i = 0; i < width; i++) {
    digits = String.fromCharCode(33 + (left % 91)) + digits;
    left = Math.floor(left / 91);
  }
  return left === 0 ? digits : null;
}

export function encodeLatitude(latitude: number, ambiguity = 0): string {
  return encodeCoordinate(latitude, LATITUDE, ambiguity);
}

export function encodeLongitude(longitude: number, ambiguity = 0): string {
  return encodeCoordinate(longitude, LONGITUDE, ambiguity);
}

export function encodePositionReport(options: PositionReportOptions): string {
  return (options.messagingCapable === false ? '!' : '=') + encodePositionFields(options);
}

export function encodeObjectReport(options: ObjectReportOptions): string {
  const name = utf8Encode(truncateUtf8(options.name, OBJECT_NAME_WIDTH)).padEnd(OBJECT_NAME_WIDTH);
  const at = new Date(options.at);
  const stamp = twoDigits(at.getUTCDate()) + twoDigits(at.getUTCHours()) + twoDigits(at.getUTCMinutes());
  return `;${name}${options.live === false ? '_' : '*'}${stamp}z${encodePositionFields(options)}`;
}

function readCoordinate(text: string, axis: Axis): Coordinate | null {
  const { start, end, degreeDigits, limit } = axis;
  const hemisphere = text[end - 1];
  if (hemisphere !== axis.positive && hemisphere !== axis.negative) return null;
  const point = start + degreeDigits + 2;
  // Home-made senders write a comma where their language does.
  if (text[point] !== '.' && text[point] !== ',') return null;

  let digits = 0;
  let ambiguity = 0;
  for (let at = start; at < end - 1; at++) {
    if (at === point) continue;
    const digit = text.charCodeAt(at) - 0x30;
    if (digit >= 0 && digit <= 9) {
      // A blank in front of a digit hides nothing.
      if (ambiguity > 0) return null;
      digits = digits * 10 + digit;
    } else if (at >= point - 2 && (text[at] === ' ' || text[at] === '.')) {
      digits *= 10;
      ambiguity++;
    } else if (text[at] !== ' ' || digits > 0 || at === point - 3) {
      // Only blanks in front of the degrees are left over, from senders that don't fill them up with zeros.
      return null;
    }
  }
  const minutes = (digits % 10000) / 100;
  const degrees = Math.floor(digits / 10000) + minutes / 60;
  if (minutes >= 60 || degrees > limit) return null;
  return { degrees: hemisphere === axis.negative ? 0 - degrees : degrees, ambiguity };
}

/** A compressed position has to begin with something else than a digit, so overlays 0 to 9 are sent as letters. */
function symbolTable(character: string): string {
  return character >= 'a' && character <= 'j' ? String.fromCharCode(character.charCodeAt(0) - 0x31) : character;
}

function compressedCourseSpeed(c: string, s: string, type: number): CourseSpeed | undefined {
  // "{" announces a radio range, which is not kept.
  if (!isBase91Digit(c) || !isBase91Digit(s) || c === '{') return undefined;
  const first = c.charCodeAt(0) - 33;
  const second = s.charCodeAt(0) - 33;
  if (type >= 0 && (type & FIX_SOURCE) === FIX_FROM_GGA) {
    return { altitude: 1.002 ** (first * 91 + second) * METRES_PER_FOOT };
  }
  const speed = 1.08 ** second - 1;
  return first > 0 ? { course: first * 4, speed } : { speed };
}

function encodeCoordinate(degrees: number, axis: Axis, ambiguity: number): string {
  const hundredths = Math.round(Math.abs(degrees) * 6000);
  const whole = String(Math.floor(hundredths / 6000)).padStart(axis.degreeDigits, '0');
  const minutes = twoDigits(Math.floor((hundredths % 6000) / 100));
  const characters = [...whole, ...minutes, '.', ...twoDigits(hundredths % 100)];
  for (const fromEnd of HIDDEN_DIGITS.slice(0, Math.max(ambiguity, 0))) {
    // The hemisphere is still to come.
    characters[characters.length + 1 - fromEnd] = ' ';
  }
  return characters.join('') + (degrees < 0 ? axis.negative : axis.positive);
}

function encodePositionFields(options: Omit<PositionReportOptions, 'messagingCapable'>): string {
  const { latitude, longitude, ambiguity, symbol, courseSpeed, comment = '' } = options;
  const place =
    encodeLatitude(latitude, ambiguity) + symbol.table + encodeLongitude(longitude, ambiguity) + symbol.code;
  const text = withAltitude(comment, courseSpeed?.altitude);
  return place + (dataExtension(options) || separator(text)) + text;
}

function dataExtension({ phg, courseSpeed }: Pick<PositionReportOptions, 'phg' | 'courseSpeed'>): string {
  if (phg !== undefined && /^[0-9]{4}$/.test(phg)) return `PHG${phg}`;
  if (courseSpeed?.course === undefined || courseSpeed.speed === undefined) return '';
  const course = Math.round(courseSpeed.course) % 360 || 360;
  const speed = Math.min(Math.round(courseSpeed.speed), 999);
  return `${String(course).padStart(3, '0')}/${String(speed).padStart(3, '0')}`;
}

/** "144/430 MHz" right behind a position is a car at 430 knots. */
function separator(comment: string): string {
  return /^[0-9]{3}\/[0-9]{3}/.test(comment) ? ' ' : '';
}

function withAltitude(comment: string, metres: number | undefined): string {
  const text = utf8Encode(comment);
  const altitude = altitudeField(metres);
  if (altitude === '') return text;
  const frequency = FREQUENCY_RUN.exec(text)?.[0];
  if (frequency === undefined) return altitude + text;
  return `${frequency} ${altitude}${text.slice(frequency.length).replace(/^ /, '')}`;
}

function altitudeField(metres: number | undefined): string {
  if (metres === undefined || !Number.isFinite(metres)) return '';
  const feet = Math.round(metres / METRES_PER_FOOT);
  if (feet < -99999 || feet > 999999) return '';
  return feet < 0 ? `/A=-${String(-feet).padStart(5, '0')}` : `/A=${String(feet).padStart(6, '0')}`;
}

function twoDigits(value: number): string {
  return String(value).padStart(2, '0');
}
