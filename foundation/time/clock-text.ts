const MINUTES_A_DAY = 24 * 60;

/** A minute of the day as a clock shows it: "07:05", or "7:05 AM" in the 12-hour form. */
export function formatMinute(minute: number, twelveHour = false): string {
  const ofDay = ((Math.round(minute) % MINUTES_A_DAY) + MINUTES_A_DAY) % MINUTES_A_DAY;
  const hour = Math.floor(ofDay / 60);
  const minutes = String(ofDay % 60).padStart(2, '0');
  return twelveHour ? inTwelveHours(hour, `:${minutes}`) : `${String(hour).padStart(2, '0')}:${minutes}`;
}

/** A whole hour of the day: "7 AM". */
export function formatHour12(hour: number): string {
  return inTwelveHours(hour, '');
}

function inTwelveHours(hour: number, minutes: string): string {
  return `${hour % 12 || 12}${minutes} ${hour < 12 ? 'AM' : 'PM'}`;
}

const TWELVE_HOURS = /^(\d{1,2})(?:[:.h]?(\d{2}))?\s*([ap])\.?m?\.?$/i;
const TWENTY_FOUR_HOURS = /^(\d{1,2})(?:[:.h]?(\d{2}))?$/;

/** The minute of the day that somebody typed, or null: "7", "0730", "7h30", "7:30 pm". */
export function parseClockText(typed: string): number | null {
  const text = typed.trim();
  const half = TWELVE_HOURS.exec(text);
  const [, hourText, minuteText = '0'] = half ?? TWENTY_FOUR_HOURS.exec(text) ?? [];
  if (hourText === undefined) return null;
  const hour = Number(hourText);
  const minute = Number(minuteText);
  if (minute > 59) return null;
  if (!half) return hour > 23 ? null : hour * 60 + minute;
  if (hour < 1 || hour > 12) return null;
  const afternoon = half[3]?.toLowerCase() === 'p';
  return ((hour % 12) + (afternoon ? 12 : 0)) * 60 + minute;
}
