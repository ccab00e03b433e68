/*
 * Gathers what is known of one host into a single object, made afresh on each render. The bot's
 * thread and the site's data come first; the talk and the chase are read from them, the position
 * report from the chase, and the facts from all but the report. The calls therefore have to keep
 * their order. The clock is read once per render and shared, so the parts agree on the time.
 */
import { useMemo } from 'react';
import { formatCallsign } from '../../../core';
import { useEngineValue, useStationsValue } from '../../../engine/use-engine';
import { MINUTE_MS } from '../../../foundation/time/durations';
import { timeOfDay } from '../../../foundation/time/timing';
import type { Station } from '../../../storage';
import { useNow } from '../../../ui';
import type { ServiceManifest } from '../../services/manifest';
import { useActiveThread } from '../../threads/active-thread';
import { sameStation } from '../bot/calls';
import { type HostTalk, hostTalk } from '../bot/host-talk';
import { type OtaBot, useOtaBot } from '../bot/use-ota-bot';
import { type PositionReport, usePositionReport } from '../hosting/use-position-report';
import { opStartedAtFor } from '../site/site-now';
import { type HostSite, useHostSite } from '../site/use-host-site';
import { deriveChase, type OtaChase } from './chase-state';
import { type HostFacts, hostFacts } from './host-facts';

/** A host on the air as a chaser sees them. */
export interface Host {
  readonly callsign: string;
  /** The user's own callsign, with its SSID. */
  readonly own: string;
  readonly now: number;
  readonly bot: OtaBot;
  readonly site: HostSite;
  readonly talk: HostTalk;
  readonly chase: OtaChase;
  readonly position: PositionReport;
  readonly facts: HostFacts;
  /** As it was heard. */
  readonly station: Station | null;
}

export function useHost(callsign: string, manifest: ServiceManifest): Host {
  const bot = useOtaBot(manifest);
  // Marks the bot's conversation as the one being looked at while this hook is mounted.
  useActiveThread(bot.threadId);
  const site = useHostSite(callsign);
  const own = useEngineValue(({ identity }) => formatCallsign(identity));
  // Two passes, so that an exact callsign wins even when a looser match stands earlier in the
  // list.
  const station = useStationsValue(
    ({ stations }) =>
      stations.find((one) => one.callsign === callsign) ??
      stations.find((one) => sameStation(one.callsign, callsign)) ??
      null,
  );
  const now = timeOfDay();
  const { messages } = bot;
  const { snapshot, opPage, profile } = site;
  // Both look back by hours, so a minute more or less changes nothing.
  const minute = Math.floor(now / MINUTE_MS) * MINUTE_MS;
  // Given the rounded minute because the exact time differs on each render and would defeat the
  // memo: 125,000 ms becomes 120,000 and stays so until the next minute.
  const talk = useMemo(() => hostTalk(messages, callsign, minute), [messages, callsign, minute]);
  // Takes the exact time, since a chase has deadlines to count down.
  const chase = deriveChase(messages, { hostCallsign: callsign, now, opStartedAt: opStartedAtFor(snapshot, callsign) });
  const position = usePositionReport(chase, now);
  // Called for its ticks, not its value: they render the hook again so that the time above moves
  // on. It follows the position report because an urgent one needs a tick each second.
  useNow(true, position.isUrgent ? 1000 : 15_000);
  const facts = hostFacts({ callsign, snapshot, opPage, profile, botInfo: talk.botInfo, chase, now });
  return { callsign, own, now, bot, site, talk, chase, position, facts, station };
}
