import { type Frame, formatCallsign, type Packet, parseLine, wasDigipeated } from '../../core';
import { REPLAY_TRANSPORT_ID } from '../../links/replay';
import type { FrameMeta } from '../../links/transport';
import { deleteInBatches } from '../batched-deletes';
import { slices } from '../slices';
import type { SqlDatabase, SqlRow, SqlValue } from '../sql';
import {
  escapeLike,
  fromSqlBool,
  listOf,
  numberOf,
  placeholders,
  queryNumber,
  queryOne,
  textOf,
  textOrNull,
  toSqlBool,
} from '../sql-values';
import { ADDRESSEE_FIELD, HEARD_DIRECT, REPEATED_BY_SS } from './packet-indexes';
import { repeatersOfPath } from './path-rules';
import { stationKey } from './station-key';

/**
 * What the station did with a packet: took it from the air to the internet, brought it from there to the air, repeated
 * it, or sent it for a program that uses the station as its TNC.
 */
const HANDLED_MARKS = ['gate-is', 'gate-rf', 'digi', 'kiss-tx'] as const;
export type HandledMark = (typeof HANDLED_MARKS)[number];

/** Sent by the station, but not its own traffic. */
export const CARRIED_FOR_OTHERS: readonly HandledMark[] = ['gate-rf', 'kiss-tx'];

const IDS_PER_STATEMENT = 500;
const REPLAY_PAGE = 500;
/** A small computer reads these from its memory card in some hundred milliseconds. */
const PACKETS_PER_STEP = 5000;

/** How a copy arrived or left. A record that stands for several copies says itself whether one was on the internet. */
export interface CopyMeta extends FrameMeta {
  readonly onInternet?: boolean;
  /** Every link on which the station sent the packet. */
  readonly sentVia?: readonly string[];
}

/** How a station or packet was heard, all its copies taken together. */
export type ProvenanceSummary = 'rf' | 'internet' | 'both' | 'unknown';

export interface StoredPacket {
  /** Rises in the order of logging and is never used again. */
  readonly id: number;
  readonly receivedAt: number;
  /** The TNC2 line of the first copy, as received or sent. */
  readonly raw: string;
  readonly source: string;
  readonly destination: string;
  /** The digipeater hops joined by commas, each used one with its "*". */
  readonly path: string;
  readonly type: Packet['type'];
  readonly dataTypeId: string;
  readonly transportId: string;
  readonly isLocalRF: boolean;
  readonly onInternet: boolean;
  readonly digipeated: boolean;
  readonly qConstruct: string | null;
  readonly igate: string | null;
  readonly forwardedBy: string | null;
  readonly errors: readonly string[];
  readonly sentByUs: boolean;
  /** Every link that the packet was sent on, when there were several. */
  readonly sentVia?: readonly string[];
  /** Those of them that sent it with another path than `raw` shows. */
  readonly otherPaths?: readonly SentPath[];
  readonly handled: readonly HandledMark[];
  /** The number of later copies; lists and single packets carry it. */
  readonly copies?: number;
}

interface SentPath {
  readonly transportId: string;
  /** As that of a packet. */
  readonly path: string;
}

export interface PacketCopy {
  readonly id: number;
  readonly packetId: number;
  readonly receivedAt: number;
  readonly transportId: string;
  readonly isLocalRF: boolean;
  readonly path: string;
  readonly qConstruct: string | null;
  readonly igate: string | null;
}

/** How a later copy was filed under the packet that it repeats. */
interface CopyFiling {
  /** Null when that packet isn't in the log. */
  readonly packetId: number | null;
  /** The paths by which the packet had arrived before. */
  readonly earlierPaths: readonly string[];
  /** When the station sent the packet, for traffic of its own. */
  readonly ownSentAt: number | null;
}

export interface PacketListOptions {
  readonly since?: number;
  readonly until?: number;
  readonly type?: Packet['type'];
  readonly source?: string;
  readonly withErrorsOnly?: boolean;
  readonly rawContains?: string;
  /** Messages alone, and of these the ones that name their addressee so: `:N0CALL-7 :`. */
  readonly addresseeField?: string;
  readonly handled?: readonly HandledMark[];
  /** Calls of digipeaters, one of which repeated the packet. */
  readonly repeatedBy?: readonly string[];
  readonly limit?: number;
  readonly offset?: number;
}

