import { DEFAULT_MAX_HOPS, DEFAULT_VISCOUS_MS, MAX_HOPS_EVER } from '../features/digipeater/digi-rules';
import {
  formatSourcePattern,
  parseSourceList,
  type SourcePattern,
  type SourceRejection,
} from '../features/digipeater/source-patterns';
import { isRecord } from '../foundation/json';
import { integerWithin, oneOf, textOr, textsOf } from '../foundation/state/stored-values';
import type { MessageKey } from '../i18n/catalog';
import type { Channel } from '../links/channels/channel';

export interface DigipeaterSettings {
  readonly enabled: boolean;
  /** Where the rules came from; the digipeater goes by the rules alone. */
  readonly preset: DigiPreset;
  readonly rules: readonly DigiRule[];
  /** Repeat only for the stations of `sources`. */
  readonly sourcesOnly: boolean;
  /** "N0CALL-9", "N0CALL-*" for every SSID, or "N0*" for every callsign that begins so. */
  readonly sources: readonly string[];
}

export type DigiPreset = 'fill-in' | 'wide-area' | 'custom';

export interface DigiRule {
  readonly id: string;
  readonly enabled: boolean;
  /** The lowest is tried first. */
  readonly priority: number;
  /** The radio channels it listens on; none means any. */
  readonly fromChannelIds: readonly string[];
  /** The radio channels it repeats on; none means the one that heard the packet. */
  readonly toChannelIds: readonly string[];
  readonly alias: string;
  /** "widen" answers to the alias with a digit and a count of hops, as WIDE2-2; "exact" to that address and no other. */
  readonly aliasType: 'widen' | 'exact';
  readonly maxHops: number;
  readonly action: 'repeat' | 'drop';
  /** How long a packet is held: when another digipeater repeats it meanwhile, this one stays silent. */
  readonly viscousMs: number;
}

const MAX_VISCOUS_MS = 30_000;
const MAX_PRIORITY = 999;

export const DEFAULT_DIGIPEATER: DigipeaterSettings = {
  enabled: false,
  preset: 'fill-in',
  rules: [],
  sourcesOnly: false,
  sources: [],
};

export function normalizeDigipeater(stored: unknown): DigipeaterSettings {
  if (!isRecord(stored)) return DEFAULT_DIGIPEATER;
  return {
    enabled: stored.enabled === true,
    preset: oneOf(stored.preset, ['wide-area', 'custom'], 'fill-in'),
    rules: Array.isArray(stored.rules) ? stored.rules.flatMap(storedRule) : [],
    sourcesOnly: stored.sourcesOnly === true,
    sources: textsOf(stored.sources),
  };
}

function storedRule(stored: unknown, place: number): readonly DigiRule[] {
  if (!isRecord(stored)) return [];
  const alias = textOr(stored.alias, '').trim().toUpperCase();
  if (alias === '') return [];
  return [
    {
      id: textOr(stored.id, '') || `rule-${place}`,
      enabled: stored.enabled !== false,
      priority: integerWithin(stored.priority, 0, MAX_PRIORITY, place),
      fromChannelIds: ruleChannels(stored.fromChannelIds, stored.fromChannelId),
      toChannelIds: ruleChannels(stored.toChannelIds, stored.toChannelId),
      alias,
      aliasType: stored.aliasType === 'exact' ? 'exact' : 'widen',
      maxHops: integerWithin(stored.maxHops, 1, MAX_HOPS_EVER, DEFAULT_MAX_HOPS),
      action: stored.action === 'drop' ? 'drop' : 'repeat',
      viscousMs: integerWithin(stored.viscousMs, 0, MAX_VISCOUS_MS, 0),
    },
  ];
}

/** A rule of an older version names one channel. */
function ruleChannels(list: unknown, single: unknown): readonly string[] {
  const ids = Array.isArray(list) ? textsOf(list) : textsOf([single]);
  return [...new Set(ids)].filter((id) => id !== '');
}

