/*
 * Stores what a station's telemetry numbers mean in one `telemetry_defs` row per callsign and
 * SSID, and reads it back as lists of fixed length. A definition packet goes through `apply`,
 * where `storedPart` picks the columns and the time column for its kind, so the four kinds age
 * independently within the same row. `get` undoes the storage format and fills gaps with null,
 * false or the identity equation. `backfillDefinitions` sends logged packets down the same path,
 * so old and live packets follow one rule about which is newer.
 */
import {
  ANALOG_CHANNELS,
  DIGITAL_CHANNELS,
  IDENTITY_EQUATION,
  type Packet,
  parseCallsign,
  parseLine,
  type TelemetryDefinition,
  type TelemetryEquation,
} from '../../core';
import type { SqlDatabase, SqlValue } from '../sql';
import { listOf, numberOf, numberOrNull, queryOne, textOf, textOrNull } from '../sql-values';
import type { CopyMeta } from './packet-log';

/**
 * Length of the name and unit lists. An analogue channel's index is its own number from 0, and bit
 * n stands at `ANALOG_CHANNELS + n`.
 */
const CHANNELS = ANALOG_CHANNELS + DIGITAL_CHANNELS;

/** What the numbers of a station's telemetry reports mean: its analogue channels first, then its bits. */
export interface TelemetryDefinitionSet {
  /**
   * The text that `get` was asked with, not a form rebuilt from the parsed call and SSID.
   */
  readonly callsign: string;
  readonly names: readonly (string | null)[];
  readonly units: readonly (string | null)[];
  /**
   * One per analogue channel; bits have none.
   */
  readonly equations: readonly TelemetryEquation[];
  readonly bitSense: readonly boolean[];
  readonly projectTitle: string | null;
  /**
   * Receive time of the packet that the names came from, null until one was applied. The three
   * times below do the same for their parts.
   */
  readonly namesAt: number | null;
  readonly unitsAt: number | null;
  readonly equationsAt: number | null;
  readonly bitsAt: number | null;
}

/** Keeps the newest of each of the four definition messages that a station sends about its telemetry. */
export class TelemetryStore {
  private readonly database: SqlDatabase;

  constructor(database: SqlDatabase) {
    this.database = database;
  }

  /**
   * Gives a store whose statements run on the given transaction, so that definitions are written
   * or undone together with the caller's other work.
   */
  bound(transaction: SqlDatabase): TelemetryStore {
    return new TelemetryStore(transaction);
  }

  async apply(packet: Packet, meta: Pick<CopyMeta, 'receivedAt'>): Promise<void> {
    if (!packet.telemetryDefinition || !packet.message) return;
    // Definitions are addressed to the station that they describe, mostly the sender itself.
    const station = parseCallsign(packet.message.addressee);
    if (!station) return;
    // The column names put into the SQL below are literals from `storedPart`; what the packet says
    // travels as bound values.
    const { timeColumn, values } = storedPart(packet.telemetryDefinition);
    // Makes sure that a row exists, since the UPDATE below can't create one. For a known station
    // this does nothing and leaves the other parts as they are.
    await this.database.execute('INSERT OR IGNORE INTO telemetry_defs (call, ssid) VALUES (?, ?)', [
      station.call,
      station.ssid,
    ]);
    // The time check sits in the WHERE clause, so an older packet changes nothing. With names
    // stored at 2000, a PARM packet from 1000 is ignored, while one from 2000 or later replaces
    // them. The receive time is bound twice, first as the new value and last for the comparison.
    await this.database.execute(
      `UPDATE telemetry_defs SET ${Object.keys(values)
        .map((column) => `${column} = ?`)
        .join(', ')}, ${timeColumn} = ?
       WHERE call = ? AND ssid = ? AND (${timeColumn} IS NULL OR ${timeColumn} <= ?)`,
      [...Object.values(values), meta.receivedAt, station.call, station.ssid, meta.receivedAt],
    );
  }