type ReplayHandler = (packet: Packet, meta: CopyMeta, packetId: number) => Promise<void> | void;

export interface HeardDirect {
  readonly callsign: string;
  readonly lastAt: number;
}

/** Every packet heard or sent, once, with the later copies of each. */
export class PacketLog {
  private readonly database: SqlDatabase;

  constructor(database: SqlDatabase) {
    this.database = database;
  }

  bound(transaction: SqlDatabase): PacketLog {
    return new PacketLog(transaction);
  }

  async append(packet: Packet, meta: CopyMeta, handled: readonly HandledMark[] = []): Promise<number> {
    const { frame } = packet;
    const { lastInsertRowId } = await this.database.execute(
      `INSERT INTO packets (
        received_at, raw, source_call, source_ssid, dest_call, dest_ssid, path, type, data_type_id, transport_id,
        is_local_rf, on_internet, digipeated, q_construct, igate, forwarded_by, errors, sent_by_us, sent_via, handled
      ) VALUES (${placeholders(20)})`,
      [
        meta.receivedAt,
        frame.raw,
        frame.source.call,
        frame.source.ssid,
        frame.destination.call,
        frame.destination.ssid,
        meta.sentByUs ? pathOfLine(frame.raw) : pathText(frame),
        packet.type,
        packet.dataTypeId,
        meta.transportId,
        toSqlBool(meta.isLocalRF),
        toSqlBool(onInternet(meta)),
        toSqlBool(wasDigipeated(frame)),
        meta.qConstruct ?? null,
        meta.igate ?? null,
        packet.forwardedBy ? formatCallsign(packet.forwardedBy) : null,
        packet.errors.length > 0 ? JSON.stringify(packet.errors) : null,
        toSqlBool(meta.sentByUs === true),
        severalLinks(meta.sentVia ?? []),
        handled.join(',') || null,
      ],
    );
    return lastInsertRowId;
  }

  /**
   * Notes what the station did with a packet that it heard at `since`. Here as in the next two, the packet is found by
   * its addresses and payload, which no digipeater changes; it was logged no earlier than `since`.
   */
  async markHandled(frame: Frame, mark: HandledMark, since: number): Promise<number | null> {
    const packet = await this.findLogged(frame, since);
    if (!packet) return null;
    const handled = textOf(packet.handled);
    if (!parseHandled(handled).includes(mark)) {
      await this.database.execute('UPDATE packets SET handled = ? WHERE id = ?', [
        handled === '' ? mark : `${handled},${mark}`,
        packet.id!,
      ]);
    }
    return numberOf(packet.id);
  }

  /** Files a later copy under the packet that it repeats. */
  async addProvenance(packet: Packet, meta: CopyMeta, since: number): Promise<CopyFiling> {
    const { frame } = packet;
    const logged = await this.findLogged(frame, since);
    if (!logged) return { packetId: null, earlierPaths: [], ownSentAt: null };

    const packetId = numberOf(logged.id);
    const sentByUs = fromSqlBool(logged.sent_by_us);
    const copies = await this.database.query('SELECT path FROM packet_copies WHERE packet_id = ? ORDER BY id', [
      packetId,
    ]);
    const copyPaths = copies.map((copy) => textOf(copy.path));
    const path = pathText(frame);
    // The path that the station sent its packet with says nothing about how it got around; the first echo does.
    const learnsRepeat = sentByUs && wasDigipeated(frame);
    await this.database.execute(
      `UPDATE packets SET
        is_local_rf = max(is_local_rf, ?), on_internet = max(on_internet, ?),
        path = CASE WHEN ? AND digipeated = 0 THEN ? ELSE path END, digipeated = max(digipeated, ?)
       WHERE id = ?`,
      [
        toSqlBool(meta.isLocalRF),
        toSqlBool(onInternet(meta)),
        toSqlBool(learnsRepeat),
        path,
        toSqlBool(learnsRepeat),
        packetId,
      ],
    );
    await this.database.execute(
      `INSERT INTO packet_copies (packet_id, received_at, transport_id, is_local_rf, path, q_construct, igate)
       VALUES (?, ?, ?, ?, ?, ?, ?)`,
      [
        packetId,
        meta.receivedAt,
        meta.transportId,
        toSqlBool(meta.isLocalRF),
        path,
        meta.qConstruct ?? null,
        meta.igate ?? null,
      ],
    );
    const forOthers = parseHandled(textOrNull(logged.handled)).some((mark) => CARRIED_FOR_OTHERS.includes(mark));
    return {
      packetId,
      earlierPaths: sentByUs ? copyPaths : [textOf(logged.path), ...copyPaths],
      ownSentAt: sentByUs && !forOthers ? numberOf(logged.received_at) : null,
    };
  }

