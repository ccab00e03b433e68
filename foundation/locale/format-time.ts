import { timeOfDay } from '../time/timing';
import { getLanguage, t } from './language';

const SECOND = 1000;
const MINUTE = 60 * SECOND;

/** How long ago something was, inside a sentence or alone: "just now", "5m ago", "Mon", "Mar 9". */
export function relativeAgePhrase(time: number, now = timeOfDay()): string {
  const age = ageOf(time, now);
  if (age.kind === 'now') return t('time.justNow');
  if (age.kind === 'date') return age.text.replace(/\.$/, '');
  return t(age.kind === 'minutes' ? 'time.minutesAgo' : 'time.hoursAgo', { count: age.count });
}

/** The same where there is little room: "now", "5m", "Mon", "Mar 9". */
export function relativeAge(time: number, now = timeOfDay()): string {
  const age = ageOf(time, now);
  if (age.kind === 'now') return t('time.now');
  if (age.kind === 'date') return age.text;
  return t(age.kind === 'minutes' ? 'time.minutes' : 'time.hours', { count: age.count });
}

type Age =
  | { readonly kind: 'now' }
  | { readonly kind: 'minutes' | 'hours'; readonly count: number }
  | { readonly kind: 'date'; readonly text: string };

/** Every unit is rounded from the rounded one before it, so "60m ago" never shows. */
function ageOf(time: number, now: number): Age {
  const seconds = Math.max(0, Math.round((now - time) / SECOND));
  if (seconds < 45) return { kind: 'now' };
  const minutes = Math.round(seconds / 60);
  if (minutes < 60) return { kind: 'minutes', count: minutes };
  const hours = Math.round(minutes / 60);
  if (hours < 24) return { kind: 'hours', count: hours };
  const days = Math.round(hours / 24);
  return { kind: 'date', text: dateText(days < 7 ? 'weekday' : 'dayMonth', time) };
}

/** How long a link or a station has been silent, never less than it was. */
export function silenceLabel(ms: number): string {
  const seconds = Math.max(0, Math.ceil(ms / SECOND));
  if (seconds < 60) return t('time.seconds', { count: seconds });
  if (seconds < 3600) {
    const minutes = Math.floor(seconds / 60);
    return seconds % 60 > 0
      ? t('time.minutesSeconds', { minutes, seconds: seconds % 60 })
      : t('time.minutes', { count: minutes });
  }
  if (seconds >= 86400) {
    const hours = Math.ceil(seconds / 3600);
    const days = Math.floor(hours / 24);
    return hours % 24 > 0 ? t('time.daysHours', { days, hours: hours % 24 }) : t('time.days', { count: days });
  }
  const minutes = Math.ceil(seconds / 60);
  return minutes === 24 * 60 ? t('time.days', { count: 1 }) : hoursAndMinutes(minutes);
}

/** Time left, never more than there is: "<1m", "12m", "1h 5m". */
export function minutesLeft(ms: number): string {
  const minutes = Math.max(0, Math.floor(ms / MINUTE));
  if (minutes < 1) return t('time.underMinute');
  return minutes < 60 ? t('time.minutes', { count: minutes }) : hoursAndMinutes(minutes);
}

function hoursAndMinutes(minutes: number): string {
  const hours = Math.floor(minutes / 60);
  return minutes % 60 > 0
    ? t('time.hoursMinutes', { hours, minutes: minutes % 60 })
    : t('time.hours', { count: hours });
}

/** Minutes and seconds for a running clock: "2:05", "62:05". */
export function countdown(ms: number): string {
  const seconds = Math.max(0, Math.round(ms / SECOND));
  return `${Math.floor(seconds / 60)}:${twoDigits(seconds % 60)}`;
}

/** The one unit that says most: "12m", "3h", "2d". */
export function roughDuration(ms: number): string {
  const minutes = Math.max(0, Math.round(ms / MINUTE));
  if (minutes < 60) return t('time.minutes', { count: minutes });
  const hours = Math.round(minutes / 60);
  return hours < 24 ? t('time.hours', { count: hours }) : t('time.days', { count: Math.round(hours / 24) });
}

/** All units of a time span, empty ones too: "1d 0h 0m". */
export function spanLabel(ms: number): string {
  if (ms < MINUTE) return t('time.seconds', { count: Math.max(0, Math.round(ms / SECOND)) });
  const total = Math.round(ms / MINUTE);
  if (total < 60) return t('time.minutes', { count: total });
  const [hours, minutes] = [Math.floor(total / 60), total % 60];
  if (hours < 24) return t('time.hoursMinutes', { hours, minutes });
  return t('time.daysHoursMinutes', { days: Math.floor(hours / 24), hours: hours % 24, minutes });
}

