import type { AuthSource } from '../../../engine/features/cloud';
import type { PushTokens } from '../../../engine/notifications/api';
import { isDesktop } from '../../../foundation/desktop';
import { detached } from '../../../foundation/detached';
import { noteApp } from '../../../foundation/logs/app-log';
import { askBackEnd } from '../../../foundation/remote/back-end';
import type { Unsubscribe } from '../../../links/listener-set';

/** What the phone runs for every push. */
export const PUSH_WAKE_TASK = 'quilvane-push-wake';
/** Nobody waits for the answer, so it may take as long as a timer can run. */
const LONGEST_WAIT_MS = 2 ** 31 - 1;

interface PushRegistrationOptions {
  readonly baseUrl: string;
  readonly auth: AuthSource;
  readonly push: PushTokens;
}

/** Tells the back-end where this device can be woken while the app is away. */
export class PushRegistration {
  private readonly options: PushRegistrationOptions;
  private token: string | null = null;
  /** Whether this device receives messages from the user's others; null until that is known. */
  private messages: boolean | null = null;
  /** What the back-end has accepted last. */
  private told: string | null = null;
  private outcome: string | null = null;
  private listening: Unsubscribe | null = null;
  private isStopped = false;

  constructor(options: PushRegistrationOptions) {
    this.options = options;
  }

  /** Registers what has changed, and whatever could not be registered before. */
  async update(messages: boolean | null): Promise<void> {
    if (messages !== null) this.messages = messages;
    if (this.token === null) await this.findToken();
    await this.send();
  }

  stop(): void {
    this.isStopped = true;
    this.listening?.();
  }

  private async findToken(): Promise<void> {
    const { push } = this.options;
    await push.registerPushTask(PUSH_WAKE_TASK);
    const token = await push.devicePushToken();
    if (token === null || this.isStopped) return;
    this.token ??= token;
    this.listening ??= push.onDevicePushToken((newest) => {
      // Phones begin by telling the one that is known.
      if (newest === this.token) return;
      this.token = newest;
      detached('push.register', this.send());
    });
  }

  private async send(): Promise<void> {
    const { token, messages } = this;
    const facts = `${token}|${messages}`;
    if (token === null || facts === this.told) return;
    const headers = await this.options.auth();
    if (!headers) return;
    const kind = isDesktop() ? 'desktop' : 'fcm';
    const json = { kind, token, ...(messages !== null && { messages }) };
    const outcome = await askBackEnd('/api/push/token', {
      base: this.options.baseUrl,
      headers,
      json,
      timeoutMs: LONGEST_WAIT_MS,
    }).then(
      ({ ok, status }) => (ok ? 'registered' : `refused (HTTP ${status})`),
      () => 'no answer from the server',
    );
    if (outcome !== this.outcome) noteApp('push', `token (${kind}): ${outcome}`);
    this.outcome = outcome;
    if (outcome === 'registered') this.told = facts;
  }
}
