import type { ListeningPlan, MissedMessagesDeps } from '../../engine/features/cloud';
import { detached } from '../../foundation/detached';
import { serverClockAhead } from '../../foundation/time/server-clock';
import type { AwaitingAck, HistoryEntry, ServerAck } from '../../messaging/messaging-types';
import type { Message } from '../../storage';
import { fetchAsInstall } from './install-request';
import { parseAcksAnswer, parseHistoryAnswer, parseMissedAnswer } from './watch-answers';

/** The first page begins earlier than the last one ended: what the back-end hears reaches it out of order. */
const CATCH_UP_OVERLAP_MS = 120_000;
const CATCH_UP_MIN_GAP_MS = 15_000;
const CATCH_UP_RETRY_MS = 60_000;
const MAX_CATCH_UP_PAGES = 10;
const HAVE_BATCH_MS = 2000;
const MAX_HAVES_PER_CALL = 100;
const CLOCK_NOTE_MS = 1000;
/** A clock that is so far behind has probably stood still while the computer was off. */
const CLOCK_BEHIND_MS = 600_000;
/** By then it has been told the time, if anybody does that. */
const CLOCK_SET_WITHIN_MS = 60_000;
const ACK_CHECK_EVERY_MS = 5000;
const ACK_RETRY_MS = 30_000;
const MAX_ACK_ASKS = 20;
const NO_CALLS = JSON.stringify([]);

/** A message by which the back-end recognises that this device has heard it as well. */
type HeardMessage = Pick<Message, 'peer' | 'own' | 'wireId' | 'text'>;

interface ListeningReport {
  readonly listening: boolean;
  readonly lifeSeconds: number;
  readonly at: number;
}

/** The back-end listens on the internet for messages to the station, and keeps those that come while it is away. */
export class MissedMessages {
  private readonly deps: MissedMessagesDeps;
  /** What the back-end is to listen for. */
  private wanted: { readonly calls: readonly string[]; readonly quiet: readonly string[] } | null = null;
  /** What is registered, as JSON: the calls with the quiet list, and the calls alone. */
  private told: string | null = null;
  private toldCalls: string | null = null;
  private registrationFailedAt: number | null = null;
  private reported: ListeningReport | null = null;
  private sendingListening = false;
  private haves: string[] = [];
  private isHavePending = false;
  private running: Promise<number> | null = null;
  private askingAcks = false;
  /** How far the back-end's clock is ahead of this one. */
  private serverAhead: number | null = null;
  /** Since when this clock is known to be far behind, by the uptime. */
  private behindSince: number | null = null;
  private acksAskedAt = Number.NEGATIVE_INFINITY;
  private acksFailedAt = Number.NEGATIVE_INFINITY;
  private lastRunAt = Number.NEGATIVE_INFINITY;
  private lastOkAt = Number.NEGATIVE_INFINITY;
  private lastFailedAt = Number.NEGATIVE_INFINITY;

  constructor(deps: MissedMessagesDeps) {
    this.deps = deps;
  }

  /** Says what to listen for; false when that failed. */
  async register(calls: readonly string[], quiet: readonly string[]): Promise<boolean> {
    this.wanted = { calls, quiet };
    this.registrationFailedAt = null;
    const told = JSON.stringify([calls, quiet]);
    if (told === this.told) return true;
    const watches = calls.length > 0;
    const request = watches ? { json: { calls, quiet } } : ({ method: 'DELETE' } as const);
    if ((await fetchAsInstall(this.deps, '/api/watch', request)) === undefined) {
      this.registrationFailedAt = this.uptime();
      return false;
    }

    if (!watches) await this.deps.saveCursor(null);
    const toldCalls = JSON.stringify(calls);
    const isNew = toldCalls !== this.toldCalls;
    this.told = told;
    this.toldCalls = toldCalls;
    this.reported = null;
    if (watches && isNew) detached('missedMessages.catchUp', this.catchUp({ force: true }));
    return true;
  }

  /** Fetches and files what was missed; answers how many messages were new. */
  async catchUp({ force = false, announce = false } = {}): Promise<number> {
    if (!this.deps.enabled()) return 0;
    if (this.running) return this.running;
    if (!force && this.since(this.lastRunAt) < CATCH_UP_MIN_GAP_MS) return 0;
    this.lastRunAt = this.uptime();
    this.running = this.fetchPages(announce)
      .catch((error: unknown) => {
        this.lastFailedAt = this.uptime();
        throw error;
      })
      .finally(() => {
        this.running = null;
      });
    return this.running;
  }

  async catchUpIfStale(ms: number): Promise<number> {
    const failedAt = this.registrationFailedAt;
    // A computer that starts before its internet does, and without a window, has no other occasion.
    if (failedAt !== null && this.since(failedAt) >= CATCH_UP_RETRY_MS) await this.registerAgain();
    if (this.since(this.lastOkAt) < ms || this.since(this.lastFailedAt) < CATCH_UP_RETRY_MS) return 0;
    return this.catchUp();
  }

  /** The messages of the last days; null when they can't be had now. */
  async history(): Promise<readonly HistoryEntry[] | null> {
    const answer = parseHistoryAnswer(await fetchAsInstall(this.deps, '/api/watch/history'));
    return answer === 'not-watching' ? null : answer;
  }

