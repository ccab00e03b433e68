import type { DigiRule } from '../../config/digipeater-settings';
import {
  type Callsign,
  callsignEquals,
  type Frame,
  formatCallsign,
  formatTnc2,
  isInternetCall,
  MAX_DIGIPEATERS,
  parseCallsign,
} from '../../core';
import { TxLimiter } from '../igate/tx-limiter';

/** The most hops that a packet may ask an alias for. */
export const MAX_HOPS_EVER = 3;
export const DEFAULT_MAX_HOPS = 2;
export const DEFAULT_VISCOUS_MS = 5_000;
const OWN_CALLSIGN_RULE_ID = 'own-callsign';

export const DIGI_TX_LIMIT_PER_MINUTE = 20;
export const DIGI_TX_LIMIT_PER_FIVE_MINUTES = 60;
const DIGI_TX_DEDUPE_MS = 30_000;

type DigiRefusal =
  | 'not-from-rf'
  | 'our-own-transmission'
  | 'empty-payload'
  | 'already-ours'
  | 'from-internet'
  | 'path-exhausted'
  | 'too-many-hops';

interface DigipeatContext {
  readonly ourCallsign: Callsign;
  readonly isLocalRF: boolean;
  readonly sentByUs: boolean;
  readonly fromCapture: boolean;
}

const WIDENING_HOP = /^([A-Z]+)([1-7])$/;

/** What no rule may repeat, or null. */
export function policyAllowsDigipeat(frame: Frame, context: DigipeatContext): DigiRefusal | null {
  const { path, payload, source } = frame;
  if (context.fromCapture || !context.isLocalRF) return 'not-from-rf';
  if (context.sentByUs || callsignEquals(source, context.ourCallsign)) return 'our-own-transmission';
  if (payload === '') return 'empty-payload';
  if (path.some((hop) => hop.used && callsignEquals(hop, context.ourCallsign))) return 'already-ours';
  if (path.some((hop) => isInternetCall(hop.call))) return 'from-internet';
  const next = path[nextUnusedHop(frame)];
  if (next === undefined) return 'path-exhausted';
  const widening = WIDENING_HOP.exec(next.call);
  const asksTooMuch = widening !== null && (Number(widening[2]) > MAX_HOPS_EVER || next.ssid > MAX_HOPS_EVER);
  return asksTooMuch ? 'too-many-hops' : null;
}

export function nextUnusedHop(frame: Frame): number {
  return frame.path.findIndex((hop) => !hop.used);
}

export function usedHops(frame: Frame): readonly Callsign[] {
  return frame.path.filter((hop) => hop.used).map(({ call, ssid }) => ({ call, ssid }));
}

/** Whether a rule answers to a hop. With two hops allowed, "WIDE" answers to WIDE1-1 up to WIDE2-2. */
export function ruleClaimsHop(rule: DigiRule, hop: Callsign): boolean {
  const alias = rule.alias.trim().toUpperCase();
  if (alias === '') return false;
  if (rule.aliasType === 'exact') {
    const address = parseCallsign(alias);
    return address !== null && callsignEquals(address, hop);
  }
  const [, letters, digit] = WIDENING_HOP.exec(hop.call) ?? [];
  const limit = Math.min(rule.maxHops, MAX_HOPS_EVER);
  return letters === alias && Number(digit) <= limit && hop.ssid >= 1 && hop.ssid <= limit;
}

interface DigiMatch {
  readonly rule: DigiRule;
  /** The hop of the path that the rule answers to. */
  readonly hopIndex: number;
}

/** The first rule that answers to the next hop, also when it drops the packet; at last the station's own callsign. */
export function matchDigiRule(
  frame: Frame,
  fromChannelId: string,
  rules: readonly DigiRule[],
  ourCallsign: Callsign,
): DigiMatch | null {
  const hopIndex = nextUnusedHop(frame);
  const hop = frame.path[hopIndex];
  if (hop === undefined) return null;
  const listens = ({ enabled, fromChannelIds }: DigiRule) =>
    enabled && (fromChannelIds.length === 0 || fromChannelIds.includes(fromChannelId));
  const rule = rules
    .filter(listens)
    .sort((a, b) => a.priority - b.priority)
    .find((candidate) => ruleClaimsHop(candidate, hop));
  if (rule) return { rule, hopIndex };
  return callsignEquals(hop, ourCallsign) ? { rule: ownCallsignRule(ourCallsign), hopIndex } : null;
}

/** Whoever routes a packet by this station's name is repeated without any rule. */
export function ownCallsignRule(callsign: Callsign): DigiRule {
  return {
    id: OWN_CALLSIGN_RULE_ID,
    enabled: true,
    priority: Number.MAX_SAFE_INTEGER,
    fromChannelIds: [],
    toChannelIds: [],
    alias: formatCallsign(callsign),
    aliasType: 'exact',
    maxHops: 1,
    action: 'repeat',
    viscousMs: 0,
  };
}

/** The frame as this station repeats it, or null where its path has no room left. */
export function digipeatFrame(frame: Frame, { rule, hopIndex }: DigiMatch, ourCallsign: Callsign): Frame | null {
  const claimed = frame.path[hopIndex];
  if (claimed === undefined) return null;
  const isLastOfAlias = rule.aliasType === 'exact' || claimed.ssid <= 1;
  const left = isLastOfAlias ? [] : [{ call: claimed.call, ssid: claimed.ssid - 1 }];
  const ours = { call: ourCallsign.call, ssid: ourCallsign.ssid, used: true };
  const path = [...frame.path.slice(0, hopIndex), ours, ...left, ...frame.path.slice(hopIndex + 1)];
  if (path.length > MAX_DIGIPEATERS) return null;
  const { source, destination, payload } = frame;
  const repeated = { source, destination, payload, path, raw: '' };
  return { ...repeated, raw: formatTnc2(repeated) };
}

export function digiLimiter(): TxLimiter {
  return new TxLimiter({
    perMinute: DIGI_TX_LIMIT_PER_MINUTE,
    perFiveMinutes: DIGI_TX_LIMIT_PER_FIVE_MINUTES,
    dedupeMs: DIGI_TX_DEDUPE_MS,
  });
}
