import { useMemo } from 'react';
import { digiBlocker } from '../../config/digipeater-settings';
import { igateBlocker } from '../../config/igate-settings';
import { DEFAULT_NAV_ORDER, type NavKey } from '../../config/nav-order';
import type { AppEngine, LinkStatusView, ThreadsView } from '../../engine/app-engine';
import { useEngine, useLinkStatus, useThreads } from '../../engine/use-engine';
import { appThreadId, type Thread } from '../../storage';
import { type StateColors, useTheme } from '../../ui/theme';
import { useStickeredNavKeys } from './new-places';

/** What a place says about itself. A count above 0 shows before a dot, a dot before the word "New". */
export interface NavBadge {
  readonly count?: number;
  readonly dot?: 'attention' | 'alarm';
  /** The icon's colour, in place of its usual one. */
  readonly tint?: string;
  readonly isNew?: boolean;
}

export type NavBadges = Readonly<Record<NavKey, NavBadge>>;

const ON_THE_AIR_SERVICE = 'quorvik';
const NONE: NavBadge = {};
const ATTENTION: NavBadge = { dot: 'attention' };

export function useNavBadges(): NavBadges {
  const engine = useEngine();
  const threads = useThreads();
  const links = useLinkStatus();
  const stickered = useStickeredNavKeys();
  const { stateColors } = useTheme();
  return useMemo(
    () => navBadges({ engine, threads, links, stickered, stateColors }),
    [engine, threads, links, stickered, stateColors],
  );
}

export interface BadgeSources {
  readonly engine: AppEngine;
  readonly threads: ThreadsView;
  readonly links: LinkStatusView;
  readonly stickered: ReadonlySet<NavKey>;
  readonly stateColors: StateColors;
}

export function navBadges({ engine, threads, links, stickered, stateColors }: BadgeSources): NavBadges {
  const { config } = engine;
  const ota = engine.registry.get(ON_THE_AIR_SERVICE);
  const otaThread = ota ? threadOf(threads, `service:${ota.callsign}`) : undefined;
  const gateIsStuck = config.igate.toInternet && igateBlocker(config.igate, config.channels, config.callsign) !== null;
  const digiIsStuck =
    config.digipeater.enabled && digiBlocker(config.digipeater, config.channels, config.callsign) !== null;
  const hasFailedRepeat = config.savedPackets.some(
    ({ id, repeat }) => repeat && Boolean(engine.packetRepeats.get(id)?.error),
  );

  const own: Partial<Record<NavKey, NavBadge>> = {
    messages: { count: threads.unread },
    services: { count: threads.servicesUnread },
    radio: radioBadge(config.emergencyActive, links, stateColors.failed),
    waiting: { count: engine.heardWatches.length },
    mobiles: config.mobileAlerts ? { count: engine.approachingMobiles.length } : NONE,
    ota: { count: otaThread?.muted ? 0 : otaThread?.unreadCount },
    igate: gateIsStuck ? ATTENTION : NONE,
    digipeater: digiIsStuck ? ATTENTION : NONE,
    composer: hasFailedRepeat ? ATTENTION : NONE,
    feedback: { count: threadOf(threads, appThreadId('support'))?.unreadCount },
  };
  const badge = (key: NavKey) => ({ ...own[key], ...(stickered.has(key) && { isNew: true }) });
  return Object.fromEntries(DEFAULT_NAV_ORDER.map((key) => [key, badge(key)])) as NavBadges;
}

function radioBadge(emergencyActive: boolean, { transports }: LinkStatusView, alarm: string): NavBadge {
  if (emergencyActive) return { dot: 'alarm', tint: alarm };
  return transports.length > 0 && transports.every(({ state }) => state !== 'connected') ? ATTENTION : NONE;
}

function threadOf({ threads }: ThreadsView, id: string): Thread | undefined {
  return threads.find((thread) => thread.id === id);
}
