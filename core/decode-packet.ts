import type { Callsign } from './callsign';
import { applyDao, parseCommentFields, parseDataExtension } from './comment';
import type { Frame } from './frame';
import { parseMessage } from './message';
import { isMicE, parseMicE } from './mic-e';
import { parseNmea } from './nmea';
import { readDecimalWithExponent, readInteger } from './numbers';
import type { CourseSpeed, Packet } from './packet';
import { type ParsedPosition, parsePosition } from './position';
import { ANALOG_CHANNELS, DIGITAL_CHANNELS } from './telemetry';
import { type ParsedTimestamp, parseTimestamp } from './timestamp';
import { parseTnc2 } from './tnc2';
import { compressedWind, parseWeather } from './weather';
import { decodeWireText, trimWireText } from './wire-text';

/** What a reader finds in a payload. */
type Content = Omit<Packet, 'frame' | 'dataTypeId' | 'errors' | 'forwardedBy'>;

/** Adds the problems it meets to `errors`. */
type Reader = (payload: string, errors: string[], now: number) => Content;

const WEATHER_SYMBOL = '_';
const SHORTEST_OBJECT = 18;
const LONGEST_ITEM_NAME = 9;
const SHORT_STAMP_LENGTH = 7;
const LONG_STAMP_LENGTH = 8;

/** By the first character of the payload. */
const READERS: ReadonlyMap<string, Reader> = new Map<string, Reader>([
  ['!', readPosition],
  ['=', readPosition],
  ['/', readPositionWithTimestamp],
  ['@', readPositionWithTimestamp],
  [':', readMessage],
  ['>', readStatus],
  ['$', readNmea],
  [';', readObject],
  [')', readItem],
  ['_', readWeatherReport],
  ['T', readTelemetry],
  ['<', (payload) => ({ type: 'capabilities', comment: decodeWireText(trimWireText(payload.slice(1))) })],
  ['?', (payload) => ({ type: 'query', comment: decodeWireText(trimWireText(payload.slice(1))) })],
  ['{', (payload) => ({ type: 'user-defined', comment: decodeWireText(payload.slice(1)) })],
]);

/**
 * Decodes whatever a frame holds. `now` is when it was received, in milliseconds since the epoch; timestamps that leave
 * out the date are placed near it.
 */
export function parsePacket(frame: Frame, now: number = Date.now()): Packet {
  const errors: string[] = [];
  let innermost = frame;
  let forwardedBy: Callsign | undefined;
  // The sender decides how often a packet is wrapped into another, hence no recursion.
  while (innermost.payload.startsWith('}')) {
    const inner = parseTnc2(innermost.payload.slice(1));
    if (!inner.ok) {
      errors.push(`unparseable third-party payload: ${inner.error}`);
      return { type: 'third-party', frame: innermost, dataTypeId: '}', errors, forwardedBy };
    }
    forwardedBy = frame.source;
    innermost = inner.value.frame;
  }
  const content = dispatchPacket(innermost, errors, now);
  return { ...content, frame: innermost, dataTypeId: innermost.payload.slice(0, 1), errors, forwardedBy };
}

/** Decodes a TNC2 line, or gives null when it is no frame. */
export function parseLine(line: string, now?: number): Packet | null {
  const result = parseTnc2(line);
  return result.ok ? parsePacket(result.value.frame, now) : null;
}

function dispatchPacket(frame: Frame, errors: string[], now: number): Content {
  const { payload } = frame;
  if (isMicE(payload)) return readMicE(frame, errors);
  const identifier = payload.slice(0, 1);
  const read = READERS.get(identifier);
  return read ? read(payload, errors, now) : unknown(errors, `unrecognised data type identifier "${identifier}"`);
}

function unknown(errors: string[], error: string): Content {
  errors.push(error);
  return { type: 'unknown' };
}

function readMicE(frame: Frame, errors: string[]): Content {
  const report = parseMicE(frame);
  if (!report) return unknown(errors, 'malformed Mic-E packet');
  const { position, courseSpeed, status, comment } = report;
  return { type: 'position', position, courseSpeed, micEStatus: status, comment: decodeWireText(comment) };
}

function readPosition(payload: string, errors: string[]): Content {
  const parsed = parsePosition(payload.slice(1));
  return parsed ? finishPositionPacket(parsed) : unknown(errors, 'unparseable position');
}

function readPositionWithTimestamp(payload: string, errors: string[], now: number): Content {
  const text = payload.slice(1);
  const stamp = parseTimestamp(text, now);
  if (!stamp) errors.push('unparseable timestamp');
  const timestamp = stamp?.date;
  const parsed = parsePosition(afterTimestamp(text, stamp));
  if (!parsed) return { ...unknown(errors, 'unparseable position'), timestamp };
  return finishPositionPacket(parsed, { timestamp });
}

