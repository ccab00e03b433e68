/*
 * Turns a frame's payload into a packet record. The parser peels off third-party wrappers, then
 * picks one reader by the Mic-E check or the payload's first character, and that reader fills the
 * shared draft in place. Readers report trouble by adding to the draft's errors, so a payload that
 * cannot be read still gives a packet, with type "unknown" unless a reader set another. Readers of
 * plain, timestamped, object and item positions meet in one finishing step, which also sorts out
 * weather, motion, altitude and telemetry.
 */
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

/** A packet under way. */
type Draft = { -readonly [K in keyof Packet]: Packet[K] } & { readonly errors: string[] };

/** Fills in what it finds in the payload. */
type Reader = (packet: Draft, payload: string, now: number) => void;

const WEATHER_SYMBOL = '_';
/**
 * Name and state character end at index 10, so 18 characters leave room for at least a
 * seven-character timestamp from index 11 on.
 */
const SHORTEST_OBJECT = 18;
const LONGEST_ITEM_NAME = 9;
/**
 * Six digits and one letter or slash, as in "092345z".
 */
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
  ['<', readCapabilities],
  ['?', readQuery],
  ['{', readUserDefined],
]);

/**
 * Decodes whatever a frame holds. `now` is when it was received, in milliseconds since the epoch; timestamps that leave
 * out the date are placed near it.
 */
export function parsePacket(frame: Frame, now: number = Date.now()): Packet {
  let packet = newDraft(frame);
  // The sender decides how often a packet is wrapped into another, hence no recursion.
  while (packet.dataTypeId === '}') {
    // The slice takes off the "}"; what follows must be a complete TNC2 line of its own.
    const inner = parseTnc2(packet.frame.payload.slice(1));
    if (!inner.ok) {
      packet.type = 'third-party';
      packet.errors.push(`unparseable third-party payload: ${inner.error}`);
      return packet;
    }
    // The fresh draft drops everything known about the wrapper. forwardedBy is taken from the
    // outermost frame, so when A wraps B and B wraps C, the result holds C's frame and names A.
    packet = newDraft(inner.value.frame);
    packet.forwardedBy = frame.source;
  }
  dispatchPacket(packet, now);
  return packet;
}

/** Decodes a TNC2 line, or gives null when it is no frame. */
export function parseLine(line: string, now?: number): Packet | null {
  const result = parseTnc2(line);
  // An undefined `now` makes parsePacket fall back to the current time.
  return result.ok ? parsePacket(result.value.frame, now) : null;
}

function newDraft(frame: Frame): Draft {
  // An empty payload gives an empty dataTypeId, which is no key of READERS.
  return { type: 'unknown', frame, dataTypeId: frame.payload.slice(0, 1), errors: [] };
}

function dispatchPacket(packet: Draft, now: number): void {
  // The Mic-E check comes before the table, so a payload that it accepts goes to readMicE whatever
  // its first character is.
  const read = isMicE(packet.frame.payload) ? readMicE : READERS.get(packet.dataTypeId);
  if (read) read(packet, packet.frame.payload, now);
  else packet.errors.push(`unrecognised data type identifier "${packet.dataTypeId}"`);
}

function readPosition(packet: Draft, payload: string): void {
  const parsed = parsePosition(payload.slice(1));
  if (parsed) finishPositionPacket(packet, parsed);
  else packet.errors.push('unparseable position');
}

function readPositionWithTimestamp(packet: Draft, payload: string, now: number): void {
  const text = payload.slice(1);
  const stamp = parseTimestamp(text, now);
  // A bad timestamp is noted but does not stop the reader, since the position behind it may still
  // be good. A stamp can also be read without yielding a date; its length then still counts.
  if (!stamp) packet.errors.push('unparseable timestamp');
  if (stamp?.date !== undefined) packet.timestamp = stamp.date;
  const parsed = parsePosition(afterTimestamp(text, stamp));
  if (parsed) finishPositionPacket(packet, parsed);
  else packet.errors.push('unparseable position');
}

