import { dequal } from 'dequal';
import type { Holdings } from '../../engine/holdings';
import { asError } from '../../foundation/as-error';
import { t } from '../../foundation/locale/language';
import { noteApp } from '../../foundation/logs/app-log';
import { canStopDelivery } from '../../messaging/delivery-status';
import type { Published } from '../../seam/service';
import type { DeliveryState, Message } from '../../storage';
import { findCommand, renderCommand } from '../services/command-text';
import { WINLINK_SERVICE } from '../services/winlink-address';
import { emailPreview, emailText } from '../threads/email-text';
import type { Bot } from './bot';
import {
  advanceJob,
  failedJob,
  isRunning,
  jobDeliveryState,
  jobSent,
  messageJob,
  shortJob,
  type WinlinkJob,
} from './winlink-job';
import type { OutgoingMail, WinlinkRun } from './winlink-service';
import { deriveWinlinkState, type LoginChallenge } from './winlink-state';

/** How exactly it is known when a login ends. */
const LOGIN_MARGIN_MS = 60_000;
/** So long a login check may take that answers a line. */
const CHECK_WITHIN_MS = 10_000;

/** Sends mail line by line, each when the bot has taken the one before. */
export class JobRunner {
  private readonly engine: Holdings;
  private readonly run: Published<WinlinkRun>;
  private readonly bot: Bot;
  private messages: readonly Message[] = [];
  /** As whom the current job was begun. */
  private callsign = '';
  /** When the current line went out, or something last happened to the login that it waits for, by the uptime. */
  private waitingSince = 0;
  /** While a line is handed to the station. */
  private sending: Promise<void> | null = null;
  /** The mail of the current job as its conversation shows it. */
  private mail: { readonly id: string; readonly state: DeliveryState } | null = null;
  /** The mail's states are written one after the other, and none before the mail. */
  private written: Promise<unknown> = Promise.resolve();

  constructor(engine: Holdings, run: Published<WinlinkRun>, bot: Bot) {
    this.engine = engine;
    this.run = run;
    this.bot = bot;
  }

  /** No job outlives the station, so a mail that was on its way has failed, and nothing of it may go out later. */
  async failUnfinished(): Promise<void> {
    if ((await this.engine.modules.threads.failUnfinishedEmail()) > 0) await this.stopLines(() => true);
  }

  start(job: WinlinkJob, mail?: OutgoingMail): boolean {
    if (isRunning(this.run.get().job)) return false;
    this.mail = null;
    this.callsign = this.engine.config.callsign;
    if (mail && mail.address.trim() !== '') this.record(job, mail);
    this.show(job);
    this.bot.look();
    return true;
  }

  stop(): void {
    const { job } = this.run.get();
    if (!isRunning(job)) return;
    this.show(failedJob(job, { kind: 'stopped' }));
    this.tellMail();
    this.engine.detach('winlink.stopLine', () => this.stopLine(job));
  }

  dismiss(): void {
    if (!isRunning(this.run.get().job)) this.show(null);
  }

  sendMail(mail: OutgoingMail): string | null {
    const service = this.engine.registry.get(WINLINK_SERVICE);
    if (!service) return 'unavailable';
    if (isRunning(this.run.get().job)) return 'busy';
    const recipient = mail.address.trim();
    const { subject, body } = mail;
    const now = this.bot.now();
    // The bot would take all of it for lines of that message, and the mail would fail without a word.
    const { draft } = deriveWinlinkState(this.messages, now);
    if (draft) return t('winlink.draft.title', { to: draft.to });

    const short = findCommand(service, 'send');
    if (short && subject.trim() === '' && !/[\r\n]/.test(body)) {
      const command = renderCommand(short, { recipient, message: body });
      if (command.ok) {
        this.start(shortJob(command.text, recipient, now), mail);
        return null;
      }
    }
    const long = findCommand(service, 'compose');
    if (!long) return 'unavailable';
    const command = renderCommand(long, { recipient, subject });
    if (!command.ok) return command.errors[0]?.message || 'unavailable';
    this.start(messageJob(command.text, recipient, body, now), mail);
    return null;
  }

  follow(messages: readonly Message[]): void {
    const isNews = !dequal(lastOfEachSide(messages), lastOfEachSide(this.messages));
    if (isNews && this.run.get().job?.status === 'login') this.waitingSince = this.engine.uptime();
    this.messages = messages;
    this.advance();
    this.tellMail();
  }