function readObject(payload: string, errors: string[], now: number): Content {
  if (payload.length < SHORTEST_OBJECT) return unknown(errors, 'object report too short');
  const name = decodeWireText(trimWireText(payload.slice(1, 10)));
  const state = payload[10]!;
  if (state !== '*' && state !== '_') errors.push(`unexpected object state character "${state}"`);
  const identity = { type: 'object', name, live: state === '*' } as const;
  const text = payload.slice(11);
  const stamp = parseTimestamp(text, now);
  const parsed = parsePosition(afterTimestamp(text, stamp));
  if (parsed) return finishPositionPacket(parsed, { ...identity, timestamp: stamp?.date });
  errors.push('unparseable object position');
  return identity;
}

function readItem(payload: string, errors: string[]): Content {
  const nameLength = payload.slice(1, LONGEST_ITEM_NAME + 2).search(/[!_]/);
  if (nameLength < 0) return unknown(errors, 'item report missing name delimiter');
  const name = decodeWireText(trimWireText(payload.slice(1, 1 + nameLength)));
  const identity = { type: 'item', name, live: payload[1 + nameLength] === '!' } as const;
  const parsed = parsePosition(payload.slice(2 + nameLength));
  if (parsed) return finishPositionPacket(parsed, identity);
  errors.push('unparseable item position');
  return identity;
}

/** A timestamp that no clock could show still takes up its place in front of the position. */
function afterTimestamp(text: string, stamp: ParsedTimestamp | null): string {
  return text.slice(stamp?.length ?? (/^[0-9]{6}[zh/]/.test(text) ? SHORT_STAMP_LENGTH : 0));
}

/** Completes a packet with what stands behind its position. */
function finishPositionPacket(
  parsed: ParsedPosition,
  known: {
    readonly type?: 'object' | 'item';
    readonly name?: string;
    readonly live?: boolean;
    readonly timestamp?: number;
  } = {},
): Content {
  const isWeather = parsed.position.symbol.code === WEATHER_SYMBOL;
  const extension = parseDataExtension(parsed.rest);
  const report = isWeather ? parseWeather(parsed.rest) : undefined;
  const { altitude = parsed.courseSpeed?.altitude, comment, ...dao } = parseCommentFields((report ?? extension).rest);
  const motion = isWeather ? undefined : merged(extension.courseSpeed, parsed.courseSpeed);
  return {
    type: isWeather ? 'weather' : 'position',
    position: applyDao(parsed.position, dao),
    courseSpeed: merged(motion, altitude === undefined ? undefined : { altitude }),
    phg: extension.phg,
    weather: report && { ...compressedWind(parsed.courseSpeed), ...report.weather },
    comment: decodeWireText(comment),
    ...known,
  };
}

/** The second record's values go before those of the first. */
function merged(first: CourseSpeed | undefined, second: CourseSpeed | undefined): CourseSpeed | undefined {
  return first && second ? { ...first, ...second } : (first ?? second);
}

function readWeatherReport(payload: string, errors: string[], now: number): Content {
  const stamp = parseTimestamp(payload.slice(1, 1 + LONG_STAMP_LENGTH), now);
  if (!stamp) errors.push('unparseable weather timestamp');
  const { weather, rest } = parseWeather(payload.slice(1 + (stamp?.length ?? LONG_STAMP_LENGTH)));
  return { type: 'weather', timestamp: stamp?.date, weather, comment: decodeWireText(rest) };
}

function readStatus(payload: string, errors: string[], now: number): Content {
  const text = payload.slice(1);
  if (!/^[0-9]{6}z/.test(text)) return { type: 'status', status: decodeWireText(trimWireText(text)) };
  const stamp = parseTimestamp(text, now);
  if (!stamp) errors.push('unparseable status timestamp');
  const status = decodeWireText(trimWireText(text.slice(SHORT_STAMP_LENGTH)));
  return { type: 'status', timestamp: stamp?.date, status };
}

function readMessage(payload: string, errors: string[]): Content {
  const { message, errors: problems, definition } = parseMessage(payload);
  errors.push(...problems);
  return message ? { type: 'message', message, telemetryDefinition: definition } : { type: 'unknown' };
}

function readNmea(payload: string, errors: string[], now: number): Content {
  const result = parseNmea(payload, now);
  if (!result.ok) return unknown(errors, result.error);
  const { position, courseSpeed, timestamp } = result;
  return { type: 'position', position, courseSpeed, timestamp };
}

function readTelemetry(payload: string, errors: string[]): Content {
  const fields = payload.replace(/^T#?/, '').split(',', ANALOG_CHANNELS + 2);
  const analog = fields.slice(1, 1 + ANALOG_CHANNELS).map(readDecimalWithExponent);
  const readings = analog.filter((value) => value !== null).length;
  if (readings < ANALOG_CHANNELS) {
    errors.push(`telemetry has ${readings} analogue channels, expected ${ANALOG_CHANNELS}`);
  }
  const bits = fields[ANALOG_CHANNELS + 1]?.slice(0, DIGITAL_CHANNELS) ?? '';
  const digital = Array.from(bits, (bit) => bit === '1');
  return { type: 'telemetry', telemetry: { sequence: readInteger(fields[0]!) ?? -1, analog, digital } };
}