function readObject(packet: Draft, payload: string, now: number): void {
  if (payload.length < SHORTEST_OBJECT) {
    packet.errors.push('object report too short');
    return;
  }
  const state = payload[10]!;
  // An unexpected state is only noted. The object is then not live, because just "*" makes it so.
  if (state !== '*' && state !== '_') packet.errors.push(`unexpected object state character "${state}"`);
  packet.name = decodeWireText(trimWireText(payload.slice(1, 10)));
  packet.live = state === '*';
  const text = payload.slice(11);
  const stamp = parseTimestamp(text, now);
  const parsed = parsePosition(afterTimestamp(text, stamp));
  if (parsed) {
    if (stamp?.date !== undefined) packet.timestamp = stamp.date;
    finishPositionPacket(packet, parsed);
  } else {
    packet.errors.push('unparseable object position');
  }
  // Has to come after finishPositionPacket, which sets "position" or "weather". An object with the
  // weather symbol thus stays an object but keeps its weather values, and one with an unreadable
  // position is still an object.
  packet.type = 'object';
}

function readItem(packet: Draft, payload: string): void {
  // Searches ten characters, a name of up to nine and its delimiter. For ")AB!" the search gives
  // 2, so nameEnd is 3 and the name is "AB". Without a delimiter the search gives -1 and nameEnd
  // becomes 0.
  const nameEnd = 1 + payload.slice(1, LONGEST_ITEM_NAME + 2).search(/[!_]/);
  if (nameEnd === 0) {
    packet.errors.push('item report missing name delimiter');
    return;
  }
  packet.name = decodeWireText(trimWireText(payload.slice(1, nameEnd)));
  packet.live = payload[nameEnd] === '!';
  const parsed = parsePosition(payload.slice(nameEnd + 1));
  if (parsed) finishPositionPacket(packet, parsed);
  else packet.errors.push('unparseable item position');
  packet.type = 'item';
}

/** A timestamp that no clock could show still takes up its place in front of the position. */
function afterTimestamp(text: string, stamp: ParsedTimestamp | null): string {
  // "999999z" has the shape of a timestamp, so its seven characters are skipped even when it could
  // not be parsed. Text without that shape is read as a position from its first character.
  return text.slice(stamp?.length ?? (/^[0-9]{6}[zh/]/.test(text) ? SHORT_STAMP_LENGTH : 0));
}

/** Fills in a position and what stands behind it. */
function finishPositionPacket(packet: Draft, parsed: ParsedPosition): void {
  const isWeather = parsed.position.symbol.code === WEATHER_SYMBOL;
  const extension = parseDataExtension(parsed.rest);
  const report = isWeather ? parseWeather(parsed.rest) : null;
  // Comment fields are looked for only in what the weather or extension parser left over, so
  // characters already used are not read twice.
  const fields = parseCommentFields((report ?? extension).rest);
  packet.type = isWeather ? 'weather' : 'position';
  packet.position = applyDao(parsed.position, fields);

  // In a weather packet these values describe wind, not movement; compressedWind takes them below.
  // Otherwise the position's own values win over those of the extension.
  const motion = isWeather ? undefined : merged(extension.courseSpeed, parsed.courseSpeed);
  const altitude = fields.altitude ?? parsed.courseSpeed?.altitude;
  // An altitude from the comment comes before one from the position. Merging in an object with an
  // undefined altitude would give courseSpeed to packets that have none, hence the check.
  const courseSpeed = merged(motion, altitude === undefined ? undefined : { altitude });
  if (courseSpeed) packet.courseSpeed = courseSpeed;
  if (extension.phg) packet.phg = extension.phg;
  // Values written out in the report replace the wind from the compressed position.
  if (report) packet.weather = { ...compressedWind(parsed.courseSpeed), ...report.weather };
  if (fields.telemetry) packet.telemetry = fields.telemetry;
  packet.comment = decodeWireText(fields.comment);
}

/** The second record's values go before those of the first. */
function merged(first: CourseSpeed | undefined, second: CourseSpeed | undefined): CourseSpeed | undefined {
  return first && second ? { ...first, ...second } : (first ?? second);
}

function readMicE(packet: Draft): void {
  // Takes the whole frame, as Mic-E keeps part of the position in the destination address.
  const report = parseMicE(packet.frame);
  if (!report) {
    packet.errors.push('malformed Mic-E packet');
    return;
  }
  packet.type = 'position';
  packet.position = report.position;
  packet.courseSpeed = report.courseSpeed;
  packet.micEStatus = report.status;
  if (report.telemetry) packet.telemetry = report.telemetry;
  packet.comment = decodeWireText(report.comment);
}

