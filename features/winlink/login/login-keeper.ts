/*
 * Answers Winlink's login checks with the saved password, and sends a held-back command again once
 * the login has succeeded. Each pass through follow first settles what becomes of a password the
 * user has typed, then answers a check if that is due, and only then thinks of the held-back
 * command. At most one message is on its way at a time, guarded by isSending, and answers and
 * repeated commands draw on the same allowance in sentLately. When a send is over, the bot is told
 * to look again.
 */
import type { Holdings } from '../../../engine/holdings';
import { stationIdentity } from '../../../engine/station-identity';
import { noteApp } from '../../../foundation/logs/app-log';
import { ageOf, isYoungerThan } from '../../../foundation/time/stored-time';
import { secureStore } from '../../../native/secure-store';
import type { Published } from '../../../seam/service';
import type { Message } from '../../../storage';
import { commandRequestsAck, findCommand, renderCommand } from '../../services/command-text';
import { WINLINK_SERVICE } from '../../services/winlink-address';
import type { Bot } from '../bot';
import { isRunning } from '../winlink-job';
import type { WinlinkRun } from '../winlink-service';
import type { LoginChallenge, WinlinkLogin } from '../winlink-state';
import { isSentAgain } from './held-back';
import { autoLogin, wasAnswerWrong } from './login-answer';
import { SavedPassword } from './saved-password';

/**
 * A password from the login form, held in memory only until Winlink's reaction shows whether it is
 * right.
 */
interface TypedPassword {
  readonly password: string;
  readonly at: number;
}

/** Winlink asks every few hours, and only whoever has just sent it something. */
const MOST_SENT = 4;
/**
 * Together with MOST_SENT: after four messages within two hours the station stays silent until the
 * oldest of them is two hours old.
 */
const SENT_WITHIN_MS = 7_200_000;
const CALLED_WITHIN_MS = 600_000;
/** By then the device that has called Winlink has answered, if it has the password. */
const CALLER_FIRST_MS = 20_000;

/** Keeps the station logged in at Winlink, with the password that the user has saved. */
export class LoginKeeper {
  private readonly engine: Holdings;
  private readonly run: Published<WinlinkRun>;
  private readonly bot: Bot;
  private readonly saved = new SavedPassword(secureStore);
  private typed: TypedPassword | null = null;
  /**
   * The last automatic answer: the key that autoLogin gave it, and when it was made. Messages from
   * that time on are searched for its outcome.
   */
  private answered: { readonly key: string; readonly at: number } | null = null;
  /** When it sent something by itself lately, by the uptime. */
  private sentLately: readonly number[] = [];
  /** The login after which a command was sent again. */
  private resentFor: number | null = null;
  private isSending = false;

  constructor(engine: Holdings, run: Published<WinlinkRun>, bot: Bot) {
    this.engine = engine;
    this.run = run;
    this.bot = bot;
  }

  /**
   * Until this is done no password is known, so follow answers nothing. The bot goes on at the end
   * to take up a check that came in the meantime.
   */
  async load(): Promise<void> {
    const { preferences } = this.engine.modules;
    await this.saved.load({
      read: (key) => preferences.readStoredJson<unknown>(key, null),
      clear: (key) => preferences.writeStoredJson(key, null),
    });
    this.show();
    this.bot.goOn();
  }

  /**
   * Null withdraws a password remembered before. The time is kept so that only refusals of this
   * try count against it.
   */
  rememberOnHello(password: string | null): void {
    this.typed = password === null ? null : { password, at: this.bot.now() };
    this.show();
  }

  async save(password: string, note: string): Promise<void> {
    // Both are cleared before the first await, so that a pass during the write finds no typed
    // password to save once more, and no old answer to judge the new password by.
    this.typed = null;
    this.answered = null;
    try {
      // Writes a fresh record without the refused mark, which is how a password that was turned
      // down comes into use again.
      await this.saved.save(this.callsign, password);
      noteApp('winlink', note);
    } finally {
      this.show();
    }
    this.bot.goOn();
  }

  async forget(): Promise<void> {
    // Without this, a login that succeeds afterwards would save the typed password after all.
    this.typed = null;
    this.answered = null;
    await this.saved.forget();
    noteApp('winlink', 'saved password forgotten');
    this.show();
  }

  /** Tells the screens what there is, and never the password itself. */
  show(): void {
    // Looked up by callsign: a password saved for another one counts as none.
    const saved = this.saved.for(this.callsign);
    const password = saved === null ? 'none' : saved.refused ? 'refused' : 'saved';
    this.run.update((run) => ({ ...run, password, savePending: this.typed !== null }));
  }

  follow(login: WinlinkLogin, messages: readonly Message[]): void {
    // Comes before the check of isSending, since the outcome of a typed password doesn't depend on
    // what the station is sending.
    this.settleTyped(login, messages);
    if (this.isSending) return;
    this.answer(login, messages);
    // Asked again because answer may just have started a send.
    if (!this.isSending) this.sendHeldBack(login, messages);
  }

  private settleTyped(login: WinlinkLogin, messages: readonly Message[]): void {
    const { typed } = this;
    // A login that is neither in, locked nor refused has decided nothing yet, and the typed
    // password goes on waiting.
    if (!typed) return;
    if (login.kind === 'in') {
      this.engine.detach('winlink.savePassword', () =>
        this.save(typed.password, 'password saved: Winlink accepted it'),
      );
    } else if (login.kind === 'locked' || wasAnswerWrong(messages, typed.at)) {
      this.typed = null;
      noteApp('winlink', 'typed password not saved: Winlink refused it');
      this.show();
    }
  }