  /** Notes one more link on which the station sent a packet. */
  async addSentVia(frame: Frame, meta: CopyMeta, since: number): Promise<number | null> {
    const packet = await this.findLogged(frame, since, { sentByUs: true });
    if (!packet) return null;
    const links = (textOf(packet.sent_via) || textOf(packet.transport_id)).split(',');
    const handled = textOrNull(packet.handled);
    const radioTakesOver = meta.isLocalRF && !fromSqlBool(packet.is_local_rf);
    // The line is the one that the radio sent. A channel may have a path of its own, and so has the internet.
    const raw = radioTakesOver ? frame.raw : textOf(packet.raw);
    const paths = new Map(links.map((link) => [link, pathOfLine(textOf(packet.raw))]));
    for (const { transportId, path } of parseOtherPaths(handled)) paths.set(transportId, path);
    if (!paths.has(meta.transportId)) paths.set(meta.transportId, pathOfLine(frame.raw));
    const others = [...paths].filter(([, path]) => path !== pathOfLine(raw));
    await this.database.execute(
      `UPDATE packets SET transport_id = ?, raw = ?,
        path = CASE WHEN digipeated = 0 THEN ? ELSE path END,
        is_local_rf = max(is_local_rf, ?), on_internet = max(on_internet, ?), sent_via = ?, handled = ? WHERE id = ?`,
      [
        radioTakesOver ? meta.transportId : textOf(packet.transport_id),
        raw,
        pathOfLine(raw),
        toSqlBool(meta.isLocalRF),
        toSqlBool(onInternet(meta)),
        severalLinks([...paths.keys()]),
        [...parseHandled(handled), ...others.map(otherPathText)].join(',') || null,
        packet.id!,
      ],
    );
    return numberOf(packet.id);
  }

  async copiesOf(packetId: number): Promise<readonly PacketCopy[]> {
    return (await this.copiesFor([packetId])).get(packetId) ?? [];
  }

  async copiesFor(packetIds: readonly number[]): Promise<ReadonlyMap<number, readonly PacketCopy[]>> {
    const copies = new Map<number, PacketCopy[]>();
    for (const ids of slices(packetIds, IDS_PER_STATEMENT)) {
      const rows = await this.database.query(
        `SELECT * FROM packet_copies WHERE packet_id IN (${placeholders(ids.length)}) ORDER BY received_at, id`,
        ids,
      );
      for (const row of rows) {
        const copy = copyOf(row);
        const list = copies.get(copy.packetId);
        if (list) list.push(copy);
        else copies.set(copy.packetId, [copy]);
      }
    }
    return copies;
  }

  /** The stations whose own signal was received here, each with the last time. */
  async heardDirectSince(since: number): Promise<readonly HeardDirect[]> {
    // The plus sign keeps SQLite from reading the whole log in the order of its stations.
    const rows = await this.database.query(
      `SELECT source_call, source_ssid, path, max(received_at) AS last_at FROM packets
       WHERE received_at >= ? AND ${HEARD_DIRECT}
       GROUP BY +source_call, source_ssid, path`,
      [since],
    );
    const heard = new Map<string, number>();
    for (const row of rows) {
      if (repeatersOfPath(textOf(row.path)) === null) continue;
      const callsign = formatCallsign({ call: textOf(row.source_call), ssid: numberOf(row.source_ssid) });
      heard.set(callsign, Math.max(heard.get(callsign) ?? 0, numberOf(row.last_at)));
    }
    return [...heard].map(([callsign, lastAt]) => ({ callsign, lastAt }));
  }

