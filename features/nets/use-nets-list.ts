import { useCallback, useEffect, useRef, useState } from 'react';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import type { InstallAuth } from '../../foundation/remote/back-end';
import { timeOfDay } from '../../foundation/time/timing';
import { uptime } from '../../foundation/time/uptime';
import { countedUntil } from './check-ins/check-in';
import { canCheckIn } from './net-schedule';
import { cachedNets, fetchNetCheck, type NetsFailure, refreshNets } from './nets-client';
import type { DirectoryNet, NetsDirectory } from './nets-directory';
import { useOwnCall } from './own-call';
import { useForegroundPoll } from './use-foreground-poll';

const NETS_POLL_MS = 60_000;
/** Looking up check-ins takes a question for every net that is on. */
const NET_CHECKS_MS = 300_000;
const NEVER = Number.NEGATIVE_INFINITY;

/** By slug, until when the station counts as checked in; null for an open end. */
type CheckIns = ReadonlyMap<string, number | null>;

export interface NetsListState {
  readonly directory: NetsDirectory | null;
  readonly failure: NetsFailure | null;
  /** The list was asked for once, whatever came of it. */
  readonly loaded: boolean;
  readonly checkIns: CheckIns;
  readonly refresh: () => Promise<void>;
  /** The same, and looks anew whether the station counts. */
  readonly refreshAll: () => Promise<void>;
}

/** The list of nets, read again every minute while it is in sight. */
export function useNetsList(inSight: boolean, selectedSlug: string | null): NetsListState {
  const auth = useEngineValue((engine) => engine.installAuth);
  const ready = useEngineValue((engine) => engine.ready);
  const own = useOwnCall();
  const [directory, setDirectory] = useState<NetsDirectory | null>(null);
  const [answer, setAnswer] = useState<{ readonly failure: NetsFailure | null } | null>(null);
  const [checkIns, setCheckIns] = useState<CheckIns>(new Map());
  const checkedAt = useRef(NEVER);

  useEffect(() => {
    detached(
      'nets.cached',
      cachedNets().then((kept) => setDirectory((shown) => shown ?? kept)),
    );
  }, []);

  const refresh = useCallback(async () => {
    const refreshed = await refreshNets(auth);
    if (refreshed.kind === 'failed') {
      setDirectory((shown) => shown ?? refreshed.cached);
      setAnswer({ failure: refreshed.reason });
      return;
    }
    setDirectory(refreshed.list);
    setAnswer({ failure: null });
    const now = uptime();
    if (own === null || now - checkedAt.current < NET_CHECKS_MS) return;
    checkedAt.current = now;
    detached('nets.checkIns', askForCheckIns(auth, refreshed.list.nets, own).then(setCheckIns));
  }, [auth, own]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a net that was just open may count the station now
  useEffect(() => {
    if (inSight) checkedAt.current = NEVER;
  }, [inSight, selectedSlug]);
  useForegroundPoll(refresh, () => NETS_POLL_MS, inSight && ready);

  const refreshAll = useCallback(() => {
    checkedAt.current = NEVER;
    return refresh();
  }, [refresh]);
  return { directory, failure: answer?.failure ?? null, loaded: answer !== null, checkIns, refresh, refreshAll };
}

/** Answers how the check-ins of before become those of now. A net that couldn't be asked about keeps what it had. */
async function askForCheckIns(
  auth: InstallAuth,
  nets: readonly DirectoryNet[],
  own: string,
): Promise<(before: CheckIns) => CheckIns> {
  const open = nets.filter((net) => canCheckIn(net, timeOfDay()));
  const answers = await Promise.all(
    open.map(async ({ slug }) => ({ slug, answer: await fetchNetCheck(auth, slug, own) })),
  );
  const now = timeOfDay();
  return (before) =>
    new Map(
      answers.flatMap(({ slug, answer }) => {
        const until = answer.kind === 'ok' ? countedUntil(answer.value, now) : before.get(slug);
        return until === undefined ? [] : [[slug, until] as const];
      }),
    );
}