  async get(callsign: string): Promise<TelemetryDefinitionSet | null> {
    const station = parseCallsign(callsign);
    if (!station) return null;
    const row = await queryOne(this.database, 'SELECT * FROM telemetry_defs WHERE call = ? AND ssid = ?', [
      station.call,
      station.ssid,
    ]);
    if (!row) return null;
    // Text such as '10' gives true, false, and then false for the remaining bits, because a
    // missing character isn't '1'.
    const bits = textOf(row.bit_sense);
    return {
      callsign,
      names: textsOf(row.names),
      units: textsOf(row.units),
      equations: equationsOf(row.equations),
      bitSense: Array.from({ length: DIGITAL_CHANNELS }, (_, bit) => bits[bit] === '1'),
      projectTitle: textOrNull(row.project_title),
      namesAt: numberOrNull(row.names_at),
      unitsAt: numberOrNull(row.units_at),
      equationsAt: numberOrNull(row.equations_at),
      bitsAt: numberOrNull(row.bits_at),
    };
  }

  async clear(): Promise<void> {
    await this.database.execute('DELETE FROM telemetry_defs');
  }
}

/** Fills the definitions from the packet log of a database that didn't keep them yet. */
export async function backfillDefinitions(database: SqlDatabase): Promise<number> {
  const store = new TelemetryStore(database);
  // LIKE is just a coarse filter, as the same letters may stand in an ordinary message;
  // `parseLine` decides. Oldest first, so that later definitions replace earlier ones.
  const rows = await database.query(
    `SELECT raw, received_at FROM packets
     WHERE type = 'message' AND (raw LIKE '%PARM.%' OR raw LIKE '%UNIT.%' OR raw LIKE '%EQNS.%' OR raw LIKE '%BITS.%')
     ORDER BY received_at`,
  );
  let applied = 0;
  for (const row of rows) {
    const receivedAt = numberOf(row.received_at);
    const packet = parseLine(textOf(row.raw), receivedAt);
    if (!packet?.telemetryDefinition) continue;
    // The time of the original reception is passed on, so a newer definition that is already
    // stored survives the backfill.
    await store.apply(packet, { receivedAt });
    // Counts packets that held a definition, including those that `apply` then passed over.
    applied++;
  }
  return applied;
}

function storedPart(definition: TelemetryDefinition): {
  readonly timeColumn: string;
  readonly values: Readonly<Record<string, SqlValue>>;
} {
  switch (definition.kind) {
    case 'PARM':
      return { timeColumn: 'names_at', values: { names: storedTexts(definition.names) } };
    case 'UNIT':
      return { timeColumn: 'units_at', values: { units: storedTexts(definition.units) } };
    case 'EQNS':
      return { timeColumn: 'equations_at', values: { equations: JSON.stringify(definition.equations) } };
    case 'BITS':
      return {
        timeColumn: 'bits_at',
        values: {
          bit_sense: definition.bitSense.map((bit) => (bit ? '1' : '0')).join(''),
          project_title: definition.projectTitle ?? null,
        },
      };
  }
}

function storedTexts(texts: readonly (string | null)[]): string {
  // Brings the list to exactly `CHANNELS` entries: a short one is padded with null and a longer
  // one cut. `||` also turns an empty text into null.
  return JSON.stringify(Array.from({ length: CHANNELS }, (_, channel) => texts[channel] || null));
}

function textsOf(stored: SqlValue | undefined): readonly (string | null)[] {
  const list = listOf(stored);
  // Checks the length and type again on reading, so a column without a usable list gives null for
  // the channels concerned.
  return Array.from({ length: CHANNELS }, (_, channel) => {
    const text = list[channel];
    return typeof text === 'string' && text !== '' ? text : null;
  });
}

function equationsOf(stored: SqlValue | undefined): readonly TelemetryEquation[] {
  const list = listOf(stored);
  return Array.from({ length: ANALOG_CHANNELS }, (_, channel) => {
    // An equation counts only with all three coefficients as numbers. Otherwise the channel gets
    // `IDENTITY_EQUATION` as a whole, not a mix of stored and default coefficients.
    const { a, b, c } = (list[channel] ?? {}) as Record<string, unknown>;
    return typeof a === 'number' && typeof b === 'number' && typeof c === 'number' ? { a, b, c } : IDENTITY_EQUATION;
  });
}
