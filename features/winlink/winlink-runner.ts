/*
 * Keeps the last reading of the conversation with the Winlink bot and lets three helpers act on
 * it: one for the login, one for the running job and one for filing mail. A change of the
 * conversation, the config or a delivery leads to `look`, which reads the messages and calls
 * `goOn`; that derives a state and passes it to the helpers in turn. They share the published
 * `run` and reach back through `bot`. Nothing is read before the engine is ready.
 */
import { type ConfigPatch, DEFAULT_CONFIG } from '../../config/app-config';
import { talkAsStation } from '../../config/identities';
import type { Holdings } from '../../engine/holdings';
import { timeOfNews } from '../../foundation/time/stored-time';
import { Published } from '../../seam/service';
import type { Message, Thread } from '../../storage';
import { chooseWinlinkAddress, WINLINK_SERVICE, winlinkAddress } from '../services/winlink-address';
import { JobRunner } from './job-runner';
import { LoginKeeper } from './login/login-keeper';
import { MailFiling } from './mailbox/mail-filing';
import { isRunning } from './winlink-job';
import type { WinlinkRun, WinlinkService } from './winlink-service';
import { deriveWinlinkState } from './winlink-state';

/** While nothing is heard, a job still has to notice that it has waited too long. */
const LOOK_EVERY_MS = 15_000;
/**
 * Remembers in the preferences that the move to the default address has been made.
 */
const WINLINK_DEFAULT_MOVED_KEY = 'winlink.defaultMoved';

export function winlinkService(engine: Holdings): WinlinkService {
  return new WinlinkRunner(engine).service;
}

/** Follows the conversation with the Winlink bot and does what is due in it. */
class WinlinkRunner {
  readonly service: WinlinkService;
  private readonly engine: Holdings;
  private readonly run: Published<WinlinkRun>;
  private readonly login: LoginKeeper;
  private readonly jobs: JobRunner;
  private readonly filing: MailFiling;
  private thread: Thread | undefined;
  /**
   * The result of the last reading that counted, already narrowed by `talkAsStation`. `goOn` works
   * on this without going to storage.
   */
  private messages: readonly Message[] = [];
  /**
   * Number of the newest reading. A reading that ends under an older number is dropped.
   */
  private readings = 0;

  constructor(engine: Holdings) {
    this.engine = engine;
    const run = new Published<WinlinkRun>({
      job: null,
      idleSince: engine.now(),
      password: 'none',
      savePending: false,
    });
    this.run = run;
    // What the helpers may ask of the runner. `messages` reads storage afresh, while `goOn` acts
    // again on what was read last.
    const bot = {
      address: () => winlinkAddress(engine.registry, engine.config.winlinkAddress),
      messages: () => this.read(),
      // The clock may have been set back behind the last message, so its time is taken into
      // account; 0 stands in when there is none.
      now: () => timeOfNews(engine.now(), this.messages.at(-1)?.createdAt ?? 0),
      look: () => this.look(),
      goOn: () => this.goOn(),
    };
    const login = new LoginKeeper(engine, run, bot);
    const jobs = new JobRunner(engine, run, bot);
    this.login = login;
    this.jobs = jobs;
    this.filing = new MailFiling(engine, bot);
    this.service = {
      run,
      rememberOnHello: async (password) => login.rememberOnHello(password),
      savePassword: (password) => login.save(password, 'password saved from the Winlink screen'),
      forgetPassword: () => login.forget(),
      startJob: async (job, mail) => jobs.start(job, mail),
      stopJob: async () => jobs.stop(),
      dismissJob: async () => jobs.dismiss(),
      sendMail: async (mail) => jobs.sendMail(mail),
    };
    engine.follow(
      ({ ready }) => [ready],
      () => {
        if (engine.state.get().ready) this.start();
        return undefined;
      },
    );
  }

