/*
 * Builds the inspector's list of fields from two sources: what the log stored about a packet and
 * what the parser made of its line. Source, destination, path and type come from the stored packet
 * and lead the list, so they appear even when nothing could be decoded. The decoded rows follow,
 * each given a colour and, depending on its subject, a link, an alert or a note. Units, sending
 * device, telemetry definitions and our own place are all passed in, so the functions keep no
 * state and run without a screen.
 */
import type { DeviceInfo, Packet, Position } from '../../core';
import { formatCallsign, pathHops } from '../../core';
import { distanceKm, type LatLon } from '../../foundation/great-circle';
import { bearingLabel, type UnitSet } from '../../foundation/locale/format-measure';
import { t } from '../../foundation/locale/language';
import type { StoredPacket, TelemetryDefinitionSet } from '../../storage';
import { ambiguityCentre } from '../beacon/ambiguity';
import { deviceName } from '../stations/device-label';
import { type DecodedField, type DecodedRow, type FieldRow, fieldRows } from './decoded-rows';

/** The theme's colour for a part of a packet. */
type Swatch = 'fieldSource' | 'fieldDest' | 'fieldPath' | 'fieldMsgId' | 'fieldAddressee';

export interface PacketField extends DecodedRow {
  readonly swatch: Swatch;
  /** The value names something that has a page. */
  readonly link?: 'station' | 'object';
  /**
   * Makes the screen show the value in its failure style.
   */
  readonly alert?: boolean;
}

interface FieldsAbout {
  readonly units: UnitSet;
  readonly formatTime: (time: number) => string;
  /** What sent the packet, where that is known, and whether its comment told. */
  readonly device: { readonly info: DeviceInfo; readonly fromComment: boolean } | null;
  /** Null when the station has never said what its telemetry means; undefined until that is known. */
  readonly definitions: TelemetryDefinitionSet | null | undefined;
  /** Where we are, unless the packet is our own. */
  readonly from: LatLon | null;
}

/** Everything that can be said about a logged packet, with what explains it. */
export function packetFields(packet: StoredPacket, decoded: Packet | null, about: FieldsAbout): readonly PacketField[] {
  const { source, destination, path, qConstruct, igate, type, dataTypeId } = packet;
  const fields: PacketField[] = [
    { label: t('packetDetail.field.source'), value: source, link: 'station', swatch: 'fieldSource' },
  ];
  // A relayed packet keeps its original sender as source, and the station that passed it on gets a
  // field of its own.
  if (decoded?.forwardedBy) {
    fields.push({
      label: t('packetDetail.field.relayedBy'),
      value: formatCallsign(decoded.forwardedBy),
      note: t('packetDetail.note.relayedBy'),
      link: 'station',
      swatch: 'fieldSource',
    });
  }
  fields.push({ label: 'TOCALL', value: destination, note: tocallNote(decoded, about), swatch: 'fieldDest' });
  // A packet without a path gets no path field, and so no note about repeating either.
  if (path !== '') {
    // Puts the stored parts back together as on the line: "Q0DIGI*,WIDE2-1", "qAR" and "Q0GATE"
    // give "Q0DIGI*,WIDE2-1,qAR,Q0GATE". Null parts are left out.
    const value = [path, qConstruct, igate].filter(Boolean).join(',');
    fields.push({ label: t('packetDetail.field.path'), value, note: pathNote(packet), swatch: 'fieldPath' });
  }
  fields.push({
    label: t('packetDetail.field.type'),
    value: t('packetDetail.typeValue', { type, id: dataTypeId }),
    swatch: 'fieldMsgId',
  });
  // Definitions that are still being looked up count as none here, so channels show their numbers
  // until the names arrive.
  const rows = decoded ? fieldRows(decoded, about.units, about.definitions ?? null) : [];
  // The type is already in the list from the stored packet, so the decoded one is skipped to avoid
  // showing it twice.
  for (const row of rows) if (row.field !== 'type') fields.push(asField(row, packet, decoded, about));
  return fields;
}

/**
 * Typed as a full record, so the compiler rejects a new subject that has no colour.
 */
