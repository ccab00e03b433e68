import type { CourseSpeed, Phg, Position, TelemetryReport } from './packet';
import { METRES_PER_FOOT } from './position';
import { extractTelemetry } from './telemetry';
import { trimWireText } from './wire-text';

/** The fixed-width field that may stand between a position and its comment. */
interface DataExtension {
  readonly courseSpeed?: CourseSpeed;
  readonly phg?: Phg;
  readonly rest: string;
}

/** Degrees that refine a position, away from the equator and the prime meridian. */
interface DaoOffsets {
  readonly latOffset?: number;
  readonly lonOffset?: number;
}

interface CommentFields extends DaoOffsets {
  /** Metres. */
  readonly altitude?: number;
  readonly telemetry?: TelemetryReport;
  readonly comment: string;
}

const EXTENSION_LENGTH = 7;
const COURSE_SPEED = /^([0-9]{3})\/([0-9]{3})/;
const FOUR_DIGITS = /^(PHG|DFS|RNG)([0-9])([0-9])([0-9])([0-9])/;

/** Some senders write six digits behind the minus sign, which can be told from five and a comment only at the end. */
const ALTITUDE = /\/A=(-[0-9]{6}(?=[ \t\r\n]*$)|-[0-9]{5}|[0-9]{6}|[0-9]{1,5}(?![0-9.]))/;
/** The datum letter tells how the two characters behind it refine latitude and longitude. */
const DAO = /!([A-Za-z0-9])([!-{])([!-{])!/;

export function parseDataExtension(text: string): DataExtension {
  const motion = COURSE_SPEED.exec(text);
  if (motion) {
    const course = Number(motion[1]);
    const speed = Number(motion[2]);
    // Gateways of digital voice networks send courses beyond 360° as well.
    const courseSpeed = course > 0 && course <= 360 ? { course, speed } : { speed };
    return { courseSpeed, rest: text.slice(EXTENSION_LENGTH) };
  }
  const digits = FOUR_DIGITS.exec(text);
  if (!digits) return { rest: text };
  const rest = text.slice(EXTENSION_LENGTH);
  const kind = digits[1];
  // A radio range is not kept.
  if (kind === 'RNG') return { rest };
  const power = Number(digits[2]);
  const phg: Phg = {
    power: kind === 'PHG' ? power * power : power,
    height: 10 * 2 ** Number(digits[3]),
    gain: Number(digits[4]),
    directivity: Number(digits[5]) * 45 || null,
  };
  return { phg, rest };
}

/** Takes the altitude, the DAO and telemetry out of a comment, wherever they stand. */
export function parseCommentFields(text: string): CommentFields {
  // Its digits can look like a DAO.
  const report = extractTelemetry(text);
  const ownText = report?.rest ?? text;
  const altitude = ALTITUDE.exec(ownText);
  const withoutAltitude = altitude ? without(ownText, altitude) : ownText;
  const dao = extractDao(withoutAltitude);
  return {
    altitude: altitude ? Number(altitude[1]) * METRES_PER_FOOT : undefined,
    latOffset: dao?.latOffset,
    lonOffset: dao?.lonOffset,
    ...(report && { telemetry: report.telemetry }),
    comment: trimWireText(dao ? dao.rest : withoutAltitude),
  };
}

/** The first DAO in a text and the text without it, or null when there is none. */
export function extractDao(text: string): (DaoOffsets & { readonly rest: string }) | null {
  const match = DAO.exec(text);
  return match && { ...daoOffsets(match[1]!, match[2]!, match[3]!), rest: without(text, match) };
}

export function applyDao(position: Position, { latOffset = 0, lonOffset = 0 }: DaoOffsets): Position {
  if (latOffset === 0 && lonOffset === 0) return position;
  const { latitude, longitude } = position;
  return {
    ...position,
    latitude: awayFromZero(latitude, latOffset, 90),
    longitude: awayFromZero(longitude, lonOffset, 180),
  };
}

function awayFromZero(degrees: number, offset: number, limit: number): number {
  return degrees < 0 ? Math.max(degrees - offset, -limit) : Math.min(degrees + offset, limit);
}

function daoOffsets(datum: string, latitude: string, longitude: string): DaoOffsets {
  const isDigit = (character: string) => character >= '0' && character <= '9';
  if (isDigit(datum)) return {};
  if (datum >= 'a') {
    const minutes = (digit: string) => (digit.charCodeAt(0) - 33) / 9100;
    return { latOffset: minutes(latitude) / 60, lonOffset: minutes(longitude) / 60 };
  }
  if (!isDigit(latitude) || !isDigit(longitude)) return {};
  return { latOffset: Number(latitude) / 1000 / 60, lonOffset: Number(longitude) / 1000 / 60 };
}

function without(text: string, match: RegExpExecArray): string {
  return text.slice(0, match.index) + text.slice(match.index + match[0].length);
}
