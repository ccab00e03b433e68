import { readDecimalWithExponent } from './numbers';
import type { TelemetryDefinition, TelemetryEquation, TelemetryReport } from './packet';
import { decodeBase91 } from './position';

export const ANALOG_CHANNELS = 5;
export const DIGITAL_CHANNELS = 8;

/** Leaves a reading as it is. */
export const IDENTITY_EQUATION: TelemetryEquation = { a: 0, b: 1, c: 0 };

const LABELS = ANALOG_CHANNELS + DIGITAL_CHANNELS;
/**
 * Two digits each for the sequence, up to five readings and the bits. Behind it stand at most a refinement of the position
 * and the two characters that name a device; anything else is a text with bars in it.
 */
const IN_COMMENT = /\|((?:[!-{]{2}){2,7})\|(?=(?:![0-9A-Za-z][!-{]{2}!)?.{0,2}[ \t\r\n]*$)/s;
/** Some trackers send it in front of the comment, behind the altitude. A word between bars is none. */
const BEFORE_COMMENT = /(?<=^ *(?:\/A=-?[0-9]{5,6})?)\|(?!\w+\|)((?:[!-{]{2}){2,7})\|/;
const DEFINITION = /^(PARM|UNIT|EQNS|BITS)\./i;

/** Reads a message that tells what a station's telemetry means, or gives null for any other text. */
export function parseTelemetryDefinition(message: string): TelemetryDefinition | null {
  const text = message.trim();
  const keyword = DEFINITION.exec(text)?.[1]?.toUpperCase();
  if (!keyword) return null;
  const list = text.slice(keyword.length + 1);
  switch (keyword) {
    case 'PARM':
      return { kind: 'PARM', names: readLabels(list) };
    case 'UNIT':
      return { kind: 'UNIT', units: readLabels(list) };
    case 'EQNS':
      return { kind: 'EQNS', equations: readEquations(list) };
    default:
      return readBits(list);
  }
}

/** The report that some trackers hide in the comment of a position, and the comment without it; null for no report. */
export function extractTelemetry(text: string): { readonly telemetry: TelemetryReport; readonly rest: string } | null {
  const match = IN_COMMENT.exec(text) ?? BEFORE_COMMENT.exec(text);
  if (!match) return null;
  const [sequence, ...readings] = match[1]!.match(/../g)!.map((pair) => decodeBase91(pair)!);
  const bits = readings[ANALOG_CHANNELS];
  const telemetry = {
    sequence: sequence!,
    analog: readings.slice(0, ANALOG_CHANNELS),
    digital: bits === undefined ? [] : Array.from({ length: DIGITAL_CHANNELS }, (_, bit) => ((bits >> bit) & 1) === 1),
  };
  return { telemetry, rest: text.slice(0, match.index) + text.slice(match.index + match[0].length) };
}

/** The value behind a raw reading, or null when there is none. */
export function applyEquation(raw: number, equation: TelemetryEquation = IDENTITY_EQUATION): number | null {
  const value = equation.a * raw * raw + equation.b * raw + equation.c;
  return Number.isFinite(raw) && Number.isFinite(value) ? value : null;
}

function readLabels(list: string): (string | null)[] {
  const entries = list.split(',', LABELS);
  return Array.from({ length: LABELS }, (_, index) => entries[index]?.trim() || null);
}

function readEquations(list: string): TelemetryEquation[] {
  const numbers = list.split(',', 3 * ANALOG_CHANNELS).map(readDecimalWithExponent);
  return Array.from({ length: ANALOG_CHANNELS }, (_, channel) => {
    const [a, b, c] = numbers.slice(3 * channel, 3 * channel + 3);
    return a == null || b == null || c == null ? IDENTITY_EQUATION : { a, b, c };
  });
}

function readBits(list: string): TelemetryDefinition {
  const comma = list.indexOf(',');
  const bits = (comma < 0 ? list : list.slice(0, comma)).trim();
  const projectTitle = comma < 0 ? '' : list.slice(comma + 1).trim();
  const bitSense = Array.from({ length: DIGITAL_CHANNELS }, (_, index) => bits[index] === '1');
  return projectTitle ? { kind: 'BITS', bitSense, projectTitle } : { kind: 'BITS', bitSense };
}
