/*
 * Turns a parsed packet into labelled, translated rows. The fuller variant walks the parts of the
 * packet in a fixed order, which is the order on screen, and tags each row with its subject; the
 * plain variant runs it without telemetry definitions and then strips the tags. Weather and
 * telemetry rows come from their own helpers and are merged in at their place. Measures are
 * formatted by the unit set that the caller passes, and texts come from a plain function rather
 * than a hook, so tests can call this without a component.
 */
import { METRES_PER_FOOT, type Packet, type Phg } from '../../core';
import type { UnitSet } from '../../foundation/locale/format-measure';
import { t } from '../../foundation/locale/language';
import type { TelemetryDefinitionSet } from '../../storage';
import { symbolLabel } from '../../ui/symbols';
import { telemetryDefinitionValue, telemetryRows } from './telemetry-rows';
import { weatherRows } from './weather-rows';

export interface DecodedRow {
  readonly label: string;
  readonly value: string;
  /** Explains the value. */
  readonly note?: string;
}

/** What a row is about, for screens that colour rows, link them or explain more. */
export type DecodedField =
  | 'type'
  | 'name'
  | 'micE'
  | 'addressee'
  | 'text'
  | 'msgId'
  | 'defines'
  | 'timestamp'
  | 'symbol'
  | 'position'
  | 'course'
  | 'altitude'
  | 'phg'
  | 'weather'
  | 'telemetry'
  | 'reading'
  | 'status'
  | 'comment';

/**
 * Lets callers branch on the subject, since the label changes with the language.
 */
export interface FieldRow extends DecodedRow {
  readonly field: DecodedField;
}

/** What a packet says, as far as the packet alone tells. */
export function decodedRows(packet: Packet, units: UnitSet): readonly DecodedRow[] {
  // The Mic-E status exists only in the tagged rows. No definitions are passed, so telemetry
  // channels keep their numbers here.
  return fieldRows(packet, units)
    .filter(({ field }) => field !== 'micE')
    .map(({ field: _, ...row }) => row);
}

/** The same with the subject of each row, and its readings by the names that their station gives them. */
export function fieldRows(
  packet: Packet,
  units: UnitSet,
  definitions: TelemetryDefinitionSet | null = null,
): readonly FieldRow[] {
  const rows: FieldRow[] = [];
  // Skips an undefined or empty value, so optional parts of a packet can be passed without a
  // check. A formatted zero such as "0" is a non-empty string and stays.
  const add = (field: DecodedField, label: string, value: string | undefined, note?: string) => {
    if (value) rows.push({ field, label, value, note });
  };
  const { type, name, message, telemetryDefinition, timestamp, position, courseSpeed, phg, weather, telemetry } =
    packet;

  add('type', t('packetDetail.field.type'), t('packetDetail.typeValue', { type, id: packet.dataTypeId }));
  if (type === 'object' || type === 'item') {
    // Only an explicit false marks the object as killed; a packet that doesn't tell gets no note.
    add(
      'name',
      t(`packetDetail.field.${type}`),
      name,
      packet.live === false ? t('packetDetail.note.killed') : undefined,
    );
  }
  add('micE', t('packetDetail.field.micE'), packet.micEStatus);
  if (message) {
    const { addressee, text, messageId } = message;
    add('addressee', t('packetDetail.field.addressee'), addressee);
    add('text', t('packetDetail.field.text'), text);
    add('msgId', t('packetDetail.field.msgId'), messageId, t('packetDetail.note.msgId'));
    // The labels belong to the addressee, which is why the definition is read inside the message
    // and the note names that callsign.
    if (telemetryDefinition) {
      const note = t('packetDetail.note.defines', { callsign: addressee });
      add('defines', t('packetDetail.field.defines'), telemetryDefinitionValue(telemetryDefinition), note);
    }
  }
  // Compared with undefined rather than tested for truth, because 0 is a valid time.
  add('timestamp', t('packetDetail.field.timestamp'), timestamp === undefined ? undefined : utcText(timestamp));
  if (position) {
    const { latitude, longitude, symbol } = position;
    add('symbol', t('packetDetail.field.symbol'), symbol.table + symbol.code, symbolLabel(symbol.table, symbol.code));
    add('position', t('packetDetail.field.position'), `${latitude.toFixed(5)}, ${longitude.toFixed(5)}`);
  }
  if (courseSpeed) {
    const { course, speed, altitude } = courseSpeed;
    // Testing for undefined keeps a course of 0 and a speed of 0. With neither present the joined
    // text is empty and the row is dropped.
    const motion = [course !== undefined && `${course}°`, speed !== undefined && units.speed(speed)];
    add('course', t('packetDetail.field.course'), motion.filter(Boolean).join(' · '));
    add('altitude', t('packetDetail.field.altitude'), altitude === undefined ? undefined : units.altitude(altitude));
  }
  if (phg) add('phg', 'PHG', phgValue(phg, units));
  // These rows are pushed directly, so the check for empty values above doesn't apply to them.
  if (weather) for (const row of weatherRows(weather, units)) rows.push({ field: 'weather', ...row });
  if (telemetry) {
    const { sequence } = telemetry;
    add('telemetry', t('packetDetail.field.telemetry'), t('packetDetail.telemetrySeq', { sequence }));
    for (const row of telemetryRows(telemetry, definitions)) rows.push({ field: 'reading', ...row });
  }
  add('status', t('packetDetail.field.status'), packet.status);
  add('comment', t('packetDetail.field.comment'), packet.comment);
  return rows;
}

/**
 * The height is in feet while the unit set formats altitudes from metres, hence the conversion: 20
 * ft goes in as about 6.1 m. A null directivity means that the antenna favours no direction.
 */
function phgValue({ power, height, gain, directivity }: Phg, units: UnitSet): string {
  const direction =
    directivity === null ? t('packetDetail.phg.omni') : t('packetDetail.phg.directional', { degrees: directivity });
  return t('packetDetail.phgValue', { power, height: units.altitude(height * METRES_PER_FOOT), gain, direction });
}

/**
 * Cuts the ISO text after the minutes, so "2024-05-01T13:45:00.000Z" becomes "2024-05-01 13:45
 * UTC". An invalid time makes toISOString throw.
 */
function utcText(time: number): string {
  return `${new Date(time).toISOString().slice(0, 16).replace('T', ' ')} UTC`;
}