  async get(packetId: number): Promise<StoredPacket | undefined> {
    const row = await queryOne(this.database, `${SELECT_PACKETS} WHERE packets.id = ?`, [packetId]);
    return row && packetOf(row);
  }

  /** The packets of the same station before and after one. */
  async adjacent(packetId: number): Promise<{ readonly older: number | null; readonly newer: number | null }> {
    const packet = await queryOne(
      this.database,
      'SELECT source_call, source_ssid, received_at FROM packets WHERE id = ?',
      [packetId],
    );
    if (!packet) return { older: null, newer: null };
    const neighbour = async (comparison: '<' | '>', order: 'ASC' | 'DESC') => {
      const row = await queryOne(
        this.database,
        `SELECT id FROM packets
         WHERE source_call = ? AND source_ssid = ? AND (received_at, id) ${comparison} (?, ?)
         ORDER BY received_at ${order}, id ${order} LIMIT 1`,
        [packet.source_call!, packet.source_ssid!, packet.received_at!, packetId],
      );
      return row ? numberOf(row.id) : null;
    };
    return { older: await neighbour('<', 'DESC'), newer: await neighbour('>', 'ASC') };
  }

  /** The newest packets that meet every condition given, newest first. */
  async list(options: PacketListOptions = {}): Promise<readonly StoredPacket[]> {
    const { limit = 200, offset = 0 } = options;
    const rows = hasIndex(options)
      ? await this.newest(options, offset + limit)
      : await this.search(options, offset + limit);
    return rows.slice(offset).map(packetOf);
  }

  private newest(options: PacketListOptions, count: number): Promise<readonly SqlRow[]> {
    const { where, params } = conditionsOf(options);
    return this.database.query(
      `${SELECT_PACKETS} ${where} ORDER BY packets.received_at DESC, packets.id DESC LIMIT ?`,
      [...params, count],
    );
  }

  /** Goes back through the log step by step: looking for what is rare, one statement would keep the links waiting. */
  private async search(options: PacketListOptions, count: number): Promise<readonly SqlRow[]> {
    const found: SqlRow[] = [];
    const { source, since = 0 } = options;
    let { until = Number.MAX_SAFE_INTEGER } = options;
    for (;;) {
      const { where, params } = conditionsOf({ source, until });
      const next = await queryOne(
        this.database,
        `SELECT received_at FROM packets ${where} ORDER BY received_at DESC LIMIT 1 OFFSET ?`,
        [...params, PACKETS_PER_STEP],
      );
      const from = next ? Math.max(since, numberOf(next.received_at)) : since;
      found.push(...(await this.newest({ ...options, since: from, until }, count - found.length)));
      // Also when `since` is no number at all.
      if (!(from > since) || found.length >= count) return found;
      until = from - 1;
    }
  }

  count(options: Pick<PacketListOptions, 'since' | 'until'> = {}): Promise<number> {
    const { where, params } = conditionsOf({ since: options.since, until: options.until });
    return queryNumber(this.database, `SELECT count(*) FROM packets ${where}`, params);
  }

  /** Decodes the whole log again, oldest first. The handler may write to the database meanwhile. */
  async replay(handler: ReplayHandler, pageSize: number = REPLAY_PAGE): Promise<number> {
    let handled = 0;
    let last = 0;
    for (;;) {
      const rows = await this.database.query('SELECT * FROM packets WHERE id > ? ORDER BY id LIMIT ?', [
        last,
        pageSize,
      ]);
      if (rows.length === 0) return handled;
      for (const row of rows) {
        last = numberOf(row.id);
        const meta = metaOf(row);
        const packet = parseLine(textOf(row.raw), meta.receivedAt);
        if (!packet) continue;
        await handler(packet, meta, last);
        handled++;
      }
    }
  }

  /** Deletes the packets received before a time. */
  prune(before: number): Promise<number> {
    return deleteInBatches(this.database, 'packets', 'received_at < ?', [before]);
  }