function readNmea(packet: Draft, payload: string, now: number): void {
  const result = parseNmea(payload, now);
  if (!result.ok) {
    packet.errors.push(result.error);
    return;
  }
  packet.type = 'position';
  packet.position = result.position;
  if (result.courseSpeed) packet.courseSpeed = result.courseSpeed;
  if (result.timestamp !== undefined) packet.timestamp = result.timestamp;
}

function readWeatherReport(packet: Draft, payload: string, now: number): void {
  const stamp = parseTimestamp(payload.slice(1, 1 + LONG_STAMP_LENGTH), now);
  if (!stamp) packet.errors.push('unparseable weather timestamp');
  if (stamp?.date !== undefined) packet.timestamp = stamp.date;
  // When the timestamp cannot be read, eight characters are skipped all the same, so the weather
  // is read from index 9.
  const { weather, rest } = parseWeather(payload.slice(1 + (stamp?.length ?? LONG_STAMP_LENGTH)));
  packet.type = 'weather';
  packet.weather = weather;
  packet.comment = decodeWireText(rest);
}

function readStatus(packet: Draft, payload: string, now: number): void {
  packet.type = 'status';
  let text = payload.slice(1);
  // Only the form ending in "z" counts as a timestamp; other digits at the start belong to the
  // status. An unreadable one is cut off too, so "999999zNet" leaves "Net".
  if (/^[0-9]{6}z/.test(text)) {
    const stamp = parseTimestamp(text, now);
    if (!stamp) packet.errors.push('unparseable status timestamp');
    if (stamp?.date !== undefined) packet.timestamp = stamp.date;
    text = text.slice(SHORT_STAMP_LENGTH);
  }
  packet.status = decodeWireText(trimWireText(text));
}

function readMessage(packet: Draft, payload: string): void {
  const { message, errors, definition } = parseMessage(payload);
  // Errors are kept before the early return, so a payload without a message still tells why.
  packet.errors.push(...errors);
  if (!message) return;
  packet.type = 'message';
  packet.message = message;
  if (definition) packet.telemetryDefinition = definition;
}

function readTelemetry(packet: Draft, payload: string): void {
  // Senders that have no sequence write "MIC" in its place, some of them without a comma behind it.
  const report = payload.replace(/^T#?/, '').replace(/^MIC(?=[0-9])/, 'MIC,');
  // Room for the sequence, the analogue values and the digital bits; fields beyond these are
  // dropped.
  const fields = report.split(',', ANALOG_CHANNELS + 2);
  const analog = fields.slice(1, 1 + ANALOG_CHANNELS).map(readDecimalWithExponent);
  // Values that are missing and values that cannot be read both lower the count. Unreadable ones
  // stay in the list as null, so later channels keep their index.
  const readings = analog.filter((value) => value !== null).length;
  if (readings < ANALOG_CHANNELS) {
    packet.errors.push(`telemetry has ${readings} analogue channels, expected ${ANALOG_CHANNELS}`);
  }
  // Cuts off text that follows the bits in the same field. Without that field the digital list is
  // empty.
  const bits = fields[ANALOG_CHANNELS + 1]?.slice(0, DIGITAL_CHANNELS) ?? '';
  packet.type = 'telemetry';
  packet.telemetry = {
    sequence: readInteger(fields[0]!) ?? -1,
    analog,
    digital: Array.from(bits, (bit) => bit === '1'),
  };
}

function readCapabilities(packet: Draft, payload: string): void {
  packet.type = 'capabilities';
  packet.comment = decodeWireText(trimWireText(payload.slice(1)));
}

function readQuery(packet: Draft, payload: string): void {
  packet.type = 'query';
  packet.comment = decodeWireText(trimWireText(payload.slice(1)));
}

function readUserDefined(packet: Draft, payload: string): void {
  packet.type = 'user-defined';
  // Not trimmed, unlike capabilities and queries, so blanks at the ends reach the decoder.
  packet.comment = decodeWireText(payload.slice(1));
}