export function presetRules(preset: DigiPreset): readonly DigiRule[] {
  // A fill-in digipeater helps stations that nobody else hears, so it waits whether somebody does.
  if (preset === 'fill-in') return [{ ...blankRule('fill-in'), maxHops: 1, viscousMs: DEFAULT_VISCOUS_MS }];
  return preset === 'wide-area' ? [blankRule('wide-area')] : [];
}

export function blankRule(id: string): DigiRule {
  return {
    id,
    enabled: true,
    priority: 0,
    fromChannelIds: [],
    toChannelIds: [],
    alias: 'WIDE',
    aliasType: 'widen',
    maxHops: DEFAULT_MAX_HOPS,
    action: 'repeat',
    viscousMs: 0,
  };
}

export function renumbered(rules: readonly DigiRule[]): readonly DigiRule[] {
  return rules.map((rule, priority) => ({ ...rule, priority }));
}

/** Moves a rule one place up (-1) or down (+1). */
export function moveRule(rules: readonly DigiRule[], from: number, step: 1 | -1): readonly DigiRule[] {
  const rule = rules[from];
  const neighbour = rules[from + step];
  if (!rule || !neighbour) return rules;
  return renumbered(rules.map((other) => (other === rule ? neighbour : other === neighbour ? rule : other)));
}

/** The hops that a rule answers to: "WIDE1-1 – WIDE2-2". */
export function ruleMatchText({ alias, aliasType, maxHops }: DigiRule): string {
  if (aliasType === 'exact') return alias;
  const hops = Math.min(MAX_HOPS_EVER, Math.max(1, maxHops));
  const first = `${alias}1-1`;
  return hops === 1 ? first : `${first} – ${alias}${hops}-${hops}`;
}

export function digiRfChannels(channels: readonly Channel[]): readonly Channel[] {
  return digiAllRfChannels(channels).filter(({ enabled }) => enabled);
}

export function digiAllRfChannels(channels: readonly Channel[]): readonly Channel[] {
  return channels.filter(({ type }) => type !== 'aprs-is');
}

export function digiOutChannelIds({ toChannelIds }: DigiRule, heardOn: string): readonly string[] {
  return toChannelIds.length > 0 ? toChannelIds : [heardOn];
}

export const DIGI_BLOCKER_LABEL = {
  'no-callsign': 'digipeater.blocker.noCallsign',
  'no-rf-channel': 'digipeater.blocker.noRfChannel',
  'receive-only': 'digipeater.blocker.receiveOnly',
  'no-rules': 'digipeater.blocker.noRules',
  'no-sources': 'digipeater.blocker.noSources',
} as const satisfies Readonly<Record<string, MessageKey>>;

type DigiBlocker = keyof typeof DIGI_BLOCKER_LABEL;

/** Why nothing, or hardly anything, can be repeated, whether the digipeater is switched on or not. */
export function digiBlocker(
  settings: DigipeaterSettings,
  channels: readonly Channel[],
  stationCallsign: string,
): DigiBlocker | null {
  if (stationCallsign.trim() === '') return 'no-callsign';
  const radios = digiRfChannels(channels);
  if (radios.length === 0) return 'no-rf-channel';
  if (!radios.some(({ isTransmit }) => isTransmit)) return 'receive-only';
  if (settings.sourcesOnly && digiSourcePatterns(settings).length === 0) return 'no-sources';
  return settings.rules.length === 0 && settings.preset === 'custom' ? 'no-rules' : null;
}

export const DIGI_SOURCE_REJECTION_LABEL: Readonly<Record<SourceRejection, MessageKey>> = {
  empty: 'digipeater.sources.empty',
  'not-a-callsign': 'digipeater.sources.notACallsign',
  'bad-ssid': 'digipeater.sources.badSsid',
  'bad-wildcard': 'digipeater.sources.badWildcard',
};

export function digiSourcePatterns({ sources }: DigipeaterSettings): readonly SourcePattern[] {
  return parseSourceList(sources).patterns;
}

/** What becomes of the lines that the operator typed: the list to store, and what isn't taken. */
export function reviewSources(lines: readonly string[]) {
  const { patterns, rejected } = parseSourceList(lines);
  return { text: patterns.map(formatSourcePattern), rejected };
}
