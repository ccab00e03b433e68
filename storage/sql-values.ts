import type { MapSymbol } from '../core';
import { parseJson } from '../foundation/json';
import type { SqlDatabase, SqlRow, SqlValue } from './sql';

type Stored = SqlValue | undefined;

export async function queryOne(
  database: SqlDatabase,
  sql: string,
  params?: readonly SqlValue[],
): Promise<SqlRow | undefined> {
  return (await database.query(sql, params))[0];
}

/** The one number that a statement answers; 0 when it answers none. */
export async function queryNumber(database: SqlDatabase, sql: string, params?: readonly SqlValue[]): Promise<number> {
  return numberOf(Object.values((await queryOne(database, sql, params)) ?? {})[0]);
}

export function toSqlBool(value: boolean): 0 | 1 {
  return value ? 1 : 0;
}

export function fromSqlBool(value: Stored): boolean {
  return value === 1 || value === '1';
}

export function numberOrNull(value: Stored): number | null {
  return typeof value === 'number' ? value : null;
}

export function textOrNull(value: Stored): string | null {
  return typeof value === 'string' ? value : null;
}

/** A column that is never null by the schema; whatever else an odd file holds there reads as 0. */
export function numberOf(value: Stored): number {
  return numberOrNull(value) ?? 0;
}

/** A column that is never null by the schema; whatever else an odd file holds there reads as an empty text. */
export function textOf(value: Stored): string {
  return textOrNull(value) ?? '';
}

/** A list that a column holds as JSON; any other text of an odd file reads as an empty one. */
export function listOf(value: Stored): readonly unknown[] {
  const list = typeof value === 'string' ? parseJson(value) : null;
  return Array.isArray(list) ? list : [];
}

/** A map symbol is whole or none. */
export function symbolOf(table: Stored, code: Stored): MapSymbol | null {
  return typeof table === 'string' && typeof code === 'string' ? { table, code } : null;
}

/** A column's list of link ids with one more id in it, as an expression that takes `addHeardOnParams`. */
export function addHeardOn(column: string): string {
  return `CASE
    WHEN ? = '' THEN ${column}
    WHEN ${column} IS NULL OR ${column} = '' THEN ?
    WHEN instr(',' || ${column} || ',', ',' || ? || ',') > 0 THEN ${column}
    ELSE ${column} || ',' || ?
  END`;
}

export function addHeardOnParams(linkId: string): readonly SqlValue[] {
  return [linkId, linkId, linkId, linkId];
}

export function heardOnFrom(value: Stored): readonly string[] {
  return typeof value === 'string' && value !== '' ? value.split(',') : [];
}

/** Clocks that are kept right over the network go back a little now and then. */
const CLOCK_SLACK_MS = 60_000;

/**
 * When something was heard last, as an expression that takes `isLive`. What is heard now takes the place of a time that
 * is still to come: a clock was ahead. A recording tells nothing about the clock.
 */
export const LAST_HEARD = `CASE WHEN ? AND last_heard_at > excluded.last_heard_at + ${CLOCK_SLACK_MS}
  THEN excluded.last_heard_at ELSE max(last_heard_at, excluded.last_heard_at) END`;

/** One "?" for each value of an IN list. */
export function placeholders(count: number): string {
  return Array(count).fill('?').join(', ');
}

/** A text that LIKE is to find as it stands; the statement names the backslash as its ESCAPE. */
export function escapeLike(text: string): string {
  return text.replace(/[\\%_]/g, '\\$&');
}
