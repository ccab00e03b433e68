export interface ParsedTimestamp {
  /** How many characters the timestamp takes. */
  readonly length: number;
  /** Milliseconds since the epoch; absent when the timestamp names no instant. */
  readonly date?: number;
}

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

const SHORT_FORM = /^([0-9]{2})([0-9]{2})([0-9]{2})([zh/])/;
const MONTH_FORM = /^([0-9]{2})([0-9]{2})([0-9]{2})([0-9]{2})/;

/**
 * Reads the timestamp at the start of a text, or gives null when there is none or no clock could show it. What the
 * sender leaves out is filled in so that the instant lies as near as possible to `now`: clocks run ahead as well as
 * behind.
 */
export function parseTimestamp(text: string, now: number): ParsedTimestamp | null {
  const short = SHORT_FORM.exec(text);
  if (short) {
    const [, first, second, third, zone] = short;
    return zone === 'h'
      ? timeOfDay(Number(first), Number(second), Number(third), now)
      : dayAndTime(Number(first), Number(second), Number(third), zone === 'z', now);
  }
  const long = MONTH_FORM.exec(text);
  return long && monthDayAndTime(Number(long[1]), Number(long[2]), Number(long[3]), Number(long[4]), now);
}

function timeOfDay(hours: number, minutes: number, seconds: number, now: number): ParsedTimestamp | null {
  if (hours > 23 || minutes > 59 || seconds > 59) return null;
  const sinceMidnight = hours * HOUR + minutes * MINUTE + seconds * SECOND;
  return placed(7, Math.round((now - sinceMidnight) / DAY) * DAY + sinceMidnight);
}

function dayAndTime(day: number, hours: number, minutes: number, utc: boolean, now: number): ParsedTimestamp | null {
  // Trackers that have no clock send zeros.
  if (day === 0 && hours === 0 && minutes === 0) return { length: 7 };
  if (day < 1 || day > 31 || hours > 23 || minutes > 59) return null;
  // Nobody but the sender knows its time zone.
  if (!utc) return { length: 7 };
  const today = new Date(now);
  const inMonth = (offset: number) =>
    instant(today.getUTCFullYear(), today.getUTCMonth() + offset, day, hours * HOUR + minutes * MINUTE);
  return placed(7, nearest(now, inMonth(-1), inMonth(0), inMonth(1)));
}

function monthDayAndTime(
  month: number,
  day: number,
  hours: number,
  minutes: number,
  now: number,
): ParsedTimestamp | null {
  if (month === 0 && day === 0 && hours === 0 && minutes === 0) return { length: 8 };
  if (month < 1 || month > 12 || day < 1 || day > 31 || hours > 23 || minutes > 59) return null;
  const year = new Date(now).getUTCFullYear();
  const inYear = (offset: number) => instant(year + offset, month - 1, day, hours * HOUR + minutes * MINUTE);
  return placed(8, nearest(now, inYear(-1), inYear(0), inYear(1)));
}

/** NaN for a day that the month doesn't have. */
function instant(year: number, month: number, day: number, sinceMidnight: number): number {
  const midnight = Date.UTC(year, month, day);
  return new Date(midnight).getUTCDate() === day ? midnight + sinceMidnight : Number.NaN;
}

function nearest(now: number, ...instants: readonly number[]): number {
  let best = Number.NaN;
  for (const candidate of instants) {
    if (Number.isNaN(best) || Math.abs(candidate - now) < Math.abs(best - now)) best = candidate;
  }
  return best;
}

function placed(length: number, date: number): ParsedTimestamp {
  return Number.isFinite(date) ? { length, date } : { length };
}
