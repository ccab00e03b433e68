import { useMemo } from 'react';
import { useEngineValue } from '../../../engine/use-engine';
import { HAS_BACK_END } from '../../../foundation/build-settings';
import { useUnits } from '../../../ui';
import { lastSent } from '../../services/sent-commands';
import { sameStation } from '../bot/calls';
import {
  extractHostList,
  HOST_LIFE_MS,
  hostListStatus,
  type OtaHostList,
  type OtaHostListStatus,
  type OtaHostRow,
} from '../bot/host-list';
import { LONGEST_OP_MS } from '../bot/session';
import { hostsFromNow, opStartedAtFor } from '../site/site-now';
import { type HostSource, hostSource, isBotSilent } from '../tab-mode';
import type { OtaTab } from '../use-ota-tab';
import { deriveChase, type OtaChase } from './chase-state';

/** Who is on the air, and how far the user has got with each of them. */
export interface Hosts {
  /** What the operator has chosen, and where the rows come from now. */
  readonly chosen: HostSource;
  readonly source: HostSource;
  readonly rows: readonly OtaHostRow[];
  readonly fromBot: OtaHostList;
  /** Of the last CQ, while its answer would still say who is on the air. */
  readonly cqStatus: OtaHostListStatus;
  /** By callsign, for those that were called. */
  readonly chases: ReadonlyMap<string, OtaChase>;
  readonly uncalled: number;
}

/** What the operator has chosen. Without a back-end there is no way to the site, and nobody is asked. */
export function useChosenSource(): HostSource {
  return useEngineValue(({ config }) => (HAS_BACK_END ? config.otaSource : 'aprs'));
}

export function useHosts({ bot: { messages }, site, stations, now }: OtaTab): Hosts {
  const units = useUnits();
  const ownCall = useEngineValue(({ identity }) => identity.call);
  const chosen = useChosenSource();
  const mayFallBack = useEngineValue(({ config }) => config.otaSourceFallback);
  const { snapshot, problem } = site;
  const facts = useMemo(() => {
    const home = stations.find(({ callsign }) => sameStation(callsign, ownCall)) ?? null;
    return { stations, home, ownCall, units };
  }, [stations, ownCall, units]);
  const fromBot = extractHostList(messages, { ...facts, now });
  const fromSite = useMemo(() => (snapshot ? hostsFromNow(snapshot, facts) : []), [snapshot, facts]);
  const hostCount = fromBot.hosts.length;
  const recent = messages.filter(({ createdAt }) => createdAt >= now - HOST_LIFE_MS);

  // None of the ops in an older snapshot can still be on the air.
  const isCurrent = snapshot !== null && now - snapshot.fetchedAt < LONGEST_OP_MS;
  const source = hostSource({
    chosen,
    fallback: HAS_BACK_END && mayFallBack,
    hasSnapshot: isCurrent,
    siteProblem: problem,
    botHosts: hostCount,
    siteHosts: isCurrent ? fromSite.length : 0,
    botSilent: isBotSilent(hostListStatus(messages, { hostCount }), lastSent(messages, 'CQ'), now),
  });
  const rows = source === 'internet' ? fromSite : fromBot.hosts;
  const chases = new Map<string, OtaChase>();
  for (const { callsign, op } of rows) {
    const opStartedAt = op?.startedAt ?? opStartedAtFor(snapshot, callsign);
    const chase = deriveChase(messages, { hostCallsign: callsign, now, opStartedAt });
    if (chase.status !== 'idle') chases.set(callsign, chase);
  }
  const uncalled = rows.filter(({ callsign }) => !sameStation(callsign, ownCall) && !chases.has(callsign)).length;
  return { chosen, source, rows, fromBot, cqStatus: hostListStatus(recent, { hostCount }), chases, uncalled };
}