  private async findLogged(
    frame: Frame,
    since: number,
    { sentByUs }: { readonly sentByUs?: boolean } = {},
  ): Promise<SqlRow | undefined> {
    const rows = await this.database.query(
      `SELECT * FROM packets
       WHERE source_call = ? AND source_ssid = ? AND received_at >= ? AND dest_call = ? AND dest_ssid = ?
       ${sentByUs ? 'AND sent_by_us = 1' : ''} ORDER BY id DESC`,
      [frame.source.call, frame.source.ssid, since, frame.destination.call, frame.destination.ssid],
    );
    return rows.find((row) => payloadOf(textOf(row.raw)) === frame.payload);
  }
}

export function onInternet(meta: Pick<CopyMeta, 'onInternet' | 'isLocalRF'>): boolean {
  return meta.onInternet ?? !meta.isLocalRF;
}

export function packetProvenance(packet: Pick<StoredPacket, 'isLocalRF' | 'onInternet'>): ProvenanceSummary {
  return provenanceOf(packet.isLocalRF, packet.onInternet);
}

export function provenanceOf(onRadio: boolean, onNet: boolean): ProvenanceSummary {
  if (onRadio) return onNet ? 'both' : 'rf';
  return onNet ? 'internet' : 'unknown';
}

export function parseHandled(text: string | null | undefined): readonly HandledMark[] {
  const items = (text ?? '').split(',').map((item) => item.trim());
  return items.filter((item): item is HandledMark => HANDLED_MARKS.some((mark) => mark === item));
}

/**
 * The path that a link gave a packet stands among the marks, as "path tnc WIDE1-1 WIDE2-1": every version of the app
 * passes over marks that it doesn't know.
 */
function otherPathText([transportId, path]: readonly [string, string]): string {
  return ['path', transportId, ...path.split(',')].join(' ');
}

function parseOtherPaths(handled: string | null): readonly SentPath[] {
  const words = (handled ?? '').split(',').map((item) => item.split(' '));
  return words
    .filter(([kind]) => kind === 'path')
    .map(([, transportId = '', ...hops]) => ({ transportId, path: hops.join(',') }));
}

const SELECT_PACKETS = `
  SELECT packets.*, (SELECT count(*) FROM packet_copies WHERE packet_id = packets.id) AS copies FROM packets`;

/** Whether an index leads to the packets wanted, or others have to be read for them: some stations send all day long. */
function hasIndex(options: PacketListOptions): boolean {
  const { addresseeField, withErrorsOnly, rawContains, handled, repeatedBy = [] } = options;
  if (addresseeField !== undefined || allEndInSs(repeatedBy)) return true;
  return !(withErrorsOnly || rawContains || handled?.length || repeatedBy.length > 0);
}

function allEndInSs(calls: readonly string[]): boolean {
  return calls.length > 0 && calls.every((call) => /SS$/i.test(call));
}

function conditionsOf(options: PacketListOptions): { readonly where: string; readonly params: readonly SqlValue[] } {
  const conditions: string[] = [];
  const params: SqlValue[] = [];
  const require = (condition: string, ...values: SqlValue[]) => {
    conditions.push(condition);
    params.push(...values);
  };
  if (options.since !== undefined) require('packets.received_at >= ?', options.since);
  if (options.until !== undefined) require('packets.received_at <= ?', options.until);
  // An index of messages alone is open only to those who write their type into the statement.
  if (options.type === 'message') require("packets.type = 'message'");
  // The plus sign keeps SQLite from looking for a station among all that were of its type.
  else if (options.type !== undefined)
    require(`${options.source === undefined ? '' : '+'}packets.type = ?`, options.type);
  const isRare = allEndInSs(options.repeatedBy ?? []);
  if (options.source !== undefined) {
    const { call, ssid } = stationKey(options.source);
    // The plus sign keeps SQLite from reading all that the station ever sent.
    require(`${isRare ? '+' : ''}packets.source_call = ? AND packets.source_ssid = ?`, call, ssid);
  }
  if (options.withErrorsOnly) require('packets.errors IS NOT NULL');
  if (options.rawContains) require("packets.raw LIKE ? ESCAPE '\\'", `%${escapeLike(options.rawContains)}%`);
  if (options.addresseeField !== undefined) {
    require(`packets.type = 'message' AND ${ADDRESSEE_FIELD} = ?`, options.addresseeField.toUpperCase());
  }
  if (options.handled?.length) {
    require(anyOf(options.handled, "instr(',' || packets.handled || ',', ?) > 0"), ...options.handled.map(
      (mark) => `,${mark},`,
    ));
  }
  if (options.repeatedBy?.length) {
    if (isRare) require(REPEATED_BY_SS);
    require(anyOf(options.repeatedBy, "',' || packets.path || ',' LIKE ? ESCAPE '\\'"), ...options.repeatedBy.map(
      (call) => `%,${escapeLike(call.toUpperCase())}*,%`,
    ));
  }
  return { where: conditions.length > 0 ? `WHERE ${conditions.join(' AND ')}` : '', params };
}

