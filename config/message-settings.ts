import { type Callsign, MAX_LONG_MESSAGE_TEXT, MAX_MESSAGE_TEXT } from '../core';
import { isRecord } from '../foundation/json';
import { isFiniteNumber, nearestOf, oneOf } from '../foundation/state/stored-values';
import type { Channel } from '../links/channels/channel';
import { channelIdsOf, namesChannel } from '../links/channels/channel-ids';
import type { SendTarget } from '../links/transport-hub';
import type { ListeningGroup } from '../storage';
import type { AppConfig } from './app-config';

// How often a numbered message is sent, and how long it waits in between

/** When a numbered message is sent again, and how often before it counts as not delivered. */
export interface RetryPolicy {
  readonly initialDelayMs: number;
  /** Added to the wait after each further copy. */
  readonly stepMs: number;
  readonly maxDelayMs: number;
  /** Copies per stage, the first one included. */
  readonly maxAttempts: number;
  /** The most that chance adds to a wait, so that two stations don't keep colliding. */
  readonly jitterMs?: number;
}

export const DEFAULT_RETRY_POLICY = {
  initialDelayMs: 30_000,
  stepMs: 30_000,
  maxDelayMs: 300_000,
  maxAttempts: 6,
  jitterMs: 5_000,
} as const satisfies RetryPolicy;

export const MESSAGE_RETRY_SECONDS = [10, 30, 60] as const;
export const MESSAGE_RETRY_ATTEMPTS = [3, 6, 10] as const;

export type MessageRetrySeconds = (typeof MESSAGE_RETRY_SECONDS)[number];
export type MessageRetryAttempts = (typeof MESSAGE_RETRY_ATTEMPTS)[number];

type RetrySettings = Pick<AppConfig, 'messageRetrySeconds' | 'messageRetryAttempts'>;

export function asRetrySeconds(stored: unknown, fallback: MessageRetrySeconds): MessageRetrySeconds {
  return nearestOf(stored, MESSAGE_RETRY_SECONDS, fallback);
}

export function asRetryAttempts(stored: unknown, fallback: MessageRetryAttempts): MessageRetryAttempts {
  return nearestOf(stored, MESSAGE_RETRY_ATTEMPTS, fallback);
}

export function retryPolicyFrom({ messageRetrySeconds, messageRetryAttempts }: RetrySettings): Required<RetryPolicy> {
  const delayMs = messageRetrySeconds * 1000;
  return { ...DEFAULT_RETRY_POLICY, initialDelayMs: delayMs, stepMs: delayMs, maxAttempts: messageRetryAttempts };
}

/** How long a message goes on being sent: the seconds from its first copy to its last. */
export function retryLadderSeconds(config: RetrySettings): number {
  const { stepMs, maxDelayMs, maxAttempts } = retryPolicyFrom(config);
  let totalMs = 0;
  for (let copy = 1; copy < maxAttempts; copy++) totalMs += Math.min(stepMs * copy, maxDelayMs);
  return Math.round(totalMs / 1000);
}

// Over which kind of link messages go

/** In the order in which they are offered. */
const MESSAGE_ROUTES = ['all', 'rf-first', 'internet-first', 'rf', 'internet'] as const;

/** "rf-first" and "internet-first" go through all their attempts on one kind of link and then again on the other. */
export type MessageRoute = (typeof MESSAGE_ROUTES)[number];

/** Where the hub sends a message. */
type MessageTarget = Extract<SendTarget, 'all' | 'rf' | 'internet-only'>;

export function asMessageRoute(stored: unknown): MessageRoute {
  return oneOf(stored, MESSAGE_ROUTES, 'all');
}

export function asMessageSendVia(stored: unknown, channels: readonly Channel[]): readonly string[] {
  return channelIdsOf(stored, channels);
}

export function routeStages(route: MessageRoute): 1 | 2 {
  return route === 'rf-first' || route === 'internet-first' ? 2 : 1;
}

