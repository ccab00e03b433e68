import { useMemo } from 'react';
import { useEngineValue } from '../engine/use-engine';
import { type UnitSet, unitsFor } from '../foundation/locale/format-measure';
import { clockTime, clockTimeSeconds, dateShort, dateTimeFull, isSameLocalDay } from '../foundation/locale/format-time';
import { timeOfDay } from '../foundation/time/timing';

type FormatTime = (time: number) => string;

export interface ClockFormatters {
  readonly clock: FormatTime;
  readonly clockSeconds: FormatTime;
  /** With the date, unless that is today's. */
  readonly dayClock: FormatTime;
  /** The weekday, the date and the time with seconds. */
  readonly dateTime: FormatTime;
  readonly hour12: boolean;
}

/** Times as the operator reads clocks. */
export function useClock(): ClockFormatters {
  const hour12 = useEngineValue(({ config }) => config.clockFormat === '12h');
  return useMemo(
    () => ({
      clock: (time) => clockTime(time, hour12),
      clockSeconds: (time) => clockTimeSeconds(time, hour12),
      dayClock(time) {
        const clock = clockTime(time, hour12);
        return isSameLocalDay(time, timeOfDay()) ? clock : `${dateShort(time)} ${clock}`;
      },
      dateTime: (time) => dateTimeFull(time, hour12),
      hour12,
    }),
    [hour12],
  );
}

/** Distances, speeds and the weather in the operator's units. */
export function useUnits(): UnitSet {
  return useEngineValue(({ config }) => unitsFor(config.units, config.speedUnit));
}