function anyOf(values: readonly unknown[], condition: string): string {
  return `(${values.map(() => condition).join(' OR ')})`;
}

function packetOf(row: SqlRow): StoredPacket {
  const sentVia = textOf(row.sent_via);
  const otherPaths = parseOtherPaths(textOrNull(row.handled));
  return {
    id: numberOf(row.id),
    receivedAt: numberOf(row.received_at),
    raw: textOf(row.raw),
    source: formatCallsign({ call: textOf(row.source_call), ssid: numberOf(row.source_ssid) }),
    destination: formatCallsign({ call: textOf(row.dest_call), ssid: numberOf(row.dest_ssid) }),
    path: textOf(row.path),
    type: textOf(row.type) as Packet['type'],
    dataTypeId: textOf(row.data_type_id),
    transportId: textOf(row.transport_id),
    isLocalRF: fromSqlBool(row.is_local_rf),
    onInternet: fromSqlBool(row.on_internet),
    digipeated: fromSqlBool(row.digipeated),
    qConstruct: textOrNull(row.q_construct),
    igate: textOrNull(row.igate),
    forwardedBy: textOrNull(row.forwarded_by),
    errors: listOf(row.errors).map(String),
    sentByUs: fromSqlBool(row.sent_by_us),
    ...(sentVia === '' ? {} : { sentVia: sentVia.split(',') }),
    ...(otherPaths.length > 0 && { otherPaths }),
    handled: parseHandled(textOrNull(row.handled)),
    copies: numberOf(row.copies),
  };
}

function copyOf(row: SqlRow): PacketCopy {
  return {
    id: numberOf(row.id),
    packetId: numberOf(row.packet_id),
    receivedAt: numberOf(row.received_at),
    transportId: textOf(row.transport_id),
    isLocalRF: fromSqlBool(row.is_local_rf),
    path: textOf(row.path),
    qConstruct: textOrNull(row.q_construct),
    igate: textOrNull(row.igate),
  };
}

function metaOf(row: SqlRow): CopyMeta {
  const transportId = textOf(row.transport_id);
  const qConstruct = textOrNull(row.q_construct);
  const igate = textOrNull(row.igate);
  return {
    transportId,
    isLocalRF: fromSqlBool(row.is_local_rf),
    onInternet: fromSqlBool(row.on_internet),
    receivedAt: numberOf(row.received_at),
    ...(transportId === REPLAY_TRANSPORT_ID && { fromCapture: true }),
    ...(qConstruct === null ? {} : { qConstruct }),
    ...(igate === null ? {} : { igate }),
  };
}

function severalLinks(links: readonly string[]): string | null {
  return links.length > 1 ? links.join(',') : null;
}

export function pathText(frame: Frame): string {
  return frame.path.map((hop) => formatCallsign(hop, true)).join(',');
}

/** That of a packet which the station sent: nobody has added anything to its line, but the link may have changed it. */
function pathOfLine(raw: string): string {
  return raw.slice(raw.indexOf('>'), raw.indexOf(':')).split(',').slice(1).join(',');
}

function payloadOf(raw: string): string {
  return raw.slice(raw.indexOf(':') + 1);
}