interface RouteQuestion {
  readonly route: MessageRoute;
  /** Copies that the message has had so far. */
  readonly attempts: number;
  readonly perStage: number;
  /** Whether a link of the kind is there to carry it. */
  readonly hasRf: boolean;
  readonly hasInternet: boolean;
}

/** Where the next copy of a message goes. A stage without a link of its kind takes what there is. */
export function routePolicy({ route, attempts, perStage, hasRf, hasInternet }: RouteQuestion): MessageTarget {
  if (routeStages(route) === 1) return routeAckPolicy(route);
  const isFirstStage = attempts < Math.max(1, perStage);
  const isRfStage = isFirstStage === (route === 'rf-first');
  if (isRfStage) return hasRf ? 'rf' : 'all';
  return hasInternet ? 'internet-only' : 'all';
}

/** Where acknowledgements and other unnumbered replies go. */
export function routeAckPolicy(route: MessageRoute): MessageTarget {
  if (route === 'rf') return 'rf';
  return route === 'internet' ? 'internet-only' : 'all';
}

// Names that many stations listen for

export interface MessageGroup {
  readonly name: string;
  /** Whether the station listens for it. */
  readonly enabled: boolean;
  /** Ids of channels, as in `sendVia`; none means every channel. */
  readonly receiveVia: readonly string[];
  readonly sendVia: readonly string[];
  /** When it was switched off, where known. */
  readonly offAt: number | null;
}

export const MAX_MESSAGE_GROUPS = 20;
const SUGGESTED_GROUP_NAMES = ['ALL', 'CQ', 'QST'] as const;

export const DEFAULT_MESSAGE_GROUPS: readonly MessageGroup[] = SUGGESTED_GROUP_NAMES.map((name) => ({
  name,
  enabled: false,
  receiveVia: [],
  sendVia: [],
  offAt: null,
}));

type GroupNameProblem = 'shape' | 'bulletin' | 'own' | 'exists';

const GROUP_NAME = /^[A-Z0-9]{1,9}$/;
const BULLETIN_PREFIX = 'BLN';

export function groupNameProblem(
  typed: string,
  groups: readonly MessageGroup[],
  stationCallsign: string,
): GroupNameProblem | null {
  const name = normalized(typed);
  if (!GROUP_NAME.test(name)) return 'shape';
  if (name.startsWith(BULLETIN_PREFIX)) return 'bulletin';
  if (name === normalized(stationCallsign).split('-')[0]) return 'own';
  return findGroup(groups, name) ? 'exists' : null;
}

export function asMessageGroups(stored: unknown, channels: readonly Channel[]): readonly MessageGroup[] {
  if (!Array.isArray(stored)) return DEFAULT_MESSAGE_GROUPS;
  const groups = new Map<string, MessageGroup>();
  for (const entry of stored) {
    if (groups.size === MAX_MESSAGE_GROUPS) break;
    if (!isRecord(entry) || typeof entry.name !== 'string') continue;
    const name = normalized(entry.name);
    if (!GROUP_NAME.test(name) || name.startsWith(BULLETIN_PREFIX) || groups.has(name)) continue;
    const enabled = entry.enabled === true;
    groups.set(name, {
      name,
      enabled,
      receiveVia: channelIdsOf(entry.receiveVia, channels),
      sendVia: channelIdsOf(entry.sendVia, channels),
      offAt: !enabled && isFiniteNumber(entry.offAt) ? entry.offAt : null,
    });
  }
  return [...groups.values()];
}

export function findGroup(groups: readonly MessageGroup[], name: string): MessageGroup | undefined {
  const wanted = normalized(name);
  return groups.find((group) => group.name === wanted);
}

export function updateGroup(
  groups: readonly MessageGroup[],
  name: string,
  change: (group: MessageGroup) => MessageGroup,
): readonly MessageGroup[] {
  return groups.map((group) => (group.name === name ? change(group) : group));
}

export function switchGroup(group: MessageGroup, enabled: boolean, now: number): MessageGroup {
  return group.enabled === enabled ? group : { ...group, enabled, offAt: enabled ? null : now };
}

// The feature of groups can be switched off from outside: the last argument of these says whether it is on.

