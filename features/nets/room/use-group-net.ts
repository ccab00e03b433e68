/*
 * Finds the listed net that uses a given group as one of its doors. The kept list shows at once,
 * and the back-end is asked only when that list is missing or old.
 */
import { useEffect, useState } from 'react';
import { useEngineValue } from '../../../engine/use-engine';
import { HAS_BACK_END } from '../../../foundation/build-settings';
import { detached } from '../../../foundation/detached';
import { isYoungerThan } from '../../../foundation/time/stored-time';
import { timeOfDay } from '../../../foundation/time/timing';
import { roomGroup } from '../check-ins/check-in';
import { cachedNets, refreshNets } from '../nets-client';
import type { DirectoryNet } from '../nets-directory';

/**
 * One hour. A list fetched 59 minutes ago is used as it is, one from 61 minutes ago is fetched
 * again.
 */
const FRESH_MS = 3_600_000;

/** The listed net that meets in a group; null when there is none. */
export function useGroupNet(group: string): DirectoryNet | null {
  const auth = useEngineValue((engine) => engine.installAuth);
  const ready = useEngineValue((engine) => engine.ready);
  const [nets, setNets] = useState<readonly DirectoryNet[]>([]);
  useEffect(() => {
    // Cleared on clean-up, so an answer that arrives late sets no state.
    let wanted = true;
    async function read() {
      const kept = await cachedNets();
      if (wanted && kept) setNets(kept.nets);
      if (!wanted || !ready || !HAS_BACK_END || (kept && isYoungerThan(FRESH_MS, kept.fetchedAt, timeOfDay()))) return;
      const refreshed = await refreshNets(auth);
      if (wanted && refreshed.kind === 'ok') setNets(refreshed.list.nets);
    }
    detached('net.directory', read());
    return () => {
      wanted = false;
    };
  }, [auth, ready]);
  // The effect holds the whole list, so another group needs no new reading.
  return nets.find(({ doors }) => doors.some((door) => roomGroup(door) === group)) ?? null;
}
