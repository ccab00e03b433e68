import { isRecord } from '../../foundation/json';
import type { WorldCluster, WorldPoint } from '../../storage';
import { worldName } from './world-names';

/**
 * What the back-end answers about the world, read entry by entry: one that makes no sense is left out, and never the
 * others with it. Times come in seconds and are kept in milliseconds.
 */

export interface WorldStation {
  /** A callsign, or ";" and the name of an object. */
  readonly id: string;
  readonly name: string;
  readonly object: boolean;
  /** Who sent the report; for an object, who placed it. */
  readonly source: string;
  readonly latitude: number | null;
  readonly longitude: number | null;
  readonly symbol: string | null;
  readonly comment: string | null;
  readonly status: string | null;
  readonly path: string | null;
  readonly heardAt: number;
  readonly positionAt: number | null;
}

/** A line as it was heard. */
export interface WorldLine {
  readonly at: number;
  readonly line: string;
}

export interface WorldDetail {
  readonly station: WorldStation;
  /** The newest first. */
  readonly raw: readonly WorldLine[];
}

/** What a weather station reported within an hour, in the units of the air. */
export interface WorldWeatherHour {
  /** When the hour began. */
  readonly at: number;
  readonly samples: number;
  /** Degrees Fahrenheit. */
  readonly tempMin: number | null;
  readonly tempMax: number | null;
  readonly tempAvg: number | null;
  /** Miles per hour. */
  readonly wind: number | null;
  readonly gust: number | null;
  /** Degrees. */
  readonly direction: number | null;
  /** Hundredths of an inch. */
  readonly rain: number | null;
  /** Percent. */
  readonly humidity: number | null;
  /** Tenths of a hectopascal. */
  readonly pressure: number | null;
}

/** The time is the cursor for the next question: the server's own, in milliseconds. */
export type WorldChanges =
  | {
      readonly status: 'ok';
      readonly t: number;
      readonly points: readonly WorldPoint[];
      readonly gone: readonly string[];
    }
  /** The server no longer knows what has changed since. */
  | { readonly status: 'reset'; readonly t: number };

export const DOT_KINDS = [0, 1, 2, 3] as const;
/** Other, moving, weather, repeater or gate. */
export type DotKind = (typeof DOT_KINDS)[number];

/** A place where something was heard of late. */
export interface WorldPulseCell {
  readonly latitude: number;
  readonly longitude: number;
  readonly ageMs: number;
  readonly kind: DotKind;
}

export interface WorldPulse {
  readonly t: number;
  readonly cells: readonly WorldPulseCell[];
}

export function parseTileBody(
  body: unknown,
): { readonly points: readonly WorldPoint[]; readonly clusters: readonly WorldCluster[] } | null {
  if (!isOk(body) || !Array.isArray(body.p)) return null;
  return { points: body.p.flatMap(pointOf), clusters: listOf(body.c).flatMap(clusterOf) };
}

export function parseDetailBody(body: unknown): WorldDetail | null {
  const station = isOk(body) ? stationOf(body.station) : null;
  return station && { station, raw: listOf((body as Body).raw).flatMap(lineOf) };
}

export function parseSearchBody(body: unknown): readonly WorldStation[] | null {
  if (!isOk(body) || !Array.isArray(body.results)) return null;
  return body.results.flatMap((result) => stationOf(result) ?? []);
}

/** Hour by hour, the oldest first. */
export function parseWeatherBody(body: unknown): readonly WorldWeatherHour[] | null {
  if (!isOk(body) || !Array.isArray(body.cols) || !Array.isArray(body.hours)) return null;
  const columns = new Map(body.cols.map((name, index) => [String(name), index]));
  return body.hours.flatMap((row) => hourOf(row, columns)).sort((a, b) => a.at - b.at);
}

export function parseChangesBody(body: unknown): WorldChanges | null {
  if (!isRecord(body) || !isNumber(body.t)) return null;
  const { t } = body;
  if (body.status === 'reset') return { status: 'reset', t };
  if (body.status !== 'ok' || !Array.isArray(body.p)) return null;
  return { status: 'ok', t, points: body.p.flatMap(pointOf), gone: listOf(body.gone).filter(isText) };
}

