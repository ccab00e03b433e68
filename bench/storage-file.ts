/*
 * Builds a large storage file with a few SQL statements, each of which turns a counted list of
 * numbers, or rows already written, into new rows. Everything derives from the row number `i`, so
 * the contents depend only on the sizes and on `now`. Packets go in first, because copies and
 * positions are selected from them. All of it is one transaction, so a failure leaves nothing half
 * filled.
 */
import type { SqlDatabase } from '../storage';

interface StorageSizes {
  readonly packets: number;
  readonly stations: number;
  readonly threads: number;
  readonly messages: number;
}

/** What a busy station with an internet link has after some months. */
export const YEARS_OF_USE: StorageSizes = { packets: 1_000_000, stations: 50_000, threads: 2000, messages: 100_000 };

const SPAN_MS = 90 * 86_400_000;

/**
 * Fills a migrated, empty database with what a station gathers in 90 days that end at `now`. Written by SQLite itself:
 * filing a million packets one by one would take minutes.
 */
export async function fillStorage(database: SqlDatabase, sizes: StorageSizes, now: number): Promise<void> {
  // SQL for the time of row `i`, rising evenly to just before `now`. A million packets lie 7776 ms
  // apart: row 0 is 90 days old, the last one 7776 ms.
  const at = (count: number) => `${now} - CAST((${count} - i) * ${SPAN_MS / count} AS INTEGER)`;
  // Takes an SQL expression, not a value: station 7 becomes Q00007.
  const call = (station: string) => `'Q' || printf('%05d', ${station})`;
  // Packets come from the stations in no regular order, and from some of them far more often.
  const station = `((i * 7919 + i / 3) % ${sizes.stations}) / (1 + i % 3)`;
  await database.transaction(async (transaction) => {
    // The SSID follows from the station number too, so a call keeps the same one throughout:
    // station 7 is Q00007-8. Every fourth packet came by radio, and every second one of those was
    // digipeated. A CASE without ELSE leaves NULL, so only one packet in 70 has errors.
    await transaction.execute(
      `${upTo(sizes.packets)}
       INSERT INTO packets (
         received_at, raw, source_call, source_ssid, dest_call, dest_ssid, path, type, data_type_id, transport_id,
         is_local_rf, digipeated, q_construct, igate, errors, on_internet
       ) SELECT ${at(sizes.packets)},
         call || '-' || ssid || '>APRS,WIDE1-1,WIDE2-1,qAR,Q0GATE:!4903.50N/07201.75W>on the road, packet ' || i,
         call, ssid, 'APRS', 0, CASE i % 8 WHEN 0 THEN 'Q0DIGI*,WIDE2-1' ELSE 'WIDE1-1,WIDE2-1' END,
         CASE WHEN i % 10 < 7 THEN 'position' WHEN i % 10 = 7 THEN 'weather' WHEN i % 10 = 8 THEN 'status' ELSE 'message' END,
         '!', CASE i % 4 WHEN 0 THEN 'kiss-tcp' ELSE 'aprs-is' END, i % 4 = 0, i % 8 = 0, 'qAR', 'Q0GATE',
         CASE WHEN i % 70 = 0 THEN '["unreadable course"]' END, i % 4 <> 0
       FROM (SELECT i, ${call(station)} AS call, 1 + (${station}) % 9 AS ssid FROM numbers)`,
    );
    // Gives each packet heard by radio a second copy from the internet, 900 ms later.
    await transaction.execute(
      `INSERT INTO packet_copies (packet_id, received_at, transport_id, is_local_rf, path, q_construct, igate)
       SELECT id, received_at + 900, 'aprs-is', 0, path, 'qAR', 'Q0GATE' FROM packets WHERE is_local_rf = 1`,
    );
    // The `.0` forces a division with fractions, where whole numbers would give 0. 997 and 1009
    // are primes, so a pair of coordinates repeats only after 1,005,973 ids.
    await transaction.execute(
      `INSERT INTO positions (
         call, ssid, at, latitude, longitude, course, speed, packet_id, ambiguity, is_local_rf, on_internet
       ) SELECT source_call, source_ssid, received_at, 49 + (id % 997) / 997.0, 8 + (id % 1009) / 1009.0,
         id % 360, id % 60, id, 0, is_local_rf, on_internet
       FROM packets WHERE type = 'position'`,
    );
    // Uses the same rule for call and SSID as the packets, so that the two tables match.
    await transaction.execute(
      `${upTo(sizes.stations)}
       INSERT INTO stations (
         call, ssid, symbol_table, symbol_code, latitude, longitude, ambiguity, course, speed, comment,
         first_heard_at, last_heard_at, last_position_at, packet_count, heard_rf, heard_internet,
         last_tocall, last_path, heard_on
       ) SELECT ${call('i')}, 1 + i % 9, '/', '>', 49 + (i % 997) / 997.0, 8 + (i % 1009) / 1009.0, 0, i % 360, i % 60,
         'on the road', ${now - SPAN_MS}, ${at(sizes.stations)}, ${at(sizes.stations)}, 20, i % 4 = 0, 1,
         'APRS', 'WIDE1-1,WIDE2-1', 'aprs-is'
       FROM numbers`,
    );
    await transaction.execute(
      `${upTo(sizes.threads)}
       INSERT INTO threads (id, kind, peer, display_name, last_activity_at)
       SELECT 'direct:' || peer, 'direct', peer, peer, ${now} FROM (SELECT ${call('i')} || '-7' AS peer FROM numbers)`,
    );
    // 7 shares no factor with 2000, so the messages spread evenly, 50 to a thread. The thread's id
    // has to be put together exactly as in the statement before: 'direct:Q00007-7'.
    await transaction.execute(
      `${upTo(sizes.messages)}
       INSERT INTO messages (
         id, thread_id, direction, kind, peer_call, peer_ssid, own_call, own_ssid, text, wire_id, state, attempts,
         created_at, read_at
       ) SELECT 'in:bench:p' || i, 'direct:' || peer || '-7', CASE i % 2 WHEN 0 THEN 'in' ELSE 'out' END, 'message',
         peer, 7, 'Q0OWN', 0, 'Message ' || i || ' about the weather on the way to the meeting tonight', i % 90000,
         CASE i % 2 WHEN 1 THEN 'acked' END, 1, ${at(sizes.messages)}, ${now}
       FROM (SELECT i, ${call(`(i * 7) % ${sizes.threads}`)} AS peer FROM numbers)`,
    );
  });
}

function upTo(count: number): string {
  // Counts from 0 to `count - 1`: for 3 the last step starts from 1, giving 0, 1 and 2. The first
  // row is there in any case, so `count` must be at least 1. The statement that uses `numbers` has
  // to follow directly.
  return `WITH RECURSIVE numbers (i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM numbers WHERE i < ${count - 1})`;
}
