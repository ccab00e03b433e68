import type { Holdings } from '../../../engine/holdings';
import type { Message } from '../../../storage';
import type { Bot } from '../bot';
import type { MailRead } from '../winlink-state';
import { mailToFile, nextSettleAt } from './read-mail';

const FILED_THROUGH_KEY = 'winlink.filedThrough';
/** Timers may fire a little early. */
const SETTLE_MARGIN_MS = 50;

/** Puts mail that was read into the conversations with its senders. */
export class MailFiling {
  private readonly engine: Holdings;
  private readonly bot: Bot;
  /** When the newest line came of all that is filed; null until it is known. */
  private filedThrough: number | null = null;
  private isFiling = false;
  /** The newest line of the conversation, and since when it is that by the uptime. */
  private newest = { at: 0, since: 0 };
  private stopWaiting: () => void = () => {};

  constructor(engine: Holdings, bot: Bot) {
    this.engine = engine;
    this.bot = bot;
  }

  async load(): Promise<void> {
    const stored = await this.engine.modules.preferences.readStoredJson<unknown>(FILED_THROUGH_KEY, 0);
    this.filedThrough = typeof stored === 'number' ? stored : 0;
    this.bot.goOn();
  }

  follow(reads: readonly MailRead[], messages: readonly Message[]): void {
    const { engine, filedThrough } = this;
    this.stopWaiting();
    if (filedThrough === null || this.isFiling) return;
    const now = this.timeIn(messages);
    const mails = mailToFile(reads, messages, now, filedThrough);
    if (mails.length === 0) {
      const settlesAt = nextSettleAt(reads, messages, now, filedThrough);
      if (settlesAt === null) return;
      this.stopWaiting = engine.after(settlesAt - now + SETTLE_MARGIN_MS, () => this.bot.goOn());
      return;
    }
    this.isFiling = true;
    engine.detach('winlink.fileMail', async () => {
      try {
        for (const { lastAt, ...mail } of mails) {
          await engine.modules.threads.recordEmail({ direction: 'in', ...mail });
        }
        const through = Math.max(filedThrough, ...mails.map(({ lastAt }) => lastAt));
        await engine.modules.preferences.writeStoredJson(FILED_THROUGH_KEY, through);
        this.filedThrough = through;
      } finally {
        this.isFiling = false;
      }
      this.bot.goOn();
    });
  }

  /** Goes on from the newest line, which is still to come when a clock that was ahead has dated the conversation. */
  private timeIn(messages: readonly Message[]): number {
    const { engine } = this;
    const at = messages.at(-1)?.createdAt ?? 0;
    if (at !== this.newest.at) this.newest = { at, since: engine.uptime() };
    return Math.max(engine.now(), at + engine.uptime() - this.newest.since);
  }
}