  /** Says whether this device hears by itself, in which case its messages needn't be pushed to it. */
  async setListening(listening: boolean, { refreshMs, lifeSeconds }: ListeningPlan): Promise<void> {
    if (!this.isWatching() || this.sendingListening) return;
    const at = this.uptime();
    const { reported } = this;
    const isSame = reported?.listening === listening && reported.lifeSeconds === lifeSeconds;
    if (isSame && this.since(reported.at) < refreshMs) return;

    this.sendingListening = true;
    const json = { listening, forSeconds: lifeSeconds };
    const answer = await fetchAsInstall(this.deps, '/api/watch/listening', { json });
    this.sendingListening = false;
    if (answer !== undefined) this.reported = { listening, lifeSeconds, at };
  }

  /** Tells, together with others, that a message has arrived here. */
  noteHave(message: HeardMessage): void {
    if (!this.isWatching()) return;
    this.haves.push(haveKey(message));
    this.sendHavesSoon();
  }

  /** Asks which of the station's messages the back-end has heard an answer to; null when that can't be had now. */
  async acksFor(awaited: readonly AwaitingAck[]): Promise<readonly ServerAck[] | null> {
    if (awaited.length === 0 || this.askingAcks || !this.isWatching()) return null;
    if (this.since(this.acksAskedAt) < ACK_CHECK_EVERY_MS || this.since(this.acksFailedAt) < ACK_RETRY_MS) return null;

    this.askingAcks = true;
    this.acksAskedAt = this.uptime();
    const newest = awaited.toSorted((a, b) => b.createdAt - a.createdAt).slice(0, MAX_ACK_ASKS);
    const messages = newest.map(({ from, to, messageId, createdAt }) => ({
      from,
      to,
      id: messageId,
      since: createdAt,
    }));
    const acks = parseAcksAnswer(await fetchAsInstall(this.deps, '/api/watch/acks', { json: { messages } }));
    this.askingAcks = false;
    if (!acks) {
      this.acksFailedAt = this.uptime();
      return null;
    }
    return acks.map((ack) => (ack.at === null ? ack : { ...ack, at: this.onThisClock(ack.at) }));
  }

  private async registerAgain(): Promise<void> {
    if (this.wanted) await this.register(this.wanted.calls, this.wanted.quiet);
  }

  private async fetchPages(announce: boolean): Promise<number> {
    const { loadCursor, saveCursor, file } = this.deps;
    const cursor = await loadCursor();
    let since = cursor === null ? null : Math.max(0, cursor - CATCH_UP_OVERLAP_MS);
    let filed = 0;
    for (let page = 0, more = true; more && page < MAX_CATCH_UP_PAGES; page++) {
      const sentAt = this.now();
      const path = `/api/watch/missed${since === null ? '' : `?since=${since}`}`;
      const answer = parseMissedAnswer(await fetchAsInstall(this.deps, path));
      if (!answer) {
        this.lastRunAt = Number.NEGATIVE_INFINITY;
        this.lastFailedAt = this.uptime();
        return filed;
      }
      if (answer === 'not-watching') {
        // It has lost what it was told.
        if (this.isWatching()) {
          this.told = null;
          await this.registerAgain();
        }
        break;
      }

      const { messages, until } = answer;
      more = answer.more;
      // Only the last page reaches up to the moment of its answer.
      if (!more) this.readServerClock(until, sentAt, this.now());
      if (messages.length > 0 && this.isClockToBeSet()) {
        // Filed now, they would stand among those of the day before for good.
        this.lastFailedAt = this.uptime();
        return filed;
      }
      if (messages.length > 0) {
        const heard = messages.map((message) => ({ ...message, receivedAt: this.onThisClock(message.receivedAt) }));
        filed += await file(heard, { announce });
      }
      await saveCursor(until);
      since = until;
    }
    this.lastOkAt = this.uptime();
    return filed;
  }

  private readServerClock(serverTime: number, sentAt: number, answeredAt: number): void {
    const ahead = serverClockAhead(serverTime, sentAt, answeredAt);
    if (ahead === null) return;
    const before = this.serverAhead;
    this.serverAhead = ahead;
    if (before !== null && Math.abs(ahead - before) < CLOCK_NOTE_MS) return;
    const offset = `${ahead < 0 ? 'behind' : 'ahead of'} this device by ${Math.abs(ahead)} ms`;
    const trip = `round trip ${answeredAt - sentAt} ms`;
    this.deps.note(`server clock ${offset} (${trip}); missed messages are filed on this device's clock`);
  }

  private isClockToBeSet(): boolean {
    if ((this.serverAhead ?? 0) < CLOCK_BEHIND_MS) return false;
    this.behindSince ??= this.uptime();
    return this.since(this.behindSince) < CLOCK_SET_WITHIN_MS;
  }

  private onThisClock(serverTime: number): number {
    return serverTime - (this.serverAhead ?? 0);
  }

  private sendHavesSoon(): void {
    if (this.isHavePending || this.haves.length === 0) return;
    this.isHavePending = true;
    this.deps.timing.setTimeout(() => {
      this.isHavePending = false;
      const keys = this.haves.splice(0, MAX_HAVES_PER_CALL);
      this.sendHavesSoon();
      void fetchAsInstall(this.deps, '/api/watch/have', { json: { keys } });
    }, HAVE_BATCH_MS);
  }

  private isWatching(): boolean {
    return this.deps.enabled() && this.toldCalls !== null && this.toldCalls !== NO_CALLS;
  }

  private since(time: number): number {
    return this.uptime() - time;
  }

  private uptime(): number {
    return this.deps.timing.uptime();
  }

  private now(): number {
    return this.deps.timing.now();
  }
}

function haveKey({ peer, own, wireId, text }: HeardMessage): string {
  return `${peer.toUpperCase()}>${own.toUpperCase()}${wireId ? `:${wireId}` : `|${text}`}`;
}
