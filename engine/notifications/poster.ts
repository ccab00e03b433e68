import { asError } from '../../foundation/as-error';
import { noteApp } from '../../foundation/logs/app-log';
import type { NotificationBackend, NotificationRequest, NotificationSettings } from './back-end';
import { CATEGORIES, CHANNELS } from './channels';

/** Hands notifications to the platform. Whoever posts one never waits for the user and never hears of a failure. */
export class Poster {
  readonly backend: NotificationBackend;
  private isSetUp = false;
  private lastFailure: string | null = null;

  constructor(backend: NotificationBackend) {
    this.backend = backend;
  }

  /** False when the platform refused a channel; the next post tries again. */
  async setup(): Promise<boolean> {
    if (this.isSetUp) return true;
    const { settings } = this.backend;
    if (!settings || (await this.attempt(() => createChannels(settings)))) this.isSetUp = true;
    return this.isSetUp;
  }

  async post(request: NotificationRequest): Promise<void> {
    await this.tryPost(request);
  }

  /** Answers whether the platform took it. */
  async tryPost(request: NotificationRequest): Promise<boolean> {
    await this.setup();
    return this.attempt(() => this.backend.scheduleNotification(request));
  }

  /** Answers whether it worked. The log says it once: whatever is refused today is refused at every message. */
  async attempt(task: () => Promise<unknown>): Promise<boolean> {
    try {
      await task();
      this.lastFailure = null;
      return true;
    } catch (error) {
      const failure = asError(error).message;
      if (failure !== this.lastFailure) noteApp('notify', `refused by the system: ${failure}`);
      this.lastFailure = failure;
      return false;
    }
  }
}

async function createChannels(settings: NotificationSettings): Promise<void> {
  settings.setPresentationHandler(({ quiet = false }) => ({ banner: !quiet, sound: !quiet }));
  for (const channel of CHANNELS) await settings.createChannel(channel);
  try {
    for (const category of CATEGORIES) await settings.createCategory(category);
  } catch {
    // Notifications without their buttons are better than none.
  }
}
