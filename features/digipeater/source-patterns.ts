/*
 * Turns typed source filters into patterns, drops the redundant ones and tests callsigns against
 * what is left. Text goes through parseSourcePattern, which handles a call with a star in it here
 * and leaves the rest to the roster's parser; a list keeps what could be read and reports the rest
 * with a reason. Parsing puts its input in upper case, while matching compares strings as they
 * stand, so a pattern built elsewhere has to bring the right case.
 */
import type { Callsign } from '../../core';
import { formatRosterEntry, parseRosterEntry, splitAtDash } from '../igate/roster';

/** The stations that a digipeater repeats for: one of them, every SSID of a callsign, or all that begin alike. */
export interface SourcePattern {
  readonly call: string;
  readonly prefix: boolean;
  /**
   * Absent where every SSID counts, and for a prefix.
   */
  readonly ssid?: number;
}

export type SourceRejection = 'empty' | 'not-a-callsign' | 'bad-ssid' | 'bad-wildcard';

type SourceReading =
  { readonly ok: true; readonly pattern: SourcePattern } | { readonly ok: false; readonly reason: SourceRejection };

export function parseSourcePattern(text: string): SourceReading {
  const typed = text.trim().toUpperCase();
  const [call, ssid] = splitAtDash(typed);
  if (call.includes('*')) return parsePrefix(call, ssid);
  const reading = parseRosterEntry(typed);
  if (reading.ok) return { ok: true, pattern: { ...reading.entry, prefix: false } };
  return { ok: false, reason: reading.reason === 'wildcard-not-ssid' ? 'bad-wildcard' : reading.reason };
}

function parsePrefix(call: string, ssid: string | undefined): SourceReading {
  // Cuts the last character whatever it is, so a star anywhere else stays behind and is refused:
  // AB* gives AB, but *AB gives *A and A*B gives A*. A lone star leaves nothing and is refused
  // too.
  const prefix = call.slice(0, -1);
  if (prefix === '' || prefix.includes('*')) return { ok: false, reason: 'bad-wildcard' };
  if (!/^[A-Z0-9]{1,6}$/.test(prefix)) return { ok: false, reason: 'not-a-callsign' };
  // AB*-* means the same as AB*. A number after a prefix, as in AB*-7, is refused, since the
  // pattern returned below has no SSID to keep it in.
  if (ssid !== undefined && ssid !== '*') return { ok: false, reason: 'bad-wildcard' };
  return { ok: true, pattern: { call: prefix, prefix: true } };
}

export function formatSourcePattern(pattern: SourcePattern): string {
  return pattern.prefix ? `${pattern.call}*` : formatRosterEntry(pattern);
}

export function sourcePatternMatches({ call, prefix, ssid }: SourcePattern, callsign: Callsign): boolean {
  if (prefix) return callsign.call.startsWith(call);
  return callsign.call === call && (ssid === undefined || ssid === callsign.ssid);
}

export function sourcesMatch(patterns: readonly SourcePattern[], callsign: Callsign): boolean {
  return patterns.some((pattern) => sourcePatternMatches(pattern, callsign));
}

/** A list as it was typed: its patterns, each once and none that another one covers, and what can't be read. */
export function parseSourceList(texts: readonly string[]): {
  readonly patterns: readonly SourcePattern[];
  readonly rejected: readonly { readonly text: string; readonly reason: SourceRejection }[];
} {
  const patterns = new Map<string, SourcePattern>();
  const rejected: { text: string; reason: SourceRejection }[] = [];
  for (const text of texts.map((typed) => typed.trim()).filter(Boolean)) {
    const reading = parseSourcePattern(text);
    if (!reading.ok) rejected.push({ text, reason: reading.reason });
    else if (!patterns.has(formatSourcePattern(reading.pattern))) {
      patterns.set(formatSourcePattern(reading.pattern), reading.pattern);
    }
  }
  const all = [...patterns.values()];
  // Only a one-sided cover drops a pattern: two that covered each other would otherwise both
  // vanish. Of AB*, AB1* and AB1CD-7, AB* alone stays.
  const isCovered = (pattern: SourcePattern) => all.some((other) => covers(other, pattern) && !covers(pattern, other));
  return { patterns: all.filter((pattern) => !isCovered(pattern)), rejected };
}

function covers(one: SourcePattern, other: SourcePattern): boolean {
  if (one.prefix) return other.call.startsWith(one.call);
  return !other.prefix && one.call === other.call && (one.ssid === undefined || one.ssid === other.ssid);
}
