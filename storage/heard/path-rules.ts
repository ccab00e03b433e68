import { type Frame, formatCallsign, isInternetBlocker, isOtherNetwork } from '../../core';

/** One hop of a digipeater path. */
export interface PathEntry {
  /** As written, without the "*" of a used hop. */
  readonly name: string;
  /** The call in capitals, without its SSID. */
  readonly base: string;
  /** It has repeated the packet. */
  readonly used: boolean;
}

/** Requests to "any digipeater". One that is marked used shows that the packet was repeated, but not by whom. */
const GENERIC_ALIAS = /^(?:(?:WIDE|TRACE)\d*|RELAY|ECHO|GATE|TEMP)$/;

/** Everybody who repeated the packet, in order, null for an unnamed one; null when the path is not one of the air. */
export function repeatersOfPath(path: string): readonly (string | null)[] | null {
  const entries = entriesOfPath(path);
  if (cameThroughOtherNetwork(entries)) return null;
  return beforeStop(entries)
    .filter((entry) => entry.used)
    .map((entry) => (GENERIC_ALIAS.test(entry.base) ? null : entry.name.toUpperCase()));
}

export function wasRepeatedOnAir(frame: Frame): boolean {
  return repeatedOnAir(entriesOfFrame(frame));
}

/** The digipeater that was first to repeat the packet, when the path names it. */
export function repeatingDigi(frame: Frame): string | null {
  return namedRepeater(entriesOfFrame(frame));
}

export function repeatedOnAir(entries: readonly PathEntry[]): boolean {
  return firstRepeater(entries) !== undefined;
}

export function namedRepeater(entries: readonly PathEntry[]): string | null {
  const first = firstRepeater(entries);
  return first && !GENERIC_ALIAS.test(first.base) ? first.name : null;
}

/** Reads a path as the packet log stores it. Only the last used hop may carry its mark, and implies those before it. */
export function entriesOfPath(path: string): readonly PathEntry[] {
  const hops = path.split(',').filter((hop) => hop !== '');
  const lastUsed = hops.findLastIndex((hop) => hop.endsWith('*'));
  return hops.map((hop, index) => {
    const name = hop.endsWith('*') ? hop.slice(0, -1) : hop;
    return { name, base: baseOf(name), used: index <= lastUsed };
  });
}

export function entriesOfFrame(frame: Frame): readonly PathEntry[] {
  return frame.path.map((hop) => ({
    name: formatCallsign(hop),
    base: hop.call.toUpperCase(),
    used: hop.used === true,
  }));
}

function firstRepeater(entries: readonly PathEntry[]): PathEntry | undefined {
  return cameThroughOtherNetwork(entries) ? undefined : beforeStop(entries).find((entry) => entry.used);
}

function cameThroughOtherNetwork(entries: readonly PathEntry[]): boolean {
  return entries.some((entry) => isOtherNetwork(entry.base));
}

/** What stands behind a request to gateways says nothing about who repeated the packet. */
function beforeStop(entries: readonly PathEntry[]): readonly PathEntry[] {
  const stop = entries.findIndex((entry) => isInternetBlocker(entry.base));
  return stop < 0 ? entries : entries.slice(0, stop);
}

function baseOf(name: string): string {
  const dash = name.indexOf('-');
  return (dash < 0 ? name : name.slice(0, dash)).toUpperCase();
}
