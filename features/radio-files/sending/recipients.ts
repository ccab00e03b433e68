import { QUILVANE_TOCALL_ANDROID } from '../../../config/app-tocall';
import { parseCallsign } from '../../../core';
import type { Station, Thread } from '../../../storage';

const SUGGESTIONS_SHOWN = 8;
const THREAD_SUGGESTIONS = 4;

interface KnownStations {
  readonly threads: readonly Pick<Thread, 'kind' | 'peer' | 'archivedAt' | 'lastActivityAt'>[];
  readonly stations: readonly Pick<Station, 'callsign' | 'heardOn' | 'heardRF' | 'lastTocall' | 'lastHeardAt'>[];
  /** The radio that the file would take. */
  readonly channelId: string | null;
  readonly own: string;
}

/** To whom a file may be meant: the latest correspondents, then who was heard on the radio, this app's users first. */
export function suggestRecipients({ threads, stations, channelId, own }: KnownStations): readonly string[] {
  const ownCall = upper(own);
  const suggested = new Set<string>();
  const suggestUpTo = (most: number, callsigns: readonly string[]) => {
    for (const callsign of callsigns.map(upper)) {
      if (suggested.size >= most) return;
      if (callsign !== ownCall && parseCallsign(callsign)) suggested.add(callsign);
    }
  };
  const spokenTo = threads
    .filter(({ kind, archivedAt }) => kind === 'direct' && archivedAt === null)
    .sort((one, other) => other.lastActivityAt - one.lastActivityAt);
  const heard = stations
    .filter(({ heardOn, heardRF }) => (heardOn.length === 0 ? heardRF : heardOn.some((id) => id === channelId)))
    .sort((one, other) => Number(runsApp(other)) - Number(runsApp(one)) || other.lastHeardAt - one.lastHeardAt);
  suggestUpTo(
    THREAD_SUGGESTIONS,
    spokenTo.map(({ peer }) => inReachOf(peer, heard)),
  );
  suggestUpTo(
    SUGGESTIONS_SHOWN,
    heard.map(({ callsign }) => callsign),
  );
  return [...suggested];
}

/**
 * A conversation with all stations of an operator bears the callsign of none of them but the one without an SSID, and a
 * file reaches only the one it names.
 */
function inReachOf(peer: string, heard: readonly Pick<Station, 'callsign'>[]): string {
  const operator = parseCallsign(peer);
  if (operator?.ssid !== 0 || heard.some(({ callsign }) => upper(callsign) === upper(peer))) return peer;
  return heard.find(({ callsign }) => parseCallsign(callsign)?.call === operator.call)?.callsign ?? peer;
}

/** Others can't take a file. */
function runsApp({ lastTocall }: Pick<Station, 'lastTocall'>): boolean {
  const tocall = upper(lastTocall ?? '');
  return tocall.startsWith('APHVX') || tocall === QUILVANE_TOCALL_ANDROID;
}

function upper(callsign: string): string {
  return callsign.trim().toUpperCase();
}
