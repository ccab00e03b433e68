import { decodeWireText, parseLine } from '../../../core';
import type { StoredPacket } from '../../../storage';

/** A message between a station and another one that this station happened to hear. */
export interface HeardMessage {
  readonly packetId: number;
  readonly at: number;
  readonly from: string;
  readonly to: string;
  readonly text: string;
}

/** How packets name the station that they are a message to. */
export function addresseeField(callsign: string): string {
  return `:${callsign.padEnd(9)}:`;
}

/** The messages among these packets that a station exchanged with others, the newest first; none of our own. */
export function heardMessages(packets: readonly StoredPacket[], callsign: string, own: string): HeardMessage[] {
  const different = new Map(packets.map((packet) => [packet.id, packet]));
  return [...different.values()]
    .map((packet) => heardMessage(packet, callsign, own))
    .filter((message) => message !== null)
    .sort((a, b) => b.at - a.at);
}

function heardMessage(packet: StoredPacket, callsign: string, own: string): HeardMessage | null {
  const { id, source: from, receivedAt: at, raw } = packet;
  const message = parseLine(raw, at)?.message;
  if (message?.kind !== 'message') return null;
  const to = message.addressee.trim().toUpperCase();
  const isTheirs = from === callsign || to === callsign;
  if (!isTheirs || from === to || from === own || to === own) return null;
  return { packetId: id, at, from, to, text: decodeWireText(message.text) };
}
