import { clockTime, minutesLeft, weekdayDayMonth } from '../../foundation/locale/format-time';
import type { Translate } from '../../foundation/locale/i18n-provider';
import type { NetWhen } from './net-schedule';

/** When a net closes or opens, in words. */
export function netWhenLine(when: NetWhen, now: number, hour12: boolean, t: Translate): string {
  if (when.kind === 'unscheduled') return t('nets.unscheduled');
  if (when.kind === 'next') {
    return t('nets.opens', { day: weekdayDayMonth(when.opensAt), time: clockTime(when.opensAt, hour12) });
  }
  return when.closesAt === null ? t('nets.on') : t('nets.closes', { left: minutesLeft(when.closesAt - now) });
}

/** The same for a place that doesn't say already whether the net is on. */
export function netStateLine(when: NetWhen, now: number, hour12: boolean, t: Translate): string {
  const line = netWhenLine(when, now, hour12, t);
  return when.kind === 'on' && when.closesAt !== null ? `${t('nets.on')} · ${line}` : line;
}