export function listeningGroups(groups: readonly MessageGroup[], featureOn: boolean): readonly ListeningGroup[] {
  if (!featureOn) return [];
  return groups.filter(({ enabled }) => enabled).map(({ name, receiveVia }) => ({ name, receiveVia }));
}

/** The groups that a channel's server has to send us the messages of. */
export function groupsForChannel(
  groups: readonly MessageGroup[],
  channelId: string,
  featureOn: boolean,
): readonly string[] {
  return listeningGroups(groups, featureOn)
    .filter(({ receiveVia }) => namesChannel(receiveVia, channelId))
    .map(({ name }) => name);
}

/** The channels on which a message to a group goes out, also while nobody listens here; null when it is to no group. */
export function groupSendVia(
  groups: readonly MessageGroup[],
  addressee: Callsign,
  featureOn: boolean,
): readonly string[] | null {
  if (!featureOn || addressee.ssid !== 0) return null;
  return groups.find(({ name }) => name === addressee.call)?.sendVia ?? null;
}

/** One line for logs and the support file. */
export function describeMessageGroups(groups: readonly MessageGroup[], featureOn: boolean): string {
  if (groups.length === 0) return featureOn ? 'none' : 'none (flag off)';
  const list = groups.map(({ name, enabled, receiveVia, sendVia }) =>
    enabled ? `${name} on (receive ${countOf(receiveVia)}, send ${countOf(sendVia)})` : `${name} off`,
  );
  return `${list.join(', ')}${featureOn ? '' : ' (flag off: none heard)'}`;
}

function countOf(channelIds: readonly string[]): string {
  return channelIds.length === 0 ? 'every channel' : `${channelIds.length} named`;
}

// Which stations get long messages in one packet

const LONG_MESSAGE_MODES = ['off', 'auto', 'always'] as const;

/** "auto" sends long messages to who has sent one. */
export type LongMessageMode = (typeof LONG_MESSAGE_MODES)[number];

/** By callsign, what the user decided for one station. Each SSID is a station of its own. */
export type LongMessageStations = Readonly<Record<string, 'on' | 'off'>>;

export interface LongMessageDecision {
  readonly long: boolean;
  readonly reason: 'station-on' | 'station-off' | 'always' | 'heard' | 'not-heard' | 'off';
}

interface LongMessageQuestion {
  readonly mode: LongMessageMode;
  readonly stations: LongMessageStations;
  readonly callsign: string;
  /** Whether the station has sent a long message. */
  readonly sendsLong: boolean;
}

export function asLongMessageMode(stored: unknown): LongMessageMode {
  return oneOf(stored, LONG_MESSAGE_MODES, 'off');
}

export function asLongMessageStations(stored: unknown): LongMessageStations {
  if (!isRecord(stored)) return {};
  const stations = Object.entries(stored).flatMap(([key, value]) => {
    const callsign = normalized(key);
    const choice = oneOf(value, ['on', 'off'], null);
    return callsign === '' || choice === null ? [] : [[callsign, choice] as const];
  });
  return Object.fromEntries(stations);
}

export function withStationLongMessages(
  stations: LongMessageStations,
  callsign: string,
  choice: 'on' | 'off' | null,
): LongMessageStations {
  const key = normalized(callsign);
  const { [key]: _previous, ...others } = stations;
  return choice === null ? others : { ...others, [key]: choice };
}

export function longMessageDecision({ mode, stations, callsign, sendsLong }: LongMessageQuestion): LongMessageDecision {
  const choice = stations[normalized(callsign)];
  if (choice) return { long: choice === 'on', reason: `station-${choice}` };
  if (mode === 'auto') return { long: sendsLong, reason: sendsLong ? 'heard' : 'not-heard' };
  return { long: mode === 'always', reason: mode };
}

/** The longest text of one packet, in bytes. */
export function maxTextFor(decision?: LongMessageDecision | null): number {
  return decision?.long ? MAX_LONG_MESSAGE_TEXT : MAX_MESSAGE_TEXT;
}

function normalized(text: string): string {
  return text.trim().toUpperCase();
}
