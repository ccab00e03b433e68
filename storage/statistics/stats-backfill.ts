/*
 * Fills in the daily statistics for the time before live counting began, from the stored packets,
 * their copies and the messages. Two passes run in turn, each going through the local days from
 * the oldest row up to the moment its metrics began to be counted live. The queries of a day note
 * their results in a store set apart, which is flushed together with a progress mark, so an
 * interrupted pass resumes after the last day it wrote. A done mark turns later runs of a finished
 * pass into nothing.
 */
import { formatCallsign, parseLine } from '../../core';
import { timeOfDay } from '../../foundation/time/timing';
import { CARRIED_FOR_OTHERS, type HandledMark } from '../heard/packet-log';
import { readMeta, writeMeta } from '../meta';
import type { SqlDatabase, SqlRow, SqlValue } from '../sql';
import { numberOf, numberOrNull, placeholders, queryOne, textOf, textOrNull } from '../sql-values';
import { type BeaconFix, beaconLegMeters } from './distances';
import { addDays, dayStart, localDay } from './local-days';
import { countEcho, type EchoCopy } from './stats-echoes';
import type { StatMetric } from './stats-metrics';
import { STATS_PATHS_STARTED_KEY, STATS_STARTED_KEY, type StatsStore } from './stats-store';

export interface StatsBackfillOptions {
  readonly now?: number;
  /** Links whose packets don't count, such as a replayed capture. */
  readonly excludeTransports?: readonly string[];
}

/** One local day, or the part of it before counting began. */
interface DayWindow {
  readonly database: SqlDatabase;
  readonly store: StatsStore;
  /**
   * Start is included and end is not, so a packet stamped exactly at midnight falls on the new day
   * alone.
   */
  readonly start: number;
  readonly end: number;
  readonly excluded: readonly string[];
  /** Of the days before, to measure the way to the first beacon of this one. */
  readonly lastBeacons: Map<string, BeaconFix>;
}

interface BackfillPass {
  /**
   * May note only metrics that the other pass leaves alone: both go over the same days, and sums
   * add up.
   */
  readonly countDay: (window: DayWindow) => Promise<void>;
  readonly doneKey: string;
  /** Holds the last day that was finished. */
  readonly progressKey: string;
  /** Holds when the pass's metrics began to be counted as things happen. */
  readonly startedKey: string;
}

/** The split of beacons and messages into radio and internet was first counted in a later version than the rest. */
const PASSES: readonly BackfillPass[] = [
  {
    countDay: backfillDay,
    doneKey: 'stats_backfilled',
    progressKey: 'stats_backfill_after',
    startedKey: STATS_STARTED_KEY,
  },
  {
    countDay: backfillPathsDay,
    doneKey: 'stats_paths_backfilled',
    progressKey: 'stats_paths_backfill_after',
    startedKey: STATS_PATHS_STARTED_KEY,
  },
];

/** Counts, once, the days before counting began, and answers how many; null when that was done before. */
export async function backfillStats(
  database: SqlDatabase,
  store: StatsStore,
  options: StatsBackfillOptions = {},
): Promise<number | null> {
  // Stays null only when each pass was done before. A pass that ran without finding a day gives 0,
  // and a day that both passes covered counts twice: 2 days and 3 days make 5.
  let total: number | null = null;
  for (const pass of PASSES) {
    const days = await backfillPass(database, store, pass, options);
    if (days !== null) total = (total ?? 0) + days;
  }
  return total;
}