export function parsePulseBody(body: unknown): WorldPulse | null {
  if (!isRecord(body) || !isNumber(body.t) || !Array.isArray(body.p)) return null;
  const cells: WorldPulseCell[] = [];
  // Thousands of places come as one flat list, four numbers for each.
  for (let index = 0; index + 4 <= body.p.length; index += 4) {
    const [latitude, longitude, age, kind] = body.p.slice(index, index + 4);
    if (!isNumber(latitude) || !isNumber(longitude) || !isNumber(age)) continue;
    cells.push({
      latitude: latitude / 10,
      longitude: longitude / 10,
      ageMs: age * 1000,
      kind: DOT_KINDS.find((known) => known === kind) ?? 0,
    });
  }
  return { t: body.t * 1000, cells };
}

type Body = Readonly<Record<string, unknown>>;

function isOk(body: unknown): body is Body {
  return isRecord(body) && body.status === 'ok';
}

function isNumber(value: unknown): value is number {
  return Number.isFinite(value);
}

/** A map breaks when it is led beyond a pole. */
function isLatitude(value: unknown): value is number {
  return isNumber(value) && Math.abs(value) <= 90;
}

function isText(value: unknown): value is string {
  return typeof value === 'string';
}

function numberOr<Other>(value: unknown, other: Other): number | Other {
  return isNumber(value) ? value : other;
}

function textOr<Other>(value: unknown, other: Other): string | Other {
  return isText(value) ? value : other;
}

function listOf(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : [];
}

function pointOf(entry: unknown): readonly WorldPoint[] {
  if (!Array.isArray(entry)) return [];
  const [id, latitude, longitude, symbol, reported, object] = entry as readonly unknown[];
  if (!isText(id) || !isLatitude(latitude) || !isNumber(longitude) || !isNumber(reported)) return [];
  return [
    {
      id,
      latitude,
      longitude,
      symbol: isText(symbol) && symbol.length === 2 ? symbol : null,
      reportedAt: reported * 1000,
      object: object === 1,
    },
  ];
}

function clusterOf(entry: unknown): readonly WorldCluster[] {
  const [latitude, longitude, count] = listOf(entry);
  return isLatitude(latitude) && isNumber(longitude) && isNumber(count) ? [{ latitude, longitude, count }] : [];
}

function stationOf(body: unknown): WorldStation | null {
  if (!isRecord(body) || !isText(body.id) || !isNumber(body.heard)) return null;
  const { id, heard, position } = body;
  return {
    id,
    name: textOr(body.name, worldName(id)),
    object: body.object === true,
    source: textOr(body.source, id),
    latitude: isLatitude(body.lat) ? body.lat : null,
    longitude: numberOr(body.lon, null),
    symbol: textOr(body.symbol, null),
    comment: textOr(body.comment, null),
    status: textOr(body.status, null),
    path: textOr(body.path, null),
    heardAt: heard * 1000,
    positionAt: isNumber(position) ? position * 1000 : null,
  };
}

function lineOf(entry: unknown): readonly WorldLine[] {
  const [seconds, line] = listOf(entry);
  return isNumber(seconds) && isText(line) ? [{ at: seconds * 1000, line }] : [];
}

function hourOf(row: unknown, columns: ReadonlyMap<string, number>): readonly WorldWeatherHour[] {
  if (!Array.isArray(row)) return [];
  const value = (column: string): number | null => numberOr(row[columns.get(column) ?? -1], null);
  const start = value('t');
  if (start === null) return [];
  return [
    {
      at: start * 1000,
      samples: value('n') ?? 0,
      tempMin: value('tmin'),
      tempMax: value('tmax'),
      tempAvg: value('tavg'),
      wind: value('wind'),
      gust: value('gust'),
      direction: value('dir'),
      rain: value('rain'),
      humidity: value('hum'),
      pressure: value('pres'),
    },
  ];
}
