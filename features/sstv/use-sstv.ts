import { type Href, useFocusEffect, useRouter } from 'expo-router';
import { useCallback, useEffect, useRef } from 'react';
import { useStationLost } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import { useSnapshot } from '../../seam/use-snapshot';
import { holdScreenOn } from '../../ui/hold-screen-on';
import type { SstvState } from './sstv-state';

export function useSstv(): SstvState {
  return useSnapshot(useStation().sstv.receiving);
}

/**
 * Tells the station that somebody looks at what comes in, for as long as this screen is in front or covered by a page that
 * it opened itself, with the function that this answers. Listening ends with the last who looks.
 */
export function useAttendance(): (page: Href) => void {
  const { sstv } = useStation();
  const router = useRouter();
  const leaving = useRef<Promise<() => Promise<void>> | null>(null);
  const opensOwnPage = useRef(false);

  const leave = useCallback(() => {
    const attendance = leaving.current;
    leaving.current = null;
    if (attendance) detached('sstv.leave', endOf(attendance));
  }, []);
  useFocusEffect(
    useCallback(() => {
      opensOwnPage.current = false;
      leaving.current ??= sstv.attend();
      return () => {
        if (!opensOwnPage.current) leave();
      };
    }, [sstv, leave]),
  );
  useEffect(() => leave, [leave]);

  // A station forgets whoever it loses, such as a tablet that sleeps for a while.
  const isLost = useStationLost();
  const wasLost = useRef(isLost);
  useEffect(() => {
    const isBack = wasLost.current && !isLost;
    wasLost.current = isLost;
    if (isBack && leaving.current) leaving.current = sstv.attend();
  }, [sstv, isLost]);

  return (page) => {
    opensOwnPage.current = true;
    router.push(page);
  };
}

async function endOf(attendance: Promise<() => Promise<void>>): Promise<void> {
  const leave = await attendance;
  await leave();
}

/** The screen stays on while something is under way. */
export function useScreenHeldOn(tag: string, isHeld: boolean): void {
  useEffect(() => (isHeld ? holdScreenOn(tag) : undefined), [tag, isHeld]);
}
