import type { MapSymbol } from '../../core';

/** In the world feed an object's id is its name behind a semicolon, as on the air; a station's is its callsign. */
const OBJECT_MARK = ';';

export function isWorldObject(id: string): boolean {
  return id.startsWith(OBJECT_MARK);
}

export function worldName(id: string): string {
  return isWorldObject(id) ? id.slice(OBJECT_MARK.length) : id;
}

export function worldObjectId(name: string): string {
  return OBJECT_MARK + name;
}

/** Null for anything but two characters, the table's first. */
export function worldSymbol(symbol: string | null): MapSymbol | null {
  return symbol?.length === 2 ? { table: symbol[0]!, code: symbol[1]! } : null;
}
