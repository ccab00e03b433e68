import { base64ToBytes, bytesToBase64 } from '../foundation/base64';
import { type Data, isPlainRecord } from '../foundation/state/keep-unchanged';

/** Whoever gives a function to the other end knows its arguments; here it is any. */
// biome-ignore lint/suspicious/noExplicitAny: only `any` accepts functions of every signature
export type AnyFunction = (...args: any[]) => unknown;

/**
 * JSON knows neither maps, sets and bytes nor functions. They cross as a pair of what they are and what is in them,
 * under this one name. Everything else, which is nearly all that crosses, is handed on as it is, uncopied.
 */
const SPECIAL = '$';

/** A longer list goes ahead of what holds it: readying and reading it in one go would hold up the station's links. */
export const LONGEST_LIST = 500;

interface PackingRules {
  /** The number that the other end calls a function by. */
  readonly numberOf: (given: AnyFunction) => number;
  /** The number under which the other end will have a long list. */
  readonly sendAhead: (list: readonly unknown[]) => number;
}

/** Makes the function that readies values for JSON. */
export function packer({ numberOf, sendAhead }: PackingRules): (value: unknown) => unknown {
  function pack(value: unknown): unknown {
    if (typeof value === 'number') return Number.isFinite(value) ? value : special('number', String(value));
    if (typeof value === 'function') return special('function', numberOf(value as AnyFunction));
    if (typeof value !== 'object' || value === null) return value;
    if (Array.isArray(value)) {
      return value.length > LONGEST_LIST ? special('list', sendAhead(value)) : mapRows(value, packRow);
    }
    if (isPlainRecord(value)) {
      const packed = mapMembers(value, pack);
      return SPECIAL in value ? special('record', packed) : packed;
    }
    if (value instanceof Map) return special('map', pack([...value]));
    if (value instanceof Set) return special('set', pack([...value]));
    if (value instanceof Uint8Array) return special('bytes', bytesToBase64(value));
    if (value instanceof Error) return special('error', [value.name, value.message]);
    const kind = value.constructor.name;
    throw new Error(`a ${kind} can't cross between station and window, only plain data and functions`);
  }

  // JSON leaves out a member that is undefined, which is the same to its reader, but turns a missing argument into null.
  const packRow = (row: unknown) => (row === undefined ? special('undefined', 0) : pack(row));
  return pack;
}

function special(kind: string, content: unknown): Data {
  return { [SPECIAL]: [kind, content] };
}

interface UnpackingRules {
  readonly functionOf: (number: number) => AnyFunction;
  readonly listOf: (number: number) => readonly unknown[];
}

/** Makes the function that gives back what the other end has packed, after JSON has read it. */
export function unpacker({ functionOf, listOf }: UnpackingRules): (value: unknown) => unknown {
  return function unpack(value: unknown): unknown {
    if (Array.isArray(value)) return mapRows(value, unpack);
    if (!isPlainRecord(value)) return value;
    if (!(SPECIAL in value)) return mapMembers(value, unpack);

    const [kind, content] = value[SPECIAL] as [string, never];
    switch (kind) {
      case 'number':
        return Number(content);
      case 'function':
        return functionOf(content);
      case 'list':
        return listOf(content);
      case 'undefined':
        return undefined;
      case 'record':
        return mapMembers(content, unpack);
      case 'map':
        return new Map(unpack(content) as [unknown, unknown][]);
      case 'set':
        return new Set(unpack(content) as unknown[]);
      case 'bytes':
        return base64ToBytes(content);
      case 'error':
        return Object.assign(new Error(content[1]), { name: content[0] });
      default:
        throw new Error(`nothing called "${kind}" can cross between station and window`);
    }
  };
}

// Both answer what they were given when nothing in it had to change, and 10,000 rows pass through them in one go.

function mapRows(rows: readonly unknown[], map: (row: unknown) => unknown): readonly unknown[] {
  let mapped: unknown[] | null = null;
  for (let i = 0; i < rows.length; i++) {
    const row = map(rows[i]);
    if (row === rows[i]) continue;
    mapped ??= [...rows];
    mapped[i] = row;
  }
  return mapped ?? rows;
}

function mapMembers(record: Data, map: (member: unknown) => unknown): Data {
  let mapped: Record<string, unknown> | null = null;
  for (const name in record) {
    const member = map(record[name]);
    if (member === record[name]) continue;
    mapped ??= { ...record };
    mapped[name] = member;
  }
  return mapped ?? record;
}
