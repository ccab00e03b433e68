import { type Callsign, callsignEquals, formatCallsign, parseCallsign } from '../core';
import { isRecord } from '../foundation/json';
import type { IdentityPattern, Message } from '../storage';
import type { AppConfig } from './app-config';

/** Another callsign that this station listens for, often an SSID of its own call that a digipeater or an IGate uses. */
export interface ExtraIdentity {
  /** "N0CALL-10", or "N0CALL-*" for every SSID. */
  readonly callsign: string;
  /** Acknowledge what is addressed to it. */
  readonly ack: boolean;
  /** Its messages go into the station's own conversations. Left out rather than false. */
  readonly mergeThreads?: true;
}

/** Under which callsigns the station is known. */
export type StationIdentities = Pick<AppConfig, 'callsign' | 'extraIdentities'>;

export const MAX_EXTRA_IDENTITIES = 8;

export function parseIdentityPattern(text: string): IdentityPattern | null {
  const name = text.trim().toUpperCase();
  const isForEverySsid = name.endsWith('-*');
  const callsign = parseCallsign(isForEverySsid ? name.slice(0, -2) : name);
  if (!callsign) return null;
  const { call, ssid } = callsign;
  if (!isForEverySsid) return { call, ssid };
  return ssid === 0 ? { call, ssid: null } : null;
}

export function formatIdentityPattern({ call, ssid }: IdentityPattern): string {
  return ssid === null ? `${call}-*` : formatCallsign({ call, ssid });
}

export function identityCovers({ call, ssid }: IdentityPattern, callsign: Callsign): boolean {
  return call === callsign.call && (ssid === null || ssid === callsign.ssid);
}

/** A stored list without what is no callsign, without doubles, and without the station's own callsign. */
export function normalizeExtraIdentities(stored: unknown, stationText: string): readonly ExtraIdentity[] {
  if (!Array.isArray(stored)) return [];
  const station = parseCallsign(stationText);
  const identities = new Map<string, ExtraIdentity>();
  for (const entry of stored) {
    if (identities.size === MAX_EXTRA_IDENTITIES) break;
    if (!isRecord(entry) || typeof entry.callsign !== 'string') continue;
    const pattern = parseIdentityPattern(entry.callsign);
    if (!pattern || isStation(pattern, station)) continue;
    const callsign = formatIdentityPattern(pattern);
    if (identities.has(callsign)) continue;
    const mergeThreads = entry.mergeThreads === true;
    identities.set(callsign, { callsign, ack: entry.ack === true, ...(mergeThreads && { mergeThreads }) });
  }
  return [...identities.values()];
}

/** The catalog explains each under "identities.problem.". */
export type ExtraIdentityProblem = 'invalid' | 'primary' | 'duplicate' | 'full';

/** Why a text can't be added to the list, or can't replace the entry that is being edited. */
export function checkExtraIdentity(
  text: string,
  config: StationIdentities,
  edited?: string,
): ExtraIdentityProblem | null {
  const pattern = parseIdentityPattern(text);
  if (!pattern) return 'invalid';
  if (isStation(pattern, parseCallsign(config.callsign))) return 'primary';
  const editedPattern = edited === undefined ? null : parseIdentityPattern(edited);
  const editedName = editedPattern && formatIdentityPattern(editedPattern);
  const listed = activeExtraIdentities(config).map(({ callsign }) => callsign);
  const name = formatIdentityPattern(pattern);
  if (name !== editedName && listed.includes(name)) return 'duplicate';
  return editedName === null && listed.length >= MAX_EXTRA_IDENTITIES ? 'full' : null;
}

/** The list as it holds: a change of the station's callsign may have overtaken the stored one. */
export function activeExtraIdentities(config: StationIdentities): readonly ExtraIdentity[] {
  return normalizeExtraIdentities(config.extraIdentities, config.callsign);
}

export function extraIdentityPatterns(config: StationIdentities): readonly IdentityPattern[] {
  return activePatterns(config).map(({ pattern }) => pattern);
}

export function extraIdentityTexts(config: StationIdentities): readonly string[] {
  return activeExtraIdentities(config).map(({ callsign }) => callsign);
}

export function isOwnIdentity(config: StationIdentities, text: string): boolean {
  const callsign = parseCallsign(text);
  return callsign !== null && (isStationCallsign(config, callsign) || extraFor(config, callsign) !== undefined);
}

/** Whether the operator may sign with a callsign: with their own, whatever its SSID, or with one of their identities. */
export function maySignAs(config: StationIdentities, text: string): boolean {
  const call = parseCallsign(text)?.call;
  return call !== undefined && (call === parseCallsign(config.callsign)?.call || isOwnIdentity(config, text));
}

