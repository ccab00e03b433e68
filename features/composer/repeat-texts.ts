/*
 * Puts the state of a repeat into one translated line, and an interval into hours or minutes.
 */
import type { Translate } from '../../foundation/locale/i18n-provider';
import type { RepeatStatus } from './composed-packets';
import type { SavedPacket } from './saved-packet';

/** How a saved packet's repeat is doing. */
export function repeatLine(
  { repeat, repeatMinutes }: SavedPacket,
  status: RepeatStatus | undefined,
  now: number,
  t: Translate,
  clock: (time: number) => string,
): string {
  // Tested before the error, so that an old failure is not shown once the repeat is off.
  if (!repeat) return t('composer.repeat.off');
  if (status?.error) return status.error;
  const interval = intervalLabel(repeatMinutes, t);
  // Without a status the time is 0, which reads as due now.
  const nextAt = status?.nextAt ?? 0;
  return nextAt <= now
    ? t('composer.repeat.dueNow', { interval })
    : t('composer.repeat.next', { interval, time: clock(nextAt) });
}

export function intervalLabel(minutes: number, t: Translate): string {
  // 120 gives 2 hours; 90 would stay 90 minutes.
  return minutes % 60 === 0
    ? t('composer.interval.hours', { count: minutes / 60 })
    : t('composer.interval.minutes', { count: minutes });
}