const SWATCHES: Readonly<Record<DecodedField, Swatch>> = {
  type: 'fieldMsgId',
  name: 'fieldSource',
  micE: 'fieldDest',
  addressee: 'fieldAddressee',
  text: 'fieldAddressee',
  msgId: 'fieldMsgId',
  defines: 'fieldMsgId',
  timestamp: 'fieldMsgId',
  symbol: 'fieldSource',
  position: 'fieldPath',
  course: 'fieldPath',
  altitude: 'fieldPath',
  phg: 'fieldPath',
  weather: 'fieldAddressee',
  telemetry: 'fieldMsgId',
  reading: 'fieldMsgId',
  status: 'fieldAddressee',
  comment: 'fieldAddressee',
};

/**
 * Relies on fieldRows making a row only when the packet has that part, which leaves the fallbacks
 * for absent parts below as a matter of types.
 */
function asField(
  { field, ...row }: FieldRow,
  { source }: StoredPacket,
  decoded: Packet | null,
  { formatTime, definitions, units, from }: FieldsAbout,
): PacketField {
  const swatch = SWATCHES[field];
  switch (field) {
    case 'name':
      return { ...row, swatch, link: 'object' };
    case 'addressee':
      return { ...row, swatch, link: 'station' };
    case 'micE':
      // Compares with the parser's own wording, not a translated text, so both must change
      // together.
      return { ...row, swatch, alert: decoded?.micEStatus === 'Emergency' };
    case 'timestamp':
      // Replaces the UTC text of the row with the time as the caller's clock formats it.
      return { ...row, swatch, value: formatTime(decoded?.timestamp ?? 0), note: t('packetDetail.note.timestamp') };
    case 'position':
      return { ...row, swatch, note: decoded?.position && positionNote(decoded.position, from, units) };
    case 'telemetry':
      // Only null, a station known to have no definitions, earns the note. Undefined means the
      // answer is pending, and a note then might vanish a moment later.
      return definitions === null
        ? { ...row, swatch, note: t('packetDetail.note.telemetryUnlabelled', { callsign: source }) }
        : { ...row, swatch };
    default:
      return { ...row, swatch };
  }
}

/**
 * Without a known device the note explains in general what the destination is for, with other
 * words for Mic-E.
 */
function tocallNote(decoded: Packet | null, { device }: FieldsAbout): string {
  if (!device) return t(decoded?.micEStatus ? 'packetDetail.note.tocallMicE' : 'packetDetail.note.tocall');
  const { info, fromComment } = device;
  // The set drops a repeated text, so a device whose name equals its class name isn't named twice.
  const parts = new Set([deviceName(info), info.className, fromComment && t('packetDetail.note.idFromComment')]);
  return [...parts].filter(Boolean).join(' · ');
}

function pathNote({ path, digipeated, igate }: StoredPacket): string | undefined {
  // The mark of "TCPIP*" only says that the packet began on the internet.
  const isRepeated = pathHops(path).some(({ kind }) => kind === 'used');
  // A packet can count as digipeated while no hop is marked as used, as with "TCPIP*,qAC,T2FAKE";
  // then nothing is claimed.
  if (digipeated) return isRepeated ? t('packetDetail.note.digipeated') : undefined;
  return igate ? t('packetDetail.note.notDigipeatedGated', { igate }) : t('packetDetail.note.notDigipeated');
}

function positionNote(position: Position, from: LatLon | null, units: UnitSet): string {
  // A position with withheld digits covers an area, so distance and bearing are taken to the
  // centre of it.
  const centre = ambiguityCentre(position);
  const withheld = position.ambiguity > 0 && t('packetDetail.note.ambiguity', { count: position.ambiguity });
  const distance = from && units.distance(distanceKm(from, centre));
  const away =
    from && t('packetDetail.note.fromYou', { distance: distance ?? '', bearing: bearingLabel(from, centre) });
  // With full precision and no place of our own both parts drop out and the note is an empty
  // string.
  return [withheld, away].filter(Boolean).join(' · ');
}