/** Whether the messages to a callsign go into the station's own conversations, though it isn't the station's own. */
export function mergesThreads(config: StationIdentities, text: string): boolean {
  const callsign = parseCallsign(text);
  if (!callsign || isStationCallsign(config, callsign)) return false;
  return extraFor(config, callsign)?.mergeThreads === true;
}

export function acknowledgesAs(config: StationIdentities, callsign: Callsign): boolean {
  return isStationCallsign(config, callsign) || (extraFor(config, callsign)?.ack ?? true);
}

export function identityHold(config: StationIdentities, text: string): 'held' | 'gone' {
  return isOwnIdentity(config, text) ? 'held' : 'gone';
}

export function stationCallsign({ callsign }: Pick<AppConfig, 'callsign'>): string {
  const station = parseCallsign(callsign);
  return station ? formatCallsign(station) : callsign;
}

/**
 * Of the conversation with a service, what the station's own callsign has to do with. To the service, each other callsign
 * of the operator is somebody else, with a login, a mailbox and memberships of its own.
 */
export function talkAsStation<Talk extends Pick<Message, 'own'>>(
  config: Pick<AppConfig, 'callsign'>,
  messages: readonly Talk[],
): readonly Talk[] {
  const station = stationCallsign(config);
  return messages.filter(({ own }) => own === station);
}

export interface SendAsChoices {
  readonly choices: readonly string[];
  readonly preferred: string;
}

/**
 * As whom a reply in one of the station's own conversations can go out: as the station, or as an identity that shares
 * its conversations. Preferred is the one that the other side wrote to last.
 */
export function sendAsChoices(
  config: StationIdentities,
  messages: readonly Pick<Message, 'direction' | 'own'>[],
): SendAsChoices {
  const station = stationCallsign(config);
  const single = activePatterns(config).filter(({ pattern }) => pattern.ssid !== null);
  const offered = [...single.map(({ identity }) => identity.callsign), ...messages.map(({ own }) => own)];
  const choices = [...new Set([station, ...offered.filter((text) => mergesThreads(config, text))])];
  const addressed = messages.findLast(({ direction }) => direction === 'in')?.own;
  return { choices, preferred: choices.find((choice) => choice === addressed) ?? station };
}

/** How a reply goes out in a conversation that is kept apart for one own callsign. */
export interface OwnThreadReply {
  /** The identity to ask for when sending; null for the station. */
  readonly as: string | null;
  readonly callsign: string;
  /** Why it isn't the conversation's own callsign that sends. */
  readonly instead: 'gone' | null;
  /** Whether the reply appears in the same conversation. */
  readonly filedHere: boolean;
}

export function ownThreadReply(config: StationIdentities, own: string): OwnThreadReply {
  if (identityHold(config, own) === 'gone') {
    return { as: null, callsign: stationCallsign(config), instead: 'gone', filedHere: false };
  }
  const callsign = parseCallsign(own);
  const isTheStation = callsign !== null && isStationCallsign(config, callsign);
  return { as: own, callsign: own, instead: null, filedHere: !isTheStation && !mergesThreads(config, own) };
}

export interface SendAs {
  /** Null for the station. */
  readonly as: Callsign | null;
  /** What the crash reporter should hear of: a screen offered a callsign that isn't ours. */
  readonly report: Error | null;
}

export function resolveSendAs(config: StationIdentities, asked?: string | null): SendAs {
  if (asked == null) return { as: null, report: null };
  if (isOwnIdentity(config, asked)) return { as: parseCallsign(asked), report: null };
  return {
    as: null,
    report: new Error('send as an identity this install does not hold; sent as the station'),
  };
}

function isStation({ call, ssid }: IdentityPattern, station: Callsign | null): boolean {
  return station !== null && ssid !== null && callsignEquals({ call, ssid }, station);
}

function isStationCallsign(config: StationIdentities, callsign: Callsign): boolean {
  const station = parseCallsign(config.callsign);
  return station !== null && callsignEquals(callsign, station);
}

/** The identity that a callsign belongs to. An entry for its SSID wins over one for every SSID, wherever they stand. */
function extraFor(config: StationIdentities, callsign: Callsign): ExtraIdentity | undefined {
  const covering = activePatterns(config).filter(({ pattern }) => identityCovers(pattern, callsign));
  return (covering.find(({ pattern }) => pattern.ssid !== null) ?? covering[0])?.identity;
}

function activePatterns(
  config: StationIdentities,
): readonly { readonly identity: ExtraIdentity; readonly pattern: IdentityPattern }[] {
  return activeExtraIdentities(config).flatMap((identity) => {
    const parsed = parseIdentityPattern(identity.callsign);
    if (!parsed) return [];
    const { mergeThreads } = identity;
    return [{ identity, pattern: { ...parsed, ...(mergeThreads && { mergeThreads }) } }];
  });
}
