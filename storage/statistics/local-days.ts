/** Calendar days in the device's time zone, written so that they sort as text: "2031-04-09". */

export function localDay(at: number): string {
  return dayText(new Date(at));
}

/** The day's midnight, in milliseconds since the epoch. */
export function dayStart(day: string): number {
  const [year, month, date] = partsOf(day);
  return new Date(year, month - 1, date).getTime();
}

export function addDays(day: string, days: number): string {
  const [year, month, date] = partsOf(day);
  // Noon is never skipped or repeated when the clocks change.
  return dayText(new Date(year, month - 1, date + days, 12));
}

function dayText(date: Date): string {
  const year = String(date.getFullYear()).padStart(4, '0');
  const month = String(date.getMonth() + 1).padStart(2, '0');
  return `${year}-${month}-${String(date.getDate()).padStart(2, '0')}`;
}

function partsOf(day: string): [year: number, month: number, date: number] {
  const [year = 0, month = 1, date = 1] = day.split('-').map(Number);
  return [year, month, date];
}
