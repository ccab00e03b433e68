/**
 * Parts of the packet log that are asked for often and are a small share of it. SQLite takes such an index only for a
 * query that repeats its expression word for word.
 */

/** Packets whose sender the radio heard without a digipeater. */
export const HEARD_DIRECT = "is_local_rf = 1 AND instr(path, '*') = 0";

/** Packets that somebody repeated whose call ends in SS. Few do but those of the ISS. */
export const REPEATED_BY_SS = "path LIKE '%SS*%'";

/** Whom a message is for, as `:N0CALL-7 :` in capitals. The first of its two colons ends the packet's header. */
export const ADDRESSEE_FIELD = "upper(substr(raw, instr(raw, '::') + 1, 11))";

/**
 * They change nothing of what is stored, so that they need no schema version. Each is made where the disk has room for the
 * given share of the database: it takes less, even before the journal is taken in, and leaves some for news.
 */
export const PACKET_INDEXES: readonly (readonly [index: string, share: number])[] = [
  // It holds all that is asked, so that a day's packets aren't looked up one by one.
  [`idx_packets_heard_direct ON packets (received_at, source_call, source_ssid, path) WHERE ${HEARD_DIRECT}`, 1 / 4],
  // Without these, one statement reads most of the log and keeps the links waiting.
  [`idx_packets_repeated_by_ss ON packets (received_at) WHERE ${REPEATED_BY_SS}`, 1 / 100],
  // A weather station sends a hundred thousand packets a year and hardly a message.
  ["idx_packets_messages_from ON packets (source_call, source_ssid, received_at) WHERE type = 'message'", 1 / 16],
  [`idx_packets_addressee ON packets (${ADDRESSEE_FIELD}, received_at) WHERE type = 'message'`, 1 / 16],
];
