import { HOUR_MS } from '../../../foundation/time/durations';
import { aprsThursdayWindow } from '../../../messaging/groups/thursday-net';
import type { DirectoryNet, NetSession } from '../nets-directory';
import { shownText } from '../shown-text';

/** How many of the weekly net's reminders are planned ahead. */
const NET_REMINDER_WEEKS = 8;
/** So long a session reminds at the operator's time of day, a shorter one when it begins. */
const NET_REMINDER_LONG_MS = 6 * HOUR_MS;
// Phones keep only so many planned notifications.
const LISTED_REMINDERS_PER_NET = 6;
const LISTED_REMINDERS_MOST = 24;
const REMINDER_NAME_MOST = 64;

type Session = Pick<NetSession, 'start' | 'end'>;

export interface ListedNetReminder {
  readonly slug: string;
  readonly name: string;
  readonly at: number;
}

/**
 * The coming reminders of the weekly net. The minute is one of the operator's own day, so they come on whatever day of his
 * it is Thursday in UTC at that minute: in America, a Wednesday evening.
 */
export function nextNetReminders(minute: number, now: number, count = NET_REMINDER_WEEKS): readonly number[] {
  const reminders: number[] = [];
  for (let days = 0; reminders.length < count && days < 7 * count + 14; ) {
    const at = minuteOfDay(now, days, minute);
    const isOne = at > now && aprsThursdayWindow(at).live;
    if (isOne) reminders.push(at);
    // When the clocks change, two days in a row may each have their minute in one Thursday.
    days += isOne ? 6 : 1;
  }
  return reminders;
}

export function nextNetReminder(minute: number, now: number): number | null {
  return nextNetReminders(minute, now, 1)[0] ?? null;
}

/** When to remind of one session. */
export function sessionReminderAt(session: Session, minute: number): number {
  const { start, end } = session;
  if (end === null || !remindsAtChosenTime(session)) return start;
  const sameDay = minuteOfDay(start, 0, minute);
  const at = sameDay < start ? minuteOfDay(start, 1, minute) : sameDay;
  return at < end ? at : start;
}

export function remindsAtChosenTime({ start, end }: Session): boolean {
  return end !== null && end - start >= NET_REMINDER_LONG_MS;
}

/** What there is to remind of, the first one first. Some nets are listed with their next session alone. */
export function comingSessions({ next, upcoming }: Pick<DirectoryNet, 'next' | 'upcoming'>): readonly NetSession[] {
  if (!next) return upcoming;
  return [next, ...upcoming.filter(({ key }) => key !== next.key)].sort((a, b) => a.start - b.start);
}

/** The reminders of the nets that the operator chose, the next one first. */
export function listedNetReminders(
  nets: readonly Pick<DirectoryNet, 'slug' | 'name' | 'next' | 'upcoming'>[],
  slugs: readonly string[],
  minute: number,
  now: number,
): readonly ListedNetReminder[] {
  const reminders = nets.flatMap((net) => {
    const name = slugs.includes(net.slug) ? shownText(net.name, REMINDER_NAME_MOST) : '';
    if (name === '') return [];
    return comingSessions(net)
      .map((session) => sessionReminderAt(session, minute))
      .filter((at) => at > now)
      .sort((a, b) => a - b)
      .slice(0, LISTED_REMINDERS_PER_NET)
      .map((at) => ({ slug: net.slug, name, at }));
  });
  return reminders.sort((a, b) => a.at - b.at).slice(0, LISTED_REMINDERS_MOST);
}

/** A minute of the local day that lies so many days after a time. */
function minuteOfDay(time: number, days: number, minute: number): number {
  const day = new Date(time);
  return new Date(day.getFullYear(), day.getMonth(), day.getDate() + days, 0, minute).getTime();
}
