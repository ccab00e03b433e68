import { useCallback, useEffect, useRef, useState } from 'react';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { timeOfDay } from '../../foundation/time/timing';
import { useScreenFocused } from '../../ui';
import { countedNow } from './check-ins/check-in';
import { canCheckIn, shownSession } from './net-schedule';
import {
  cachedNets,
  fetchNetCheck,
  fetchNetRoster,
  fetchNetSummary,
  fetchNetTrends,
  type NetsAnswer,
  refreshNets,
} from './nets-client';
import type { DirectoryNet, NetCheck, NetRoster, NetSummary, NetsDirectory, NetTrends } from './nets-directory';
import { useOwnCall } from './own-call';
import { useForegroundPoll } from './use-foreground-poll';

const RELOAD_OPEN_MS = 60_000;
const RELOAD_MS = 300_000;
/** So long after a check-in every reload also asks whether it counts. */
const CHECKED_IN_LATELY_MS = 600_000;

/** What the site tells about one net, read again while its page is in sight. */
export interface NetPageData {
  readonly directory: NetsDirectory | null;
  /** Null while it isn't known, and for a net that isn't listed. */
  readonly net: DirectoryNet | null;
  /** The list was asked for once, whatever came of it. */
  readonly loaded: boolean;
  readonly roster: NetRoster | null;
  readonly summary: NetSummary | null;
  readonly trends: NetTrends | null;
  /** The station's own check-in. */
  readonly check: NetCheck | null;
  readonly reload: () => Promise<void>;
  readonly lookUpCheck: () => Promise<void>;
}

/** With the time of the check-in that was sent from this page last, if any. */
export function useNetPage(slug: string, sentAt: number | null): NetPageData {
  const auth = useEngineValue((engine) => engine.installAuth);
  const ready = useEngineValue((engine) => engine.ready);
  const own = useOwnCall();
  const inSight = useScreenFocused() && ready;
  const [directory, setDirectory] = useState<NetsDirectory | null>(null);
  const [loaded, setLoaded] = useState(false);
  const [roster, setRoster] = useState<NetRoster | null>(null);
  const [summary, setSummary] = useState<NetSummary | null>(null);
  const [trends, setTrends] = useState<NetTrends | null>(null);
  const [check, setCheck] = useState<NetCheck | null>(null);
  const net = findNet(directory, slug);
  const latestSentAt = useRef(sentAt);
  latestSentAt.current = sentAt;

  useEffect(() => {
    detached(
      'nets.cached',
      cachedNets().then((kept) => setDirectory((shown) => shown ?? kept)),
    );
  }, []);

  useEffect(() => {
    if (ready) detached('nets.trends', fetchNetTrends(auth, slug).then(keepIn(setTrends)));
  }, [ready, auth, slug]);

  const lookUpCheck = useCallback(async () => {
    if (own !== null) keepIn(setCheck)(await fetchNetCheck(auth, slug, own));
  }, [auth, slug, own]);

  const reload = useCallback(async () => {
    const refreshed = await refreshNets(auth);
    const list = refreshed.kind === 'ok' ? refreshed.list : refreshed.cached;
    setDirectory((shown) => (refreshed.kind === 'ok' ? refreshed.list : (shown ?? refreshed.cached)));
    const listed = findNet(list, slug);
    const earlier = listed && shownSession(listed, timeOfDay()).earlier;
    if (earlier && earlier.key === null) {
      setRoster(null);
      setSummary(null);
    } else {
      const [heard, numbers] = await Promise.all([
        fetchNetRoster(auth, slug, earlier?.key),
        fetchNetSummary(auth, slug, earlier?.key),
      ]);
      keepIn(setRoster)(heard);
      keepIn(setSummary)(numbers);
    }
    setLoaded(true);
    if (timeOfDay() - (latestSentAt.current ?? 0) < CHECKED_IN_LATELY_MS) await lookUpCheck();
  }, [auth, slug, lookUpCheck]);

  useEffect(() => {
    if (inSight) detached('nets.check', lookUpCheck());
  }, [inSight, lookUpCheck]);
  useForegroundPoll(reload, () => (!net || canCheckIn(net, timeOfDay()) ? RELOAD_OPEN_MS : RELOAD_MS), inSight);

  // Once the site counts a check-in, its list and numbers have it too.
  const counts = sentAt !== null && countedNow(check, timeOfDay());
  useEffect(() => {
    if (counts) detached('nets.reload', reload());
  }, [counts, reload]);

  return { directory, net, loaded, roster, summary, trends, check, reload, lookUpCheck };
}

function findNet(directory: NetsDirectory | null, slug: string): DirectoryNet | null {
  return directory?.nets.find((net) => net.slug === slug) ?? null;
}

/** A failed question leaves what shows. */
function keepIn<Value>(keep: (value: Value) => void): (answer: NetsAnswer<Value>) => void {
  return (answer) => {
    if (answer.kind === 'ok') keep(answer.value);
  };
}
