/*
 * Turns coming ISS passes and nets into notifications scheduled for a set time. Each kind has its
 * own Plan, which recognises its entries in the platform's schedule by the beginning of their
 * identifiers, so it needs no list of its own. A new set of reminders first cancels the kind's old
 * entries and then schedules those that are still ahead.
 */
import { compassPoint } from '../../foundation/locale/format-measure';
import { t } from '../../foundation/locale/language';
import { TaskQueue } from '../../foundation/task-queue';
import { MINUTE_MS } from '../../foundation/time/durations';
import type { Notifications, PassNotice } from './api';
import type { TimedRequest } from './desktop-schedule';
import type { Poster } from './poster';

type Reminders = Pick<
  Notifications,
  | 'scheduleIssPassAlerts'
  | 'cancelIssPassAlerts'
  | 'scheduleNetReminders'
  | 'cancelNetReminders'
  | 'scheduleListedNetReminders'
  | 'cancelListedNetReminders'
>;

/** Tells of what is still to come. Each new plan takes the place of the last one of its kind. */
export function reminders(poster: Poster): Reminders {
  // Each prefix must match the start of the identifiers built for its plan, here and in passAlert,
  // or old reminders would stay scheduled. No prefix may begin with another one, or one plan would
  // cancel the other's entries.
  const passes = new Plan(poster, 'iss-pass:');
  const weeklyNet = new Plan(poster, 'net-reminder:');
  const listedNets = new Plan(poster, 'net-open:');
  return {
    scheduleIssPassAlerts: (coming, leads, now) =>
      passes.replace(
        coming.flatMap((pass) => (pass.isLate ? [lateAlert(pass, now)] : leads.map((lead) => passAlert(pass, lead)))),
        now,
      ),
    cancelIssPassAlerts: () => passes.cancel(),
    scheduleNetReminders: (times, group, now) =>
      weeklyNet.replace(
        times.map((at) => ({
          identifier: `net-reminder:${at}`,
          title: t('notify.netReminder.title'),
          body: t('notify.netReminder.body'),
          data: { route: { pathname: '/net/[group]', params: { group } } },
          channel: 'net-reminder',
          at,
        })),
        now,
      ),
    cancelNetReminders: () => weeklyNet.cancel(),
    scheduleListedNetReminders: (nets, now) =>
      listedNets.replace(
        nets.map(({ slug, name, at }) => ({
          identifier: `net-open:${slug}:${at}`,
          title: t('notify.netReminder.named', { name }),
          body: t('notify.netReminder.body'),
          data: { route: { pathname: '/nets/[slug]', params: { slug } } },
          channel: 'net-reminder',
          at,
        })),
        now,
      ),
    cancelListedNetReminders: () => listedNets.cancel(),
  };
}

/**
 * The lead is part of the identifier, so several alerts for one pass can stand side by side. For a
 * pass from 18:00:00 to 18:06:20 and a lead of 10, the alert is due at 17:50 and gives a duration
 * of 6 minutes; a pass of 20 seconds still gives 1.
 */
function passAlert({ riseAt, setAt, maxElevation, maxAzimuth }: PassNotice, lead: number): TimedRequest {
  return {
    identifier: `iss-pass:${riseAt}:${lead}`,
    title: t('notify.issPass.title', { minutes: lead }),
    body: t('notify.issPass.body', {
      duration: Math.max(1, Math.round((setAt - riseAt) / MINUTE_MS)),
      elevation: Math.round(maxElevation),
      direction: compassPoint(maxAzimuth),
    }),
    data: { route: { pathname: '/iss', params: {} } },
    channel: 'iss-passes',
    at: riseAt - lead * MINUTE_MS,
  };
}

function lateAlert(pass: PassNotice, now: number): TimedRequest {
  // With 3 minutes 40 seconds left this says 4 minutes, and never less than 1. Counting 4 minutes
  // back from the rise would give a time 20 seconds ago, which replace drops, so the alert is set
  // to one millisecond after now.
  const minutesLeft = Math.max(1, Math.round((pass.riseAt - now) / MINUTE_MS));
  return { ...passAlert(pass, minutesLeft), at: now + 1 };
}

/** The reminders of one kind, which share the beginning of their identifiers. */
class Plan {
  private readonly poster: Poster;
  private readonly prefix: string;
  /** An old plan that went on beside a new one would bring back what the new one has cancelled. */
  private readonly changes = new TaskQueue();

  constructor(poster: Poster, prefix: string) {
    this.poster = poster;
    this.prefix = prefix;
  }

  /**
   * The time doesn't matter here, as an empty list has nothing to compare with it.
   */
  cancel(): Promise<void> {
    return this.replace([], 0);
  }

  replace(reminders: readonly TimedRequest[], now: number): Promise<void> {
    const { backend } = this.poster;
    return this.changes.run(async () => {
      await this.poster.setup();
      // The first failure ends the whole change: what was cancelled before it stays cancelled, and
      // the remaining reminders aren't scheduled. The poster logs it and the caller isn't told.
      await this.poster.attempt(async () => {
        const scheduled = await backend.listScheduled();
        for (const identifier of scheduled) {
          if (identifier.startsWith(this.prefix)) await backend.cancelScheduled(identifier);
        }
        for (const reminder of reminders) if (reminder.at > now) await backend.scheduleNotification(reminder);
      });
    });
  }
}
