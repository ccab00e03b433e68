import type { AppConfig } from '../../config/app-config';
import type { LatLon } from '../../foundation/great-circle';
import { timeOfDay } from '../../foundation/time/timing';
import { isPrimaryBeacon, stationPath } from '../beacon/beacon-profile';
import { buildPayload } from './build-payload';
import { fieldsFromLine, type PacketDraft, parsePathText } from './compose-packet';
import { defaultForm, PAYLOAD_TYPES, type PayloadForm, type PayloadType } from './payload-form';
import { formForPayload, formFromPayload } from './read-payload';
import type { SavedPacket } from './saved-packet';

/** A packet while it is being written: everything as it was typed. */
export interface PacketEdit {
  /** Null until something else than the station's callsign is typed. */
  readonly from: string | null;
  readonly path: string;
  readonly form: PayloadForm;
  /** Channel ids; empty for every channel. */
  readonly sendVia: readonly string[];
}

type StationConfig = Pick<AppConfig, 'callsign' | 'beacons' | 'path'>;

/** What the page of a saved packet starts with, or that of a new one from a template. */
export function openPacket(
  saved: SavedPacket | undefined,
  template: PayloadType,
  config: StationConfig,
  position: LatLon | null,
): PacketEdit {
  const { callsign, beacons } = config;
  const beacon = beacons.find(isPrimaryBeacon);
  const symbol = beacon && { table: beacon.symbolTable, code: beacon.symbolCode };
  const form = defaultForm(template, { callsign, position, symbol });
  if (!saved) return { from: null, path: stationPath(config).join(','), form, sendVia: [] };
  return {
    from: saved.source || null,
    path: saved.path.join(','),
    form: saved.form ?? { ...form, type: 'custom', payload: saved.payload },
    sendVia: saved.sendVia,
  };
}

export function templateNamed(name: string): PayloadType {
  return PAYLOAD_TYPES.find((type) => type === name) ?? 'custom';
}

/** The same page filled with a logged line, or null where another station sent that. */
export function withLoggedLine(edit: PacketEdit, line: string, config: StationConfig): PacketEdit | null {
  const fields = fieldsFromLine(line, config.callsign, stationPath(config));
  if (!fields) return null;
  const { source, path, payload } = fields;
  return { ...edit, from: source || null, path: path.join(','), form: formForPayload(payload, edit.form) };
}

/** Custom text becomes fields where the chosen type can write it; fields become the text that they have built. */
export function withType(form: PayloadForm, type: PayloadType, callsign: string): PayloadForm {
  if (type === form.type) return form;
  if (type === 'custom') return { ...form, type, payload: buildPayload(form, { now: timeOfDay() }).payload };
  const read = form.type === 'custom' ? formFromPayload(form.payload, form) : null;
  const chosen = read?.type === type ? read : { ...form, type };
  const needsStation = type === 'definitions' && chosen.definitionsFor.trim() === '';
  return needsStation ? { ...chosen, definitionsFor: callsign.toUpperCase() } : chosen;
}

export function draftOf({ from, path, form, sendVia }: PacketEdit, now: number): PacketDraft {
  return { source: from ?? '', path: parsePathText(path), payload: buildPayload(form, { now }).payload, sendVia };
}

/** What is kept of it in the list. The station's own callsign isn't, so that the packet follows a new one. */
export function fieldsToSave(
  edit: PacketEdit,
  stationCallsign: string,
  now: number,
): PacketDraft & Pick<SavedPacket, 'form'> {
  const draft = draftOf(edit, now);
  const source = draft.source.trim().toUpperCase();
  return {
    ...draft,
    source: source === stationCallsign.toUpperCase() ? '' : source,
    form: edit.form.type === 'custom' ? undefined : edit.form,
  };
}