async function backfillPass(
  database: SqlDatabase,
  store: StatsStore,
  pass: BackfillPass,
  options: StatsBackfillOptions,
): Promise<number | null> {
  if ((await readMeta(database, pass.doneKey)) !== null) return null;
  const now = options.now ?? timeOfDay();
  // What happens from this moment on is counted live, so going past it would count packets twice.
  // With no stored start, everything up to now is taken.
  const limit = Number((await readMeta(database, pass.startedKey)) ?? now);
  const excluded = options.excludeTransports ?? [];
  const lastBeacons = new Map<string, BeaconFix>();
  let days = 0;
  for (let day = await firstDay(database, pass, limit, excluded); day !== null; day = addDays(day, 1)) {
    // A constant keeps its type inside the callback below, where the loop variable could be null
    // again for the compiler.
    const finished = day;
    const start = dayStart(day);
    // The last day is cut off at the limit. If counting began at 14:00 on 31 March, that day's
    // window ends at 14:00, and 1 April then starts past the limit and ends the loop.
    const end = Math.min(dayStart(addDays(day, 1)), limit);
    if (start >= end) break;
    // Gathered apart from what the station counts meanwhile: when the day can't be written, its numbers are dropped
    // and the next run counts them anew.
    const dayStore = store.apart();
    await pass.countDay({ database, store: dayStore, start, end, excluded, lastBeacons });
    // The mark shares the transaction with the day's numbers, so both are kept or neither is.
    // Written apart, an interruption between them could count the day twice or leave it out.
    await dayStore.flush((transaction) => writeMeta(transaction, pass.progressKey, finished));
    days++;
  }
  await writeMeta(database, pass.doneKey, String(now));
  return days;
}

async function firstDay(
  database: SqlDatabase,
  pass: BackfillPass,
  limit: number,
  excluded: readonly string[],
): Promise<string | null> {
  // The values follow the question marks: the limit, the excluded transports, then the limit again
  // for the messages, which aren't filtered by transport.
  const earliest = await queryOne(
    database,
    `SELECT min(at) AS at FROM (
       SELECT min(received_at) AS at FROM packets WHERE received_at < ? AND ${notExcluded(excluded)}
       UNION ALL SELECT min(created_at) FROM messages WHERE created_at < ?)`,
    [limit, ...excluded, limit],
  );
  const at = numberOrNull(earliest?.at);
  if (at === null) return null;
  const first = localDay(at);
  const progress = await readMeta(database, pass.progressKey);
  // Days compare as text. With 2031-03-29 finished and the oldest row on that same day, the pass
  // goes on at 2031-03-30. If the oldest row is later than the progress, the days between hold
  // nothing and are passed over.
  return progress !== null && progress >= first ? addDays(progress, 1) : first;
}

async function backfillDay(window: DayWindow): Promise<void> {
  await countHeard(window);
  await countSent(window);
  await countBeacons(window);
  await countHandled(window);
  await countMessages(window);
  await countEchoes(window);
}

async function countHeard(window: DayWindow): Promise<void> {
  const rows = await queryPackets(
    window,
    `SELECT source_call, source_ssid, count(*) AS packets, min(received_at) AS first, max(received_at) AS last,
       count(*) FILTER (WHERE is_local_rf = 1) AS rf_packets,
       min(received_at) FILTER (WHERE is_local_rf = 1) AS rf_first,
       max(received_at) FILTER (WHERE is_local_rf = 1) AS rf_last`,
    'sent_by_us = 0 GROUP BY source_call, source_ssid',
  );
  const { store, start } = window;
  // A station heard on the internet alone has no rf_first or rf_last, so it must stay out of the
  // radio roster.
  const rfRows = rows.filter((row) => numberOf(row.rf_packets) > 0);
  const packets = sumOf(rows, 'packets');
  const rfPackets = sumOf(rows, 'rf_packets');
  store.note('heardRf', rfPackets, start);
  store.note('heardIs', packets - rfPackets, start);
  store.note('stations', rows.length, start);
  store.note('stationsRf', rfRows.length, start);

  // The day's stations are counted above, so the rosters take their names alone.
  const touchSpan = (kind: 'heard' | 'heard-rf', row: SqlRow, first: number, last: number) => {
    const callsign = sourceOf(row);
    store.touch(kind, callsign, first, { countDay: false });
    // With a single packet first equals last, and one touch is enough; otherwise two touches mark
    // both ends of the span.
    if (last !== first) store.touch(kind, callsign, last, { countDay: false });
  };
  for (const row of rows) touchSpan('heard', row, numberOf(row.first), numberOf(row.last));
  for (const row of rfRows) touchSpan('heard-rf', row, numberOf(row.rf_first), numberOf(row.rf_last));
}

