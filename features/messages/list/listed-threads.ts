import type { MessageGroup } from '../../../config/message-settings';
import { relativeAge } from '../../../foundation/locale/format-time';
import {
  type ProvenanceSummary,
  type Station,
  stationProvenance,
  type Thread,
  type ThreadKind,
} from '../../../storage';
import type { RowSelection } from '../../../ui';
import type { ServiceManifest } from '../../services/manifest';
import { listedName } from '../conversation/thread-names';
import { threadVisibleInList } from './thread-kinds';

/** A row of the list: a conversation, and what its row shows beside it. */
export interface ListedThread {
  readonly id: string;
  readonly thread: Thread;
  readonly name: string;
  readonly provenance: ProvenanceSummary;
  readonly age: string;
  /** A group that the station doesn't listen for. */
  readonly groupOff: boolean;
  /** A net that the station is no longer in. */
  readonly left: boolean;
  /** Its page stands beside the list. */
  readonly selected: boolean;
  /** Files by radio went to and fro, and nothing was written: there is no conversation yet that something could be done with. */
  readonly fileOnly: boolean;
}

export interface ListFacts {
  readonly kinds: ReadonlySet<ThreadKind>;
  /** What was typed above the list. */
  readonly filter: string;
  /** Those that the station listens for. */
  readonly groups: ReadonlySet<string>;
  readonly leftNets: ReadonlySet<string>;
  /** The ids of those that only files by radio have made. */
  readonly fileOnly: ReadonlySet<string>;
  readonly services: readonly ServiceManifest[];
  readonly provenance: ReadonlyMap<string, ProvenanceSummary>;
  readonly selection: Pick<RowSelection, 'threadId' | 'net'>;
  readonly now: number;
}

/** The conversations that the list shows, in the order in which they are given. */
export function listThreads(threads: readonly Thread[], facts: ListFacts): readonly ListedThread[] {
  const { kinds, groups, leftNets, fileOnly, services, provenance, selection, now } = facts;
  const filter = facts.filter.trim().toLowerCase();
  return threads.flatMap((thread) => {
    const { id, kind, peer, lastMessageText } = thread;
    const groupOff = kind === 'group' && !groups.has(peer);
    if (!threadVisibleInList(thread, kinds) || (groupOff && lastMessageText === null)) return [];
    const name = listedName(thread, services);
    if (filter !== '' && !searchedText(thread, name).includes(filter)) return [];
    return {
      id,
      thread,
      name,
      provenance: provenance.get(peer) ?? 'unknown',
      age: activityAge(thread, now),
      groupOff,
      left: kind === 'net' && leftNets.has(peer),
      selected: id === selection.threadId || (kind === 'net' && peer === selection.net),
      fileOnly: fileOnly.has(id),
    };
  });
}

/** How long ago something happened in a conversation; empty for one that came from another device without its messages. */
export function activityAge({ lastActivityAt }: Pick<Thread, 'lastActivityAt'>, now: number): string {
  return lastActivityAt === 0 ? '' : relativeAge(lastActivityAt, now);
}

function searchedText({ peer, displayName, lastMessageText }: Thread, name: string): string {
  return [peer, displayName, name, lastMessageText].join(' ').toLowerCase();
}

/** The groups that the station listens for. */
export function enabledGroups(groups: readonly MessageGroup[], featureOn: boolean): ReadonlySet<string> {
  return new Set(featureOn ? groups.filter(({ enabled }) => enabled).map(({ name }) => name) : []);
}

const SSID = /-\d{1,2}$/;

/** How each of these stations was heard. Where a conversation has all of a station's SSIDs, each of them counts. */
export function provenanceByPeer(
  stations: readonly Pick<Station, 'callsign' | 'heardRF' | 'heardInternet'>[],
  peers: ReadonlySet<string>,
  groupSsids: boolean,
): ReadonlyMap<string, ProvenanceSummary> {
  const heard = new Map<string, { readonly heardRF: boolean; readonly heardInternet: boolean }>();
  for (const { callsign, heardRF, heardInternet } of stations) {
    const peer = peers.has(callsign) || !groupSsids ? callsign : callsign.replace(SSID, '');
    if (!peers.has(peer)) continue;
    const before = heard.get(peer);
    heard.set(peer, {
      heardRF: heardRF || before?.heardRF === true,
      heardInternet: heardInternet || before?.heardInternet === true,
    });
  }
  return new Map([...heard].map(([peer, how]) => [peer, stationProvenance(how)]));
}