  private answer(login: WinlinkLogin, messages: readonly Message[]): void {
    const saved = this.saved.for(this.callsign);
    const { answered } = this;
    if (!saved) return;
    // A refused password is never sent again by itself. All that can still happen is that the
    // login turns out to have succeeded with it.
    if (saved.refused) {
      const save = () => this.save(saved.password, 'saved password used again: Winlink accepted it');
      if (this.hasLetIn(login, messages)) this.engine.detach('winlink.savePassword', save);
      return;
    }
    // Only a check is held to these conditions. Any other state goes on to autoLogin, which also
    // has to find out that the last answer was wrong.
    if (login.kind === 'challenged' && !this.isExpected(login, messages)) return;
    if (login.kind === 'challenged' && this.isLeftToCaller(login, messages)) return;
    const last = answered && { key: answered.key, wasWrong: wasAnswerWrong(messages, answered.at) };
    const decision = autoLogin(login, saved.password, last, this.engine.random);
    if (decision.kind === 'refused') {
      noteApp('winlink', 'saved password refused; not used again until changed');
      this.engine.detach('winlink.savePassword', () => this.saved.refuse());
      this.show();
    } else if (decision.kind === 'answer') {
      this.answered = { key: decision.key, at: this.bot.now() };
      this.send('winlink.autoLogin', (address) => this.sendAnswer(address, decision.response));
    }
  }

  /** The refusal was of an earlier answer, to a check that had been followed by another: the last one was right. */
  private hasLetIn(login: WinlinkLogin, messages: readonly Message[]): boolean {
    const { answered } = this;
    if (login.kind !== 'in' || !answered) return false;
    // Counts what was sent from the answer up to the login. Answered at 100 and let in at 130, a
    // single message at 101 proves the password right. With another at 120 it is open which of the
    // two did it, and the mark stays.
    const sent = messages.filter(({ direction, createdAt }) => direction === 'out' && createdAt >= answered.at);
    return sent.filter(({ createdAt }) => createdAt <= login.at).length === 1;
  }

  /** Anybody can ask in the name of Winlink, and would have the whole password after a few answers. */
  private isExpected({ at }: LoginChallenge, messages: readonly Message[]): boolean {
    const lastSent = messages.findLast(({ direction }) => direction === 'out');
    // Something must have been sent less than ten minutes before the check: nine minutes pass, ten
    // don't. A used-up allowance also leaves the check to the user.
    return lastSent !== undefined && ageOf(lastSent.createdAt, at) < CALLED_WITHIN_MS && this.maySend();
  }

  /** Winlink takes a second answer for a command, or for a line of the mail that the first one has let through. */
  private isLeftToCaller({ at }: LoginChallenge, messages: readonly Message[]): boolean {
    const lastSent = messages.findLast(({ direction }) => direction === 'out');
    // When this station sent the last message itself, there is no other device to wait for.
    if (!lastSent || this.engine.modules.relays.isWrittenHere(lastSent)) return false;
    const now = this.engine.now();
    if (!isYoungerThan(CALLER_FIRST_MS, at, now)) return false;
    // Comes back when the time is up: five seconds after the check, 15 seconds are left to wait.
    this.engine.after(at + CALLER_FIRST_MS - now, () => this.bot.look());
    return true;
  }

  private maySend(): boolean {
    // By the uptime, so that setting the clock neither frees the allowance nor blocks it.
    const uptime = this.engine.timing.uptime();
    this.sentLately = this.sentLately.filter((at) => uptime - at < SENT_WITHIN_MS);
    return this.sentLately.length < MOST_SENT;
  }

  private async sendAnswer(address: string, response: string): Promise<void> {
    const service = this.engine.registry.get(WINLINK_SERVICE);
    const command = service && findCommand(service, 'answer');
    const rendered = command && renderCommand(command, { response });
    // Without the service, its command or a valid text, nothing is sent.
    if (!rendered?.ok) return;
    await this.engine.modules.sending.send(address, rendered.text, { requestAck: commandRequestsAck(command!) });
  }

  private sendHeldBack(login: WinlinkLogin, messages: readonly Message[]): void {
    if (login.kind !== 'in' || !login.resend || isRunning(this.run.get().job)) return;
    const { at, resend } = login;
    // One login brings at most one repeat, told by the time of the login.
    if (at === this.resentFor || !isSentAgain(resend, at, this.run.get().idleSince) || !this.maySend()) return;
    // The user's other devices follow the same conversation, and one of them may be sending a mail in it.
    const { relays } = this.engine.modules;
    if (!messages.some((sent) => sent.createdAt === resend.at && relays.isWrittenHere(sent))) return;
    // Noted before sending, so a failed send isn't tried again during this login.
    this.resentFor = at;
    this.send('winlink.resend', (address) => this.engine.modules.sending.send(address, resend.text));
  }

  private send(place: string, task: (address: string) => Promise<void>): void {
    const address = this.bot.address();
    if (address === null) return;
    // Set at once rather than inside the task, so that the rest of the same pass already sees it.
    // The allowance is charged here too, whether or not the send succeeds.
    this.isSending = true;
    this.sentLately = [...this.sentLately, this.engine.timing.uptime()];
    this.engine.detach(place, async () => {
      try {
        await task(address);
      } finally {
        // Has to come before the look, or a pass that it starts would stop at the flag.
        this.isSending = false;
        this.bot.look();
      }
    });
  }

  private get callsign(): string {
    // Read anew each time, so a changed callsign takes effect without a restart.
    return stationIdentity(this.engine.config).call;
  }
}