async function countSent(window: DayWindow): Promise<void> {
  // Counts without GROUP BY give one row even when nothing matches, so a quiet day notes zeros. A
  // packet that went out both ways adds to both columns.
  const [row] = await queryPackets(
    window,
    `SELECT ${SENT_ON_RADIO} AS rf, ${SENT_ON_INTERNET} AS internet`,
    OWN_PACKET,
  );
  window.store.note('txRf', numberOf(row?.rf), window.start);
  window.store.note('txIs', numberOf(row?.internet), window.start);
}

async function countBeacons(window: DayWindow): Promise<void> {
  const { store, lastBeacons } = window;
  const rows = await queryPackets(
    window,
    'SELECT raw, received_at, source_call, source_ssid',
    `${OWN_PACKET} AND type = 'position' ORDER BY received_at, id`,
  );
  for (const row of rows) {
    const atMs = numberOf(row.received_at);
    // Counted before the position is read, so a beacon without a readable one still counts. It
    // leaves the last fix in place, and the next leg is measured from there.
    store.note('beacons', 1, atMs);
    const position = parseLine(textOf(row.raw), atMs)?.position;
    if (!position) continue;
    const call = sourceOf(row);
    const fix = { latitude: position.latitude, longitude: position.longitude, atMs };
    const last = lastBeacons.get(call);
    if (last) store.note('beaconM', beaconLegMeters(last, fix), atMs);
    lastBeacons.set(call, fix);
  }
}

async function countHandled(window: DayWindow): Promise<void> {
  const marks = { digipeated: 'digi', gatedIs: 'gate-is', gatedRf: 'gate-rf' } as const satisfies Partial<
    Record<StatMetric, HandledMark>
  >;
  const counts = Object.entries(marks).map(([metric, mark]) => `count(*) FILTER (WHERE ${hasMark(mark)}) AS ${metric}`);
  // A packet with several marks counts under each: 'digi,gate-is' adds one to digipeated and one
  // to gatedIs.
  const [row] = await queryPackets(window, `SELECT ${counts.join(', ')}`, 'handled IS NOT NULL');
  for (const metric of Object.keys(marks) as (keyof typeof marks)[]) {
    window.store.note(metric, numberOf(row?.[metric]), window.start);
  }
}

/**
 * Reads messages and not packets, so the excluded transports have no say here. An outgoing message
 * needs a transmission time to count, but counts on the day it was created.
 */
async function countMessages({ database, store, start, end }: DayWindow): Promise<void> {
  const row = await queryOne(
    database,
    `SELECT count(*) FILTER (WHERE direction = 'in') AS received,
       count(*) FILTER (WHERE direction = 'out' AND transmitted_at IS NOT NULL) AS sent
     FROM ${MESSAGES_BY_THREAD} WHERE ${OWN_MESSAGE}`,
    [start, end],
  );
  store.note('messagesReceived', numberOf(row?.received), start);
  store.note('messagesSent', numberOf(row?.sent), start);
}

async function countEchoes(window: DayWindow): Promise<void> {
  const { database, store } = window;
  const sent = await queryPackets(
    window,
    'SELECT id, raw, received_at, source_call, source_ssid, type',
    `${OWN_PACKET} AND EXISTS (SELECT 1 FROM packet_copies WHERE packet_id = packets.id)`,
  );
  for (const row of sent) {
    // The packet's time dates its echoes, so a copy that came back after midnight still counts on
    // the day of the transmission.
    const at = numberOf(row.received_at);
    const origin = {
      call: textOf(row.source_call),
      ssid: numberOf(row.source_ssid),
      at,
      position: parseLine(textOf(row.raw), at)?.position,
      isObject: row.type === 'object' || row.type === 'item',
    };
    const rows = await database.query(
      'SELECT path, igate, q_construct FROM packet_copies WHERE packet_id = ? ORDER BY id',
      [numberOf(row.id)],
    );
    const copies = rows.map(copyOf);
    // Three copies make three calls, with 1, 2 and 3 of them. A single call with all three would
    // measure the third alone and miss hops that only the first two show.
    for (const index of copies.keys()) await countEcho(database, store, origin, copies.slice(0, index + 1));
  }
}

