import { utf8Encode } from '../core';
import type { Message, PacketListOptions, StoredPacket } from '../storage';

interface Log {
  listPackets(query: PacketListOptions): Promise<readonly StoredPacket[]>;
}

const CLOCK_SLACK_MS = 60_000;
const MOST_COPIES = 25;

/** What the packets of a message have in common: its number, or its words where it has none. */
export function ownCopiesMarker({ wireId, text }: Pick<Message, 'wireId' | 'text'>): string {
  return wireId === null ? text : `{${wireId}`;
}

/** The packets in the log that carry a message of ours, those that others sent on included; the newest first. */
export function ownCopies(
  { listPackets }: Log,
  message: Pick<Message, 'wireId' | 'text' | 'createdAt' | 'own'>,
): Promise<readonly StoredPacket[]> {
  return listPackets({
    since: message.createdAt - CLOCK_SLACK_MS,
    source: message.own,
    rawContains: utf8Encode(ownCopiesMarker(message)),
    limit: MOST_COPIES,
  });
}
