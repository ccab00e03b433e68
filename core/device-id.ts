/** What the public APRS device-identification database says about one program or radio. */
interface DeviceFacts {
  readonly vendor: string | null;
  readonly model: string | null;
  readonly os: string | null;
  /** The id of its class. */
  readonly deviceClass: string | null;
}

/** A pattern of the destination calls that a device sends to. "?" is any character, "*" any rest. */
interface TocallEntry extends DeviceFacts {
  readonly pattern: string;
  /** How many characters of the pattern stand for themselves. */
  readonly literals: number;
  /** The pattern holds a "*". */
  readonly open: boolean;
}

/** Two characters at the end of a Mic-E comment. */
interface MicECode extends DeviceFacts {
  readonly suffix: string;
}

/** One character at the start of a Mic-E comment, mostly with one at the end. */
interface LegacyMicECode extends DeviceFacts {
  readonly prefix: string;
  readonly suffix: string | null;
}

interface DeviceClass {
  readonly shown: string;
  readonly description: string;
}

export interface DeviceIdDatabase {
  readonly generatedAt: string | null;
  readonly entries: readonly TocallEntry[];
  readonly micE: readonly MicECode[];
  readonly micELegacy: readonly LegacyMicECode[];
  readonly classes: ReadonlyMap<string, DeviceClass>;
}

export interface DeviceInfo extends DeviceFacts {
  /** The name shown for its class. */
  readonly className: string | null;
  /** The pattern or code that identified it. */
  readonly matched: string;
}

type JsonRecord = Readonly<Record<string, unknown>>;

/** Reads the published JSON; null when it is something else. */
export function parseDeviceIdDatabase(json: unknown): DeviceIdDatabase | null {
  if (!isRecord(json) || !isRecord(json.tocalls)) return null;
  const entries = recordsIn(json.tocalls)
    .filter(([pattern]) => pattern !== '')
    .map(([pattern, value]) => ({
      pattern,
      ...readFacts(value),
      literals: pattern.replace(/[?*]/g, '').length,
      open: pattern.includes('*'),
    }));
  if (entries.length === 0) return null;
  return {
    generatedAt: isRecord(json.meta) ? readText(json.meta.generation_time) : null,
    entries,
    micE: recordsIn(json.mice)
      .filter(([suffix]) => suffix.length === 2)
      .map(([suffix, value]) => ({ suffix, ...readFacts(value) })),
    micELegacy: recordsIn(json.micelegacy)
      .map(([, value]) => ({
        prefix: readText(value.prefix) ?? '',
        suffix: readText(value.suffix),
        ...readFacts(value),
      }))
      .filter(({ prefix, suffix }) => prefix.length === 1 && (suffix === null || suffix.length === 1)),
    classes: new Map(
      recordsIn(json.classes).map(([id, value]) => [
        id,
        { shown: readText(value.shown) ?? id, description: readText(value.description) ?? '' },
      ]),
    ),
  };
}

export function looksLikeTocall(text: string): boolean {
  return /^[A-Z0-9]{3,6}$/.test(text.trim().toUpperCase());
}

/**
 * The device that sends to a destination call, by the most specific pattern that fits. Null also where the database only
 * says that nobody knows it, as for "APRS".
 */
export function lookupTocall(database: DeviceIdDatabase, destination: string): DeviceInfo | null {
  const call = destination.trim().toUpperCase();
  if (call === '') return null;
  let best: TocallEntry | null = null;
  for (const entry of database.entries) {
    if (matchesPattern(call, entry) && (best === null || isMoreSpecific(entry, best))) best = entry;
  }
  const info = best && deviceInfo(database, best, best.pattern);
  return info && describeDevice(info) !== null ? info : null;
}

/** The device behind the codes in a Mic-E comment, and the comment without them. */
export function lookupMicEDevice(
  database: DeviceIdDatabase,
  comment: string,
): { readonly info: DeviceInfo; readonly comment: string } | null {
  const legacy = findLegacyCode(database.micELegacy, comment);
  if (legacy) {
    const text = comment.slice(1, legacy.suffix === null ? undefined : -1);
    return { info: deviceInfo(database, legacy, legacy.prefix + (legacy.suffix ?? '')), comment: text.trim() };
  }
  // Some codes end in a blank, which is no longer there once a comment has been trimmed.
  for (const text of [comment, `${comment} `]) {
    const code = database.micE.find(({ suffix }) => text.endsWith(suffix));
    if (code) return { info: deviceInfo(database, code, code.suffix), comment: text.slice(0, -2).trim() };
  }
  return null;
}

export function describeDevice(info: DeviceInfo): string | null {
  return [info.vendor, info.model].filter(Boolean).join(' ') || info.className;
}

function matchesPattern(call: string, { pattern, open }: TocallEntry): boolean {
  const fixed = open ? pattern.slice(0, pattern.indexOf('*')) : pattern;
  if (open ? call.length < fixed.length : call.length !== fixed.length) return false;
  for (let i = 0; i < fixed.length; i++) if (fixed[i] !== '?' && fixed[i] !== call[i]) return false;
  return true;
}

function isMoreSpecific(entry: TocallEntry, than: TocallEntry): boolean {
  return entry.literals > than.literals || (entry.literals === than.literals && !entry.open && than.open);
}

function findLegacyCode(codes: readonly LegacyMicECode[], comment: string): LegacyMicECode | undefined {
  const withPrefix = codes.filter(({ prefix }) => comment.startsWith(prefix));
  const withBoth = withPrefix.find(({ suffix }) => suffix !== null && comment.length >= 2 && comment.endsWith(suffix));
  return withBoth ?? withPrefix.find(({ suffix }) => suffix === null);
}

function deviceInfo(database: DeviceIdDatabase, facts: DeviceFacts, matched: string): DeviceInfo {
  const { vendor, model, os, deviceClass } = facts;
  const className = deviceClass === null ? null : (database.classes.get(deviceClass)?.shown ?? null);
  return { vendor, model, os, deviceClass, className, matched };
}

function readFacts(value: JsonRecord): DeviceFacts {
  return {
    vendor: readName(value.vendor),
    model: readName(value.model),
    os: readText(value.os),
    deviceClass: readText(value.class),
  };
}

function readName(value: unknown): string | null {
  const name = readText(value);
  return name?.toLowerCase() === 'unknown' ? null : name;
}

function readText(value: unknown): string | null {
  return typeof value === 'string' ? value.trim() || null : null;
}

function isRecord(value: unknown): value is JsonRecord {
  return typeof value === 'object' && value !== null;
}

function recordsIn(value: unknown): [string, JsonRecord][] {
  if (!isRecord(value)) return [];
  return Object.entries(value).filter((member): member is [string, JsonRecord] => isRecord(member[1]));
}
