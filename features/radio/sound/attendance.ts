import { type Href, useFocusEffect, useRouter } from 'expo-router';
import { useCallback, useEffect, useRef } from 'react';
import { useStationLost } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { holdScreenOn } from '../../../ui/hold-screen-on';

/** Tells the station that somebody looks, and answers the function that tells it that they left. */
type Attend = () => Promise<() => Promise<void>>;

/**
 * Tells the station that somebody looks at what comes in, for as long as this screen is in front or covered by a page that
 * it opened itself, with the function that this answers. Listening ends with the last who looks.
 */
export function useAttendance(attend: Attend, place: string): (page: Href) => void {
  const router = useRouter();
  const leaving = useRef<ReturnType<Attend> | null>(null);
  const opensOwnPage = useRef(false);

  const leave = useCallback(() => {
    const attendance = leaving.current;
    leaving.current = null;
    if (attendance) detached(place, endOf(attendance));
  }, [place]);
  useFocusEffect(
    useCallback(() => {
      opensOwnPage.current = false;
      leaving.current ??= attend();
      return () => {
        if (!opensOwnPage.current) leave();
      };
    }, [attend, leave]),
  );
  useEffect(() => leave, [leave]);

  // A station forgets whoever it loses, such as a tablet that sleeps for a while.
  const isLost = useStationLost();
  const wasLost = useRef(isLost);
  useEffect(() => {
    const isBack = wasLost.current && !isLost;
    wasLost.current = isLost;
    const earlier = leaving.current;
    if (!isBack || !earlier) return;
    leaving.current = attend();
    // One that was only halted still knows of the earlier visit, and would wait for its end.
    detached(place, endOf(earlier));
  }, [attend, place, isLost]);

  return (page) => {
    opensOwnPage.current = true;
    router.push(page);
  };
}

async function endOf(attendance: ReturnType<Attend>): Promise<void> {
  const leave = await attendance;
  await leave();
}

/** The screen stays on while something is under way. */
export function useScreenHeldOn(tag: string, isHeld: boolean): void {
  useEffect(() => (isHeld ? holdScreenOn(tag) : undefined), [tag, isHeld]);
}
