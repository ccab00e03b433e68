/*
 * Turns a pass into the short texts of a list row: whole minutes, whole degrees, a direction and
 * the name of its day, with the wording left to the translate function handed in.
 */
import { compassPoint } from '../../../foundation/locale/format-measure';
import { dateShort, isNextLocalDay, isSameLocalDay } from '../../../foundation/locale/format-time';
import type { t as translate } from '../../../foundation/locale/language';
import { MINUTE_MS } from '../../../foundation/time/durations';
import type { IssPass } from './iss-pass';

export function passMinutes({ riseAt, setAt }: IssPass): number {
  // From milliseconds: 4 min 38 s rounds to 5, and a pass shorter than half a minute still reads 1
  // instead of 0.
  return Math.max(1, Math.round((setAt - riseAt) / MINUTE_MS));
}

/** "10 min · up to 55° in the SE" */
export function passSummary(pass: IssPass, t: typeof translate): string {
  return t('iss.passes.row', {
    duration: passMinutes(pass),
    elevation: Math.round(pass.maxElevation),
    direction: compassPoint(pass.maxAzimuth),
  });
}

/** "Today", "Tomorrow", or the date. */
export function passDay(time: number, now: number, t: typeof translate): string {
  if (isSameLocalDay(time, now)) return t('iss.passes.today');
  if (isNextLocalDay(time, now)) return t('iss.passes.tomorrow');
  return dateShort(time, now);
}
