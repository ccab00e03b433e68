/*
 * Reads, writes and matches the stations whose positions may go on the air. Typed text becomes
 * entries through parseRosterEntry, and formatRosterEntry gives each its one written form, which
 * parseRoster also uses as the key for finding repeats. An entry without an SSID stands for the
 * whole callsign, written with "-*".
 */
import { type Callsign, formatCallsign, parseRfCallsign } from '../../core';

/** One station whose positions the gate may transmit; without an SSID every one of its callsign's. */
export interface RosterEntry {
  readonly call: string;
  readonly ssid?: number;
}

export type RosterRejection = 'empty' | 'wildcard-not-ssid' | 'not-a-callsign' | 'bad-ssid';

type RosterReading =
  { readonly ok: true; readonly entry: RosterEntry } | { readonly ok: false; readonly reason: RosterRejection };

const ON_AIR_CALL = /^[A-Z0-9]{1,6}$/;

/**
 * Case and outer blanks don't matter. "q7pal-*" gives the call Q7PAL without an SSID, while
 * "Q7*-9" and "Q7PAL-1*" are refused, because the star may only stand for the whole SSID.
 */
export function parseRosterEntry(text: string): RosterReading {
  const typed = text.trim().toUpperCase();
  if (typed === '') return { ok: false, reason: 'empty' };
  const [call, ssid] = splitAtDash(typed);
  const isOnAir = ON_AIR_CALL.test(call);
  if (call.includes('*')) return { ok: false, reason: 'wildcard-not-ssid' };
  if (ssid === '*') return isOnAir ? { ok: true, entry: { call } } : { ok: false, reason: 'not-a-callsign' };
  if (ssid?.includes('*')) return { ok: false, reason: 'wildcard-not-ssid' };
  const callsign = parseRfCallsign(typed);
  // A well-formed call that still can't be read must fail by what follows it, hence the different
  // reasons.
  if (callsign === null) return { ok: false, reason: isOnAir ? 'bad-ssid' : 'not-a-callsign' };
  return { ok: true, entry: { call: callsign.call, ssid: callsign.ssid } };
}

/** The text before the first dash, and what follows it where there is one. */
export function splitAtDash(text: string): readonly [call: string, ssid?: string] {
  const dash = text.indexOf('-');
  return dash < 0 ? [text] : [text.slice(0, dash), text.slice(dash + 1)];
}

export function formatRosterEntry({ call, ssid }: RosterEntry): string {
  return ssid === undefined ? `${call}-*` : formatCallsign({ call, ssid });
}

/**
 * An undefined SSID matches any, but 0 is an SSID like others and matches only itself.
 */
export function rosterEntryMatches(entry: RosterEntry, callsign: Callsign): boolean {
  return entry.call === callsign.call && (entry.ssid === undefined || entry.ssid === callsign.ssid);
}

export function rosterMatches(roster: readonly RosterEntry[], callsign: Callsign): boolean {
  return roster.some((entry) => rosterEntryMatches(entry, callsign));
}

/** A list as it was typed: its entries, each once and none that another one covers, and what can't be read. */
export function parseRoster(texts: readonly string[]): {
  readonly entries: readonly RosterEntry[];
  readonly rejected: readonly { readonly text: string; readonly reason: RosterRejection }[];
} {
  const entries = new Map<string, RosterEntry>();
  const rejected: { text: string; reason: RosterRejection }[] = [];
  for (const text of texts.map((typed) => typed.trim()).filter(Boolean)) {
    const reading = parseRosterEntry(text);
    if (!reading.ok) rejected.push({ text, reason: reading.reason });
    else if (!entries.has(formatRosterEntry(reading.entry)))
      entries.set(formatRosterEntry(reading.entry), reading.entry);
  }
  // Looked up after the whole list is read, so order doesn't matter: "Q7PAL-9" is dropped whether
  // "Q7PAL-*" comes before or after it.
  const isCovered = ({ call, ssid }: RosterEntry) => ssid !== undefined && entries.has(`${call}-*`);
  return { entries: [...entries.values()].filter((entry) => !isCovered(entry)), rejected };
}
