/*
 * Works out what the places of the navigation show about themselves: a count, a dot or the mark of
 * something new. useNavBadges subscribes to small parts of the engine, the links, the threads and
 * the radio files, mostly through the plain functions further down, which turn state into partial
 * badges. One memo then merges these parts into a record with an entry for each key of
 * DEFAULT_NAV_ORDER. useNewPlaces supplies the new ones, and can be used without the rest.
 */
import { useMemo } from 'react';
import { digiBlocker } from '../../config/digipeater-settings';
import { igateBlocker } from '../../config/igate-settings';
import { DEFAULT_NAV_ORDER, type NavKey, type NavOrder } from '../../config/nav-order';
import type { AppEngine, LinkStatusView, ThreadsView } from '../../engine/app-engine';
import { useEngineValue, useLinkStatusValue, useThreadsValue } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import type { ShownRadioFiles } from '../../features/radio-files/transfers/radio-files-service';
import { useUpdateReady } from '../../features/updates/use-updates';
import { type NewNavState, stickeredKeys } from '../../features/whats-new/new-places';
import { useSnapshotPart } from '../../seam/use-snapshot';
import { appThreadId } from '../../storage';
import { useTheme } from '../../ui/theme';

/** What a place says about itself. A count above 0 shows before a dot, a dot before the word "New". */
export interface NavBadge {
  /**
   * Zero is the same as no count: Badge and placeLabel test it for truth, so a list's plain length
   * will do.
   */
  readonly count?: number;
  readonly dot?: 'attention' | 'alarm';
  /** The icon's colour, in place of its usual one. */
  readonly tint?: string;
  readonly isNew?: boolean;
}

type NavBadges = Readonly<Record<NavKey, NavBadge>>;

const ON_THE_AIR_SERVICE = 'quorvik';
const NONE: NavBadge = {};
const ATTENTION: NavBadge = { dot: 'attention' };

export function useNavBadges(): NavBadges {
  const ofStation = useEngineValue(stationBadges);
  const emergency = useEngineValue(({ config }) => config.emergencyActive);
  const offline = useLinkStatusValue(isOffline);
  const ota = useEngineValue(({ registry }) => registry.get(ON_THE_AIR_SERVICE)?.callsign);
  const ofThreads = useThreadsValue((view) => threadBadges(view, ota));
  const offers = useSnapshotPart(useStation().radioFiles.shown, countOffers);
  const updateReady = useUpdateReady();
  const stickered = useNewPlaces();
  const { stateColors } = useTheme();
  return useMemo(() => {
    // An emergency outranks lost links: with both, the radio gets the alarm dot and the tint, not
    // the attention dot.
    const radio: NavBadge = emergency ? { dot: 'alarm', tint: stateColors.failed } : offline ? ATTENTION : NONE;
    const about = updateReady ? ATTENTION : NONE;
    // The parts name different places, so none hides another. A place named in two of them would
    // keep the later entry.
    const own: Partial<NavBadges> = { ...ofStation, ...ofThreads, radio, about, files: { count: offers } };
    // Being new is added to a place's own badge, not put in its stead: files with 2 offers becomes
    // a count of 2 with isNew, and "New" comes into view once the count is 0.
    const badge = (key: NavKey): NavBadge =>
      stickered.includes(key) ? { ...own[key], isNew: true } : (own[key] ?? NONE);
    // The cast holds only while DEFAULT_NAV_ORDER lists every NavKey. A key left out would have no
    // badge here, and placeLabel would fail on taking it apart.
    return Object.fromEntries(DEFAULT_NAV_ORDER.map((key) => [key, badge(key)])) as NavBadges;
  }, [ofStation, ofThreads, emergency, offline, offers, updateReady, stickered, stateColors]);
}

/** The places that say "New". */
export function useNewPlaces(): NavOrder {
  return useSnapshotPart(useStation().newPlaces.state, newPlaces);
}

/**
 * Until the state is settled it is null, and nothing says "New".
 */
function newPlaces(state: NewNavState | null): NavOrder {
  return state ? stickeredKeys(state, DEFAULT_NAV_ORDER) : [];
}

function stationBadges(engine: AppEngine): Partial<NavBadges> {
  const { config } = engine;
  const { igate, digipeater, channels, callsign } = config;
  // The blocker is asked only when the gate is switched on, so one that is off on purpose gets no
  // dot.
  const gateIsStuck = igate.toInternet && igateBlocker(igate, channels, callsign) !== null;
  const digiIsStuck = digipeater.enabled && digiBlocker(digipeater, channels, callsign) !== null;
  // One failing repeat is enough for the dot; packets that don't repeat are passed over.
  const repeatFails = config.savedPackets.some(({ id, repeat }) => repeat && engine.packetRepeats.get(id)?.error);
  return {
    waiting: { count: engine.heardWatches.length },
    mobiles: config.mobileAlerts ? { count: engine.approachingMobiles.length } : NONE,
    igate: gateIsStuck ? ATTENTION : NONE,
    digipeater: digiIsStuck ? ATTENTION : NONE,
    composer: repeatFails ? ATTENTION : NONE,
  };
}

function countOffers({ transfers }: ShownRadioFiles): number {
  return transfers.filter(({ transfer }) => transfer.state === 'offered').length;
}

/** The bot of the on-the-air programme is a service like others, but has a place of its own. */
function threadBadges(view: ThreadsView, otaCallsign: string | undefined): Partial<NavBadges> {
  const threadOf = (id: string) => view.threads.find((thread) => thread.id === id);
  // A thread that is missing or muted counts as 0.
  const ota = threadOf(`service:${otaCallsign}`);
  return {
    messages: { count: view.unread },
    services: { count: view.servicesUnread },
    ota: { count: ota && !ota.muted ? ota.unreadCount : 0 },
    feedback: { count: threadOf(appThreadId('support'))?.unreadCount ?? 0 },
  };
}

/** There are links, and none of them is up. */
function isOffline({ transports }: LinkStatusView): boolean {
  // The length is tested because every() is true of an empty list: without it, a station with no
  // links at all would count as offline.
  return transports.length > 0 && transports.every(({ state }) => state !== 'connected');
}