/** The split into radio and internet. */
async function backfillPathsDay(window: DayWindow): Promise<void> {
  const { database, store, start, end } = window;
  const [beacons] = await queryPackets(
    window,
    `SELECT ${SENT_ON_RADIO} AS rf, ${SENT_ON_INTERNET} AS internet`,
    `${OWN_PACKET} AND type = 'position'`,
  );
  store.note('beaconsRf', numberOf(beacons?.rf), start);
  store.note('beaconsIs', numberOf(beacons?.internet), start);

  // A message sent by 'both' adds one to each of the sent columns. The left join keeps received
  // messages that have no stored packet, but their is_local_rf is null, so they count in neither
  // received column.
  const messages = await queryOne(
    database,
    `SELECT
       count(*) FILTER (WHERE direction = 'out' AND transmitted_at IS NOT NULL AND transmitted_via IN ('rf', 'both'))
         AS sent_rf,
       count(*) FILTER (WHERE direction = 'out' AND transmitted_at IS NOT NULL AND transmitted_via IN ('is', 'both'))
         AS sent_is,
       count(*) FILTER (WHERE direction = 'in' AND is_local_rf = 1) AS received_rf,
       count(*) FILTER (WHERE direction = 'in' AND is_local_rf = 0) AS received_is
     FROM ${MESSAGES_BY_THREAD} LEFT JOIN packets ON packets.id = packet_id WHERE ${OWN_MESSAGE}`,
    [start, end],
  );
  store.note('messagesSentRf', numberOf(messages?.sent_rf), start);
  store.note('messagesSentIs', numberOf(messages?.sent_is), start);
  store.note('messagesReceivedRf', numberOf(messages?.received_rf), start);
  store.note('messagesReceivedIs', numberOf(messages?.received_is), start);
}

/** Sent by the station, and not on somebody else's behalf. */
const OWN_PACKET = `sent_by_us = 1 AND NOT (${CARRIED_FOR_OTHERS.map(hasMark).join(' OR ')})`;

const SENT_ON_RADIO = 'count(*) FILTER (WHERE is_local_rf = 1)';
/** A packet that a gate took from the radio to the internet also counts as on the internet, but it came back from there. */
const SENT_ON_INTERNET = `count(*) FILTER (WHERE on_internet = 1 AND NOT EXISTS
  (SELECT 1 FROM packet_copies AS c WHERE c.packet_id = packets.id AND c.is_local_rf = 0))`;

/** No index leads from a day to its messages, but each thread has its own in the order of time. */
const MESSAGES_BY_THREAD = 'threads CROSS JOIN messages ON messages.thread_id = threads.id';

/** This device's own, and created in the window whose start and end are bound. */
const OWN_MESSAGE = `messages.kind = 'message' AND origin IS NULL AND sent_by IS NULL AND created_at >= ? AND created_at < ?`;

/**
 * Builds an SQL condition that finds one mark in a comma-separated list. The commas around both
 * sides keep a mark from matching part of a longer one: ',digi,' is looked up in ',digi,gate-is,'.
 * Without coalesce a missing list would make the condition null, and the NOT in OWN_PACKET would
 * then drop each packet that has no marks.
 */
function hasMark(mark: HandledMark): string {
  return `instr(',' || coalesce(handled, '') || ',', ',${mark},') > 0`;
}

/**
 * Binds the window first and the transports after it, so neither select nor condition may hold a
 * question mark of its own. The condition stands last, which lets callers end it with GROUP BY or
 * ORDER BY.
 */
function queryPackets(window: DayWindow, select: string, condition: string): Promise<readonly SqlRow[]> {
  const { database, start, end, excluded } = window;
  const values: SqlValue[] = [start, end, ...excluded];
  return database.query(
    `${select} FROM packets WHERE received_at >= ? AND received_at < ? AND ${notExcluded(excluded)} AND ${condition}`,
    values,
  );
}

function notExcluded(transports: readonly string[]): string {
  return `transport_id NOT IN (${placeholders(transports.length)})`;
}

function sourceOf(row: SqlRow): string {
  return formatCallsign({ call: textOf(row.source_call), ssid: numberOf(row.source_ssid) });
}

function copyOf(row: SqlRow): EchoCopy {
  return { path: textOf(row.path), igate: textOrNull(row.igate), qConstruct: textOrNull(row.q_construct) };
}

function sumOf(rows: readonly SqlRow[], column: string): number {
  return rows.reduce((sum, row) => sum + numberOf(row[column]), 0);
}
