import { isRecord } from '../../foundation/json';
import { nearestOf, textOr, textsOf } from '../../foundation/state/stored-values';
import { MINUTE_MS } from '../../foundation/time/durations';
import type { Channel } from '../../links/channels/channel';
import { channelIdsOf } from '../../links/channels/channel-ids';
import { buildPayload } from './build-payload';
import type { PacketDraft } from './compose-packet';
import { normalizePayloadForm, type PayloadForm } from './payload-form';

/** A packet that was kept, to be sent again or on a schedule of its own. */
export interface SavedPacket extends PacketDraft {
  readonly id: string;
  /** For the list; never sent. */
  readonly name: string;
  readonly repeat: boolean;
  readonly repeatMinutes: number;
  /** The form that the payload is built from; free text has none. */
  readonly form?: PayloadForm;
}

export const REPEAT_MINUTES: readonly number[] = [10, 15, 30, 60, 120, 360, 720, 1440];
export const DEFAULT_REPEAT_MINUTES = 30;
export const MAX_SAVED_PACKETS = 50;
/** The least time between two packets that are sent by hand over radio. */
export const RF_SEND_GAP_MS = 30_000;

export function newSavedPacketId(packets: readonly SavedPacket[]): string {
  const taken = new Set(packets.map((packet) => packet.id));
  let number = packets.length + 1;
  while (taken.has(`packet-${number}`)) number += 1;
  return `packet-${number}`;
}

export function asRepeatMinutes(stored: unknown): number {
  return nearestOf(stored, REPEAT_MINUTES, DEFAULT_REPEAT_MINUTES);
}

export function normalizeSavedPackets(stored: unknown, channels: readonly Channel[]): readonly SavedPacket[] {
  const packets = new Map<string, SavedPacket>();
  for (const entry of Array.isArray(stored) ? stored : []) {
    if (packets.size === MAX_SAVED_PACKETS) break;
    if (!isRecord(entry)) continue;
    const { id, payload } = entry;
    if (typeof id !== 'string' || id === '' || packets.has(id) || typeof payload !== 'string') continue;
    const form = normalizePayloadForm(entry.form);
    packets.set(id, {
      id,
      name: textOr(entry.name, ''),
      source: textOr(entry.source, ''),
      path: textsOf(entry.path),
      payload,
      sendVia: channelIdsOf(entry.sendVia, channels),
      repeat: entry.repeat === true,
      repeatMinutes: asRepeatMinutes(entry.repeatMinutes),
      ...(form && form.type !== 'custom' && { form }),
    });
  }
  return [...packets.values()];
}

/** A form is built anew, since objects and weather carry the time of sending; null while something in it is wrong. */
export function payloadToSend(packet: SavedPacket, now: number): string | null {
  if (!packet.form) return packet.payload;
  const { payload, problems } = buildPayload(packet.form, { now });
  return problems.length > 0 ? null : payload;
}

/** When a packet is next to be repeated: at once if it never was. */
export function repeatDueAt(packet: SavedPacket, lastAt: number | undefined): number {
  return lastAt === undefined ? 0 : lastAt + packet.repeatMinutes * MINUTE_MS;
}

export function dueRepeats(
  packets: readonly SavedPacket[],
  lastAt: ReadonlyMap<string, number>,
  now: number,
): readonly SavedPacket[] {
  return packets.filter((packet) => packet.repeat && repeatDueAt(packet, lastAt.get(packet.id)) <= now);
}
