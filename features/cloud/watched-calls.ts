import type { AppConfig } from '../../config/app-config';
import { extraIdentityTexts } from '../../config/identities';
import { formatCallsign, isPlaceholderCallsign, parseCallsign } from '../../core';
import { netThreadGroup, type Thread } from '../../storage';

const MAX_QUIET = 300;

/** The callsigns that the back-end listens for while the station is away. */
export function watchedCalls(
  config: Pick<AppConfig, 'callsign' | 'extraIdentities' | 'missedMessages'>,
): readonly string[] {
  if (!config.missedMessages) return [];
  const station = parseCallsign(config.callsign);
  const calls = [...(station ? [formatCallsign(station)] : []), ...extraIdentityTexts(config)];
  return [...new Set(calls.map((call) => call.toUpperCase()).filter((call) => !isPlaceholderCallsign(call)))];
}

/** Whose messages are kept without waking the phone: "N:QTH" for a group, else a callsign. */
export function quietList(
  threads: readonly Pick<Thread, 'id' | 'kind' | 'peer' | 'muted'>[],
  blocked: readonly string[],
): readonly string[] {
  const groups = threads
    .filter(({ kind, muted }) => kind === 'net' && muted)
    .flatMap(({ id }) => netThreadGroup(id) ?? [])
    .map((group) => `N:${group.toUpperCase()}`);

  // A station can have several conversations, one for each callsign of ours.
  const withStation = threads.filter(({ kind }) => kind === 'direct' || kind === 'service');
  const heard = new Set(withStation.filter(({ muted }) => !muted).map(({ peer }) => peer.toUpperCase()));
  const peers = withStation.map(({ peer }) => peer.toUpperCase()).filter((peer) => !heard.has(peer));

  return [...new Set([...groups, ...peers, ...blocked.map((call) => call.toUpperCase())])].slice(0, MAX_QUIET);
}
