import type { NetsDirectory } from '../../features/nets/nets-directory';
import {
  type ListedNetReminder,
  listedNetReminders,
  nextNetReminders,
} from '../../features/nets/reminders/reminder-times';
import { createApplyQueue } from '../../foundation/apply-queue';
import { noteApp } from '../../foundation/logs/app-log';
import { isYoungerThan } from '../../foundation/time/stored-time';
import { APRS_THURSDAY_GROUP } from '../../messaging/groups/thursday-net';
import type { Holdings } from '../holdings';

const DIRECTORY_FRESH_MS = 3_600_000;

/** Plans the notifications that remind of the weekly net, and of the nets chosen from the directory. */
export class NetReminders {
  private readonly engine: Holdings;
  private reported: string | null = null;
  /** One at a time: an older plan that waits for the list of nets must not come after a newer one. */
  private readonly queue = createApplyQueue(() => this.planNow());

  constructor(engine: Holdings) {
    this.engine = engine;
  }

  plan(): Promise<void> {
    return this.queue(null);
  }

  private async planNow(): Promise<void> {
    const { config, notifications } = this.engine;
    const { netReminder, netReminderMinute: minute, netReminderSlugs: slugs } = config;
    const now = this.engine.now();
    if (netReminder) {
      await notifications.scheduleNetReminders(nextNetReminders(minute, now), APRS_THURSDAY_GROUP, now);
    } else {
      await notifications.cancelNetReminders();
    }
    if (slugs.length === 0) {
      await notifications.cancelListedNetReminders();
      this.report(this.reported === null ? null : 'net reminders: none asked for now, all dropped');
      return;
    }
    const directory = await this.directory();
    if (!directory) {
      this.report(`net reminders: asked for ${slugs.join(', ')}, no list of nets to plan from`);
      return;
    }
    const reminders = listedNetReminders(directory.nets, slugs, minute, now);
    await notifications.scheduleListedNetReminders(reminders, now);
    this.report(describePlan(reminders, slugs));
  }

  /** The newest list of nets that can be had; null when there is none at all. */
  private async directory(): Promise<NetsDirectory | null> {
    const { nets } = this.engine.features;
    const kept = await nets.cachedNets();
    if (kept && isYoungerThan(DIRECTORY_FRESH_MS, kept.fetchedAt, this.engine.now())) return kept;
    const { installIdentity } = this.engine;
    const refreshed = await nets.refreshNets(async () =>
      installIdentity?.registered ? installIdentity.authHeaders() : null,
    );
    return refreshed.kind === 'ok' ? refreshed.list : (refreshed.cached ?? kept);
  }

  /** Said once, however often the same is planned. */
  private report(text: string | null): void {
    if (text !== null && text !== this.reported) noteApp('notify', text);
    this.reported = text;
  }
}

function describePlan(reminders: readonly ListedNetReminder[], slugs: readonly string[]): string {
  const planned = new Set(reminders.map(({ slug }) => slug));
  const missing = slugs.filter((slug) => !planned.has(slug));
  const [next] = reminders;
  return [
    `net reminders: ${reminders.length} planned for ${[...planned].join(', ') || 'no net'}`,
    ...(missing.length > 0 ? [`nothing to come for ${missing.join(', ')}`] : []),
    ...(next ? [`next ${new Date(next.at).toISOString()}`] : []),
  ].join('; ');
}
