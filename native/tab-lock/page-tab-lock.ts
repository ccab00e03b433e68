import { Published } from '../../foundation/state/published';
import type { TabLockState } from './api';

/** What the lock needs of a page, so that tests can play several tabs. */
interface TabBrowser {
  /** Locks of the whole browser: the next in line gets one when its holder lets go, reloads or is closed. */
  readonly locks: Pick<LockManager, 'request'>;
  /** Opens the way to the other tabs. */
  openChannel(): TabChannel;
  reload(): void;
}

type TabChannel = Pick<BroadcastChannel, 'postMessage' | 'onmessage'>;

const LOCK_NAME = 'quilvane.database';
const LET_GO = 'let go';

/** A page that is being reloaded holds the lock for a moment longer; that is not another tab. */
const RELOAD_MS = 1000;
/** Writing out what is under way takes the other tab no longer, if it is alive. */
const ANSWER_MS = 8000;

export class PageTabLock {
  private readonly browser: TabBrowser;
  private readonly waiting: (() => void)[] = [];
  private channel: TabChannel | null = null;
  private held: Promise<void> | null = null;
  /** A window of the desktop host never asks for the lock, and has what it needs. */
  private readonly current = new Published<TabLockState>('held');

  readonly onChange = this.current.subscribe;

  constructor(browser: TabBrowser) {
    this.browser = browser;
  }

  get state(): TabLockState {
    return this.current.get();
  }

  hold(onLost: () => Promise<void>): Promise<void> {
    this.held ??= this.request(onLost);
    return this.held;
  }

  whenHeld(run: () => void): void {
    if (this.state === 'held') run();
    else this.waiting.push(run);
  }

  async takeOver(): Promise<void> {
    if (this.state !== 'elsewhere' && this.state !== 'stuck') return;
    this.current.set('taking');
    this.channel?.postMessage(LET_GO);
    setTimeout(() => {
      if (this.state === 'taking') this.current.set('stuck');
    }, ANSWER_MS);
    await this.held;
  }

  lose(): void {
    this.current.set('lost');
  }

  private request(onLost: () => Promise<void>): Promise<void> {
    const channel = this.browser.openChannel();
    this.channel = channel;
    this.current.set('waiting');
    setTimeout(() => {
      if (this.state === 'waiting') this.current.set('elsewhere');
    }, RELOAD_MS);
    return new Promise((granted, failed) => {
      const untilThePageEnds = () => {
        channel.onmessage = ({ data }) => {
          if (data !== LET_GO) return;
          channel.onmessage = null;
          void this.letGo(onLost);
        };
        this.current.set('held');
        for (const run of this.waiting.splice(0)) run();
        granted();
        return new Promise<never>(() => {});
      };
      const standInLine = () => {
        const place = new AbortController();
        channel.onmessage = ({ data }) => {
          if (data !== LET_GO) return;
          // The tab in which the user asks for it comes next, however long this one has waited.
          place.abort();
          standInLine();
          if (this.state === 'taking') this.current.set('elsewhere');
        };
        this.browser.locks.request(LOCK_NAME, { signal: place.signal }, untilThePageEnds).catch((error: unknown) => {
          if (!place.signal.aborted) failed(error);
        });
      };
      standInLine();
    });
  }

  /** The page's database worker keeps its files open until the page ends, so the lock is handed on by a reload. */
  private async letGo(onLost: () => Promise<void>): Promise<void> {
    this.current.set('elsewhere');
    await onLost();
    this.browser.reload();
  }
}