  private advance(): void {
    const { job } = this.run.get();
    const address = this.bot.address();
    if (!job || address === null || this.sending) return;
    // Winlink would take the lines that are left for commands of somebody else.
    const isOurs = this.engine.config.callsign === this.callsign;
    const advanced = advanceJob(job, this.messages, this.engine.uptime() - this.waitingSince);
    const { job: next, send } =
      isOurs || !isRunning(job) ? advanced : { job: failedJob(job, { kind: 'undelivered' }), send: null };
    const check = send === null ? null : this.openCheck();
    if (check) {
      // Winlink would take the line for the answer. So the check counts as what it has said to the line.
      this.waitingSince = this.engine.uptime();
      this.show(jobSent(job, check.at));
      this.advance();
    } else if (send !== null) {
      this.send(job, address, send);
    } else if (next !== job) {
      // The station looks again soon. What Winlink says until then is about the line that it has.
      if (next.index > job.index && next.status === 'running' && this.mayBeAsked()) return;
      this.show(next);
      if (next.status === 'failed') this.engine.detach('winlink.stopLine', () => this.stopLine(job));
      this.advance();
    }
  }

  /** The login check that Winlink has no answer to yet. */
  private openCheck(): LoginChallenge | null {
    const { login, draft } = deriveWinlinkState(this.messages, this.bot.now());
    return login.kind === 'challenged' && !login.hasAnswer && !draft ? login : null;
  }

  /**
   * Whether the login may just have ended in the middle of a mail. Winlink acknowledges the next line all the same,
   * asks for the password, and takes each further line for a wrong answer.
   */
  private mayBeAsked(): boolean {
    const now = this.bot.now();
    const { login } = deriveWinlinkState(this.messages, now);
    const isEnding = 'until' in login && Math.abs(now - login.until) < LOGIN_MARGIN_MS;
    return isEnding && this.engine.uptime() - this.waitingSince < CHECK_WITHIN_MS;
  }

  private send(job: WinlinkJob, address: string, text: string): void {
    const sentAt = this.bot.now();
    this.waitingSince = this.engine.uptime();
    const change = (next: (current: WinlinkJob) => WinlinkJob) => {
      const current = this.run.get().job;
      // It may have been stopped meanwhile, or another one begun.
      if (current?.id === job.id && isRunning(current)) this.show(next(current));
    };
    const hand = async () => {
      try {
        // An earlier command that gets through only with a later copy would become a line of the message.
        if (job.steps[job.index]?.until === 'opened') await this.stopLines(({ state }) => state !== 'queued');
        await this.engine.modules.sending.send(address, text);
        change((current) => jobSent(current, sentAt));
      } catch (error) {
        noteApp('winlink', `a line of ${job.id} was not sent: ${asError(error).message}`);
        change((current) => failedJob(current, { kind: 'undelivered' }));
      }
      this.sending = null;
      this.bot.look();
    };
    this.sending = hand();
    this.engine.detach('winlink.job', () => this.sending);
  }

  private async stopLine({ steps, index, startedAt }: WinlinkJob): Promise<void> {
    await this.sending;
    const step = steps[index]?.text.trim();
    await this.stopLines(({ createdAt, text }) => createdAt >= startedAt && text.trim() === step);
  }

  /** A line that is on its way would go out again and again until Winlink acknowledges it. */
  private async stopLines(isOfMail: (message: Message) => boolean): Promise<void> {
    const lines = (await this.bot.messages()).filter(({ direction }) => direction === 'out').filter(isOfMail);
    const { relays, sending } = this.engine.modules;
    for (const line of lines) {
      // Another of the user's devices may be sending a mail in the same conversation.
      if (canStopDelivery(line) && relays.isWrittenHere(line)) await sending.stopSending(line.id);
    }
  }

  private record(job: WinlinkJob, { address, subject, body }: OutgoingMail): void {
    const id = `em-job:${job.id}`;
    const texts = { text: emailText(subject, body), preview: emailPreview(subject, body) };
    const at = this.engine.now();
    this.mail = { id, state: 'queued' };
    this.write('winlink.recordSent', () =>
      this.engine.modules.threads.recordEmail({ direction: 'out', id, address, ...texts, at }),
    );
  }

  private tellMail(): void {
    const { mail } = this;
    const { job } = this.run.get();
    if (!mail || !job) return;
    const state = jobDeliveryState(job, this.messages);
    if (state === mail.state) return;
    this.mail = { ...mail, state };
    const at = this.engine.now();
    this.write('winlink.emailState', () => this.engine.modules.threads.setEmailState(mail.id, state, at));
  }

  private write(place: string, task: () => Promise<unknown>): void {
    const written = this.written.then(task);
    this.written = written.catch(() => undefined);
    this.engine.detach(place, () => written);
  }

  private show(job: WinlinkJob | null): void {
    const now = this.bot.now();
    this.run.update((run) => ({ ...run, job, ...(isRunning(run.job) && { idleSince: now }) }));
  }
}

/** The answer to a login check may get through long after Winlink has asked again. */
function lastOfEachSide(messages: readonly Message[]) {
  return (['in', 'out'] as const).map((side) => messages.findLast(({ direction }) => direction === side));
}
