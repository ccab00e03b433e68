/*
 * Reads the figures of the dashboard's tiles from the statistics store and keeps them in React
 * state while the screen is focused and the engine is ready. One effect owns the reading: it loads
 * at once, each minute, when new numbers arrive, and after four seconds as long as there is no
 * first day. The first result also tells how far back the on-the-air points are needed. When those
 * points come, the effect runs again and the numbers are read with them.
 */
import { useEffect, useState } from 'react';
import { useEngineValue } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { noteApp } from '../../foundation/logs/app-log';
import { timeOfDay } from '../../foundation/time/timing';
import { localDay, type StatsScope } from '../../storage';
import { useScreenFocused } from '../../ui';
import { otaPointsSince } from '../ota/site/points-log';
import { useOtaPoints } from '../ota/site/use-ota-points';
import { type AskedNumbers, loadDashboard } from './numbers';
import { periodRange } from './periods';
import type { DashboardTile } from './placement';
import type { Shown } from './tile-content';
import { isOtaTile } from './tile-specs';

const RELOAD_MS = 60_000;
/** While nothing has been counted, the first packet shows soon. */
const FIRST_NUMBERS_MS = 4000;

type Choice = Required<Pick<AskedNumbers, 'period' | 'filter'>>;
/** The numbers with the choice that they were read for. */
type Loaded = Omit<Shown, 'selectedDay' | 'iss'>;

export interface DashboardScope {
  /** Whether there are other devices whose numbers could be shown. */
  readonly isOffered: boolean;
  readonly scope: StatsScope;
  readonly setScope: (scope: StatsScope) => void;
}

/** The numbers of a board, read again every minute while somebody looks. */
export function useDashboardNumbers(
  tiles: readonly DashboardTile[],
  { period, filter }: Choice,
): Loaded & DashboardScope {
  const focused = useScreenFocused();
  const { numbersArrived, periodRange: countedRange } = useStation().dashboard;
  const ready = useEngineValue((engine) => engine.ready);
  const statistics = useEngineValue((engine) => engine.statistics);
  // Period and filter are stored with the numbers and returned in place of the current choice.
  // After a switch the old figures thus keep their old labels until the new ones are read.
  const [loaded, setLoaded] = useState<Loaded>({ numbers: null, period, filter });
  const [isOffered, setOffered] = useState(false);
  const [scope, setScope] = useState<StatsScope>('device');
  const hasOtaTile = tiles.some(({ id }) => isOtaTile(id));
  // Waits for a first load, because the first day with numbers decides how many points are asked
  // for.
  const ota = useOtaPoints(
    focused && hasOtaTile && loaded.numbers !== null,
    firstPointsNeeded(loaded.numbers?.firstDay ?? null),
  );

  // The tiles are compared by identity. A caller that builds a new array on each render would
  // start a new load each time, and its result would draw and load again.
  useEffect(() => {
    if (!focused || !ready) return;
    let wanted = true;
    let retry: ReturnType<typeof setTimeout> | undefined;

    async function load() {
      const store = statistics();
      if (!store) return;
      const hasOthers = await store.hasOtherDevices();
      // The chosen scope counts only while other devices have numbers; otherwise the read falls
      // back to this device, even before the state below is reset.
      const numbers = await loadDashboard(store, {
        tiles,
        period,
        filter,
        scope: hasOthers ? scope : 'device',
        ota,
        now: timeOfDay(),
        countedRange,
      });
      // Must stand before the state changes and the retry timer: a load that ends after the
      // cleanup would otherwise show the former choice and start a timer that nobody clears.
      if (!wanted) return;
      noteOffer(hasOthers);
      setOffered(hasOthers);
      if (!hasOthers) setScope('device');
      setLoaded({ numbers, period, filter });
      // Loads can overlap, so an earlier retry is dropped before another is set.
      clearTimeout(retry);
      if (numbers.firstDay === null) retry = setTimeout(reload, FIRST_NUMBERS_MS);
    }
    function reload() {
      // What is on screen stays, and the next turn tries again.
      load().catch(() => undefined);
    }

    reload();
    const timer = setInterval(reload, RELOAD_MS);
    const unlisten = numbersArrived.listen(reload);
    return () => {
      wanted = false;
      clearInterval(timer);
      clearTimeout(retry);
      unlisten();
    };
  }, [focused, ready, statistics, numbersArrived, countedRange, tiles, period, filter, scope, ota]);

  return { ...loaded, isOffered, scope, setScope };
}

/** The longest bars show all days that have any numbers. */
function firstPointsNeeded(firstDay: string | null): number {
  const now = timeOfDay();
  return otaPointsSince(periodRange('all', now, firstDay).seriesFrom, localDay(now));
}

/**
 * Kept outside the hook so that the log gets a line when the offer changes, not with each reload
 * or each mount. Starting at false, a station without other devices logs nothing.
 */
let wasOffered = false;

function noteOffer(isOffered: boolean): void {
  const line = scopeOfferLine(wasOffered, isOffered);
  wasOffered = isOffered;
  if (line !== null) noteApp('sync', line);
}

function scopeOfferLine(before: boolean, now: boolean): string | null {
  if (before === now) return null;
  return now
    ? "dashboard: This device / All devices is offered, another device's numbers are here"
    : "dashboard: This device / All devices is no longer offered, no other device's numbers are here";
}