  /**
   * The four tasks are not awaited, so none may count on another being finished.
   */
  private start(): void {
    const { engine } = this;
    engine.detach('winlink.failUnfinished', () => this.jobs.failUnfinished());
    engine.detach('winlink.readPassword', () => this.login.load());
    engine.detach('winlink.readFiled', () => this.filing.load());
    engine.detach('winlink.moveDefault', () => this.moveToDefault());
    // These decide which conversation is the bot's and whose lines count in it, so a change of one
    // needs a new reading.
    engine.follow(
      ({ config, userServices }) => [config.callsign, config.winlinkAddress, userServices],
      () => {
        this.login.show();
        this.look();
        return undefined;
      },
    );
    engine.whileRunning(engine.threads.subscribe(() => this.followThread()));
    const hasJob = () => isRunning(this.run.get().job);
    const end = engine.messaging?.onEvent(({ type }) => {
      // How far a line of a job has come doesn't show in the list of conversations.
      if (type === 'delivery' && hasJob()) engine.detach('winlink.messagesFor', () => this.lookWhenStored());
    });
    if (end) engine.whileRunning(end);
    // Without a running job the timer does nothing.
    engine.every(LOOK_EVERY_MS, 'winlink.messagesFor', () => hasJob() && this.look());
  }

  private followThread(): void {
    const id = this.threadId();
    const thread = this.engine.threads.get().threads.find((one) => one.id === id);
    // Compares by identity: a change in some other conversation leaves this entry the same object
    // and causes no reading.
    if (thread === this.thread) return;
    this.thread = thread;
    this.look();
  }

  private async lookWhenStored(): Promise<void> {
    // The delivery is announced before it is stored. Reading at once could show the old state of
    // the line.
    await this.engine.messaging?.settle();
    this.look();
  }

  /** Reads the conversation anew. */
  private look(): void {
    // If reading 4 ends after reading 5 has begun, its result is thrown away, so older messages
    // can't replace newer ones.
    const reading = ++this.readings;
    this.engine.detach('winlink.messagesFor', async () => {
      const messages = await this.read();
      if (reading !== this.readings) return;
      this.messages = talkAsStation(this.engine.config, messages);
      this.goOn();
    });
  }

  private async read(): Promise<readonly Message[]> {
    const id = this.threadId();
    return id === null ? [] : this.engine.modules.threads.messagesFor(id);
  }

  private goOn(): void {
    const { engine, messages } = this;
    // A reading can end after the engine was stopped, and nothing may be sent then.
    if (engine.stopped.aborted) return;
    const state = deriveWinlinkState(messages, engine.now());
    this.login.follow(state.login, messages);
    // The job doesn't get to see checks that came too late, or it would stop for a login that
    // isn't needed. The login itself gets the full list.
    this.jobs.follow(messages.filter(({ id }) => !state.lateChecks.has(id)));
    this.filing.follow(state.reads, messages);
  }

  /**
   * Looked up at each call, as the registry can change. Null means there is no such service, and
   * `read` then gives an empty conversation.
   */
  private threadId(): string | null {
    const service = this.engine.registry.get(WINLINK_SERVICE);
    return service && `service:${service.callsign}`;
  }

  /** Stations from before the default was another one follow it once. A choice made since then stays. */
  private async moveToDefault(): Promise<void> {
    const { registry, config, modules } = this.engine;
    if ((await modules.preferences.readStoredJson<unknown>(WINLINK_DEFAULT_MOVED_KEY, false)) === true) return;
    // Written before the address changes, so the move is tried once, and a later start can't undo
    // a choice of the user.
    await modules.preferences.writeStoredJson(WINLINK_DEFAULT_MOVED_KEY, true);
    const reason = 'moved once to the default; a pick of the other holds from here';
    const updateConfig = (change: () => ConfigPatch) => modules.configuration.updateConfig(change);
    await chooseWinlinkAddress({ registry, config, updateConfig }, DEFAULT_CONFIG.winlinkAddress, reason);
  }
}