/** The heading of a day in a list: "TODAY", "YESTERDAY", "SUN, MAR 9". */
export function dayDividerLabel(time: number, now = timeOfDay()): string {
  if (isSameLocalDay(time, now)) return t('time.today');
  if (isNextLocalDay(now, time)) return t('time.yesterday');
  return upperCase(dateText(isSameLocalYear(time, now) ? 'weekdayDayMonth' : 'weekdayDayMonthYear', time));
}

export function dateShort(time: number, now = timeOfDay()): string {
  return dateText(isSameLocalYear(time, now) ? 'dayMonth' : 'dayMonthYear', time);
}

export function weekdayDayMonth(time: number, utc = false): string {
  return dateText('weekdayDayMonth', time, utc);
}

/** The heading of a month that lists name "2025-03"; any other text comes back as it is. */
export function monthHeading(key: string): string {
  const [year = '', month = ''] = key.split('-');
  if (year.trim() === '' || month.trim() === '') return key;
  return dateText('monthYear', Date.UTC(Number(year), Number(month) - 1), true) || key;
}

export function dateTimeFull(time: number, twelveHour = false): string {
  return `${dateText('weekdayDayMonthYear', time)} · ${clockTimeSeconds(time, twelveHour)}`;
}

export function clockTime(time: number, twelveHour = false): string {
  return clock(time, twelveHour, false);
}

export function clockTimeSeconds(time: number, twelveHour = false): string {
  return clock(time, twelveHour, true);
}

function clock(time: number, twelveHour: boolean, withSeconds: boolean): string {
  const at = new Date(time);
  const rest = [at.getMinutes(), ...(withSeconds ? [at.getSeconds()] : [])].map(twoDigits).join(':');
  const hours = at.getHours();
  return twelveHour ? `${hours % 12 || 12}:${rest} ${hours < 12 ? 'AM' : 'PM'}` : `${twoDigits(hours)}:${rest}`;
}

export function isSameLocalDay(a: number, b: number): boolean {
  return new Date(a).toDateString() === new Date(b).toDateString();
}

/** Whether a time lies on the day after another one's. When the clocks change, a day isn't 24 hours long. */
export function isNextLocalDay(time: number, before: number): boolean {
  const day = new Date(before);
  const nextNoon = new Date(day.getFullYear(), day.getMonth(), day.getDate() + 1, 12);
  return isSameLocalDay(time, nextNoon.getTime());
}

function isSameLocalYear(a: number, b: number): boolean {
  return new Date(a).getFullYear() === new Date(b).getFullYear();
}

/** Capitals as the current language writes them: a Turkish "i" keeps its dot. */
export function upperCase(text: string): string {
  try {
    return text.toLocaleUpperCase(getLanguage());
  } catch {
    return text.toUpperCase();
  }
}

/** The fields of a date; order, punctuation and words are the language's own. */
const DATE_STYLES = {
  weekday: { weekday: 'short' },
  dayMonth: { day: 'numeric', month: 'short' },
  dayMonthYear: { day: 'numeric', month: 'short', year: 'numeric' },
  weekdayDayMonth: { weekday: 'short', day: 'numeric', month: 'short' },
  weekdayDayMonthYear: { weekday: 'short', day: 'numeric', month: 'short', year: 'numeric' },
  monthYear: { month: 'long', year: 'numeric' },
} as const satisfies Record<string, Intl.DateTimeFormatOptions>;

/** The short form is a single character, which reads as a weekday only beside a date. */
const LONE_JAPANESE_WEEKDAY = { weekday: 'long' } as const;

const dateFormats = new Map<string, Intl.DateTimeFormat>();

/** Empty for a time that is none. */
function dateText(style: keyof typeof DATE_STYLES, time: number, utc = false): string {
  const key = `${getLanguage()} ${style}`;
  let format = dateFormats.get(key);
  if (!format) {
    const fields = key === 'ja weekday' ? LONE_JAPANESE_WEEKDAY : DATE_STYLES[style];
    // A format keeps the time zone it was made in, and a station in a car crosses zones. So all of them write UTC,
    // and local times are moved there first.
    format = new Intl.DateTimeFormat(getLanguage(), { ...fields, timeZone: 'UTC' });
    dateFormats.set(key, format);
  }
  const shown = utc ? time : time - new Date(time).getTimezoneOffset() * MINUTE;
  return Number.isFinite(shown) ? format.format(shown) : '';
}

function twoDigits(n: number): string {
  return String(n).padStart(2, '0');
}
