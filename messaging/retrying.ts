import { encodeAck, encodeRej, formatCallsign, parseLine } from '../core';
import { TaskQueue } from '../foundation/task-queue';
import { APP_THREAD_PREFIX, type HeardElsewhere, type Message } from '../storage';
import { isResolved, type StopOutcome } from './delivery-status';
import { isDue, PART_SPACING_MS, type TrackedMessage } from './delivery-tracker';
import { type MessagingContext, reportError, syncSoon, writeLater } from './messaging-context';
import type { AwaitingAck, DropReason, ServerAck, TickResult } from './messaging-types';
import { ownCopies } from './own-copies';
import { TRANSIENT_PREFIX } from './sending';
import { storedRecord } from './stored-record';
import type { Transmitter } from './transmitting';

/** How long a message that is over stays in memory. */
const KEEP_FINISHED_MS = 86_400_000;
const FORGET_EVERY_MS = 3_600_000;

/** Sends again what has not been answered, and lets go of what is not to be sent any more. */
export class Retrier {
  private readonly context: MessagingContext;
  private readonly transmitter: Transmitter;
  private readonly passes = new TaskQueue();
  /** The pass that has been asked for and has not begun. */
  private nextPass: Promise<TickResult> | null = null;
  private forgotAt = 0;

  constructor(context: MessagingContext, transmitter: Transmitter) {
    this.context = context;
    this.transmitter = transmitter;
  }

  /** One pass over the waiting messages, after the one under way. Whoever asks meanwhile shares the next one. */
  tick(): Promise<TickResult> {
    this.nextPass ??= this.passes.run(() => {
      this.nextPass = null;
      return this.tickOnce();
    });
    return this.nextPass;
  }

  /** Takes up the messages of an earlier run that were not finished; answers how many. */
  async restore(): Promise<number> {
    const { store, tracker, config } = this.context;
    const { heldTo } = config();
    let restored = 0;
    for (const message of await store.outbound.listPendingOutbound()) {
      const record = storedRecord(message);
      if (!record) continue;
      // Nobody answers an unnumbered message: once it was sent, there is nothing left to do.
      if (record.unnumbered && (record.state !== 'queued' || record.cancelledAt !== null)) continue;
      const lastSentAt = record.cancelledAt === null ? await this.firstCopyAt(message) : record.lastSentAt;
      tracker.adopt({ ...record, lastSentAt, heldTo: heldTo?.(message.id) ?? undefined });
      restored++;
    }
    return restored;
  }

  /**
   * When its present attempts began. The message itself only tells when it went out for the first time ever, which may be
   * days before the user had it sent again.
   */
  private async firstCopyAt(message: Message): Promise<number | null> {
    const { attempts, transmittedAt } = message;
    if (attempts === 0 || transmittedAt === null) return transmittedAt;
    const { packets } = this.context.store;
    const copies = await ownCopies({ listPackets: (query) => packets.list(query) }, message);
    return copies.filter(({ sentByUs }) => sentByUs)[attempts - 1]?.receivedAt ?? transmittedAt;
  }

  /** What came of stopping the message; null when there is nothing to stop. */
  async stopSending(id: string): Promise<StopOutcome | null> {
    const { store, tracker, writes, unsaved, now } = this.context;
    const followed = tracker.get(id);
    // Before the store is asked, or a retry pass could send one more copy meanwhile.
    tracker.cancel(id);
    const stored = await store.messages.getMessage(id);
    if (followed && (await this.letGoIfGone(followed)) !== 'kept') return null;
    const tracked = tracker.get(id);
    if ((!tracked && !stored) || stored?.threadId.startsWith(APP_THREAD_PREFIX)) return null;

    const state = tracked?.state ?? stored?.state ?? 'queued';
    let cancelledAt = tracked?.cancelledAt ?? stored?.cancelledAt ?? null;
    if (!isResolved(state) && stored?.cancelledAt === null) {
      const stoppedAt = cancelledAt ?? now();
      cancelledAt = stoppedAt;
      unsaved.add(id, async () => {
        // Another record means that the user has had the message sent again meanwhile.
        if (tracker.get(id) === tracked) await store.outbound.recordStop(id, stoppedAt);
      });
      await writes.run(() => unsaved.run());
      syncSoon(this.context);
    }
    return {
      state,
      cancelledAt,
      transmittedAt: tracked?.lastSentAt ?? stored?.transmittedAt ?? null,
      digipeatedAt: tracked?.digipeatedAt ?? stored?.digipeatedAt ?? null,
    };
  }

  /** Lets go of the waiting messages that the store no longer holds as such; answers their ids. */
  async dropGone(): Promise<readonly string[]> {
    const dropped: string[] = [];
    for (const message of this.context.tracker.pending()) {
      if ((await this.letGoIfGone(message)) === 'dropped') dropped.push(message.id);
    }
    return dropped;
  }

  /** Takes in what the user's other devices heard of messages that this one sent. */
  async applyHeardElsewhere(entries: readonly HeardElsewhere[]): Promise<void> {
    const { store, tracker, emit } = this.context;
    for (const { id, evidence } of entries) {
      if (tracker.get(id)) {
        tracker.applyEvidence(id, evidence);
        continue;
      }
      if (!evidence.resolved) continue;
      // The store has it already; whoever shows the message has yet to learn of it.
      const message = await store.messages.getMessage(id);
      if (!message?.state) continue;
      const { state, attempts, transmittedVia } = message;
      emit({ type: 'delivery', messageId: id, state, attempts, transmittedVia });
    }
  }

  awaitingAck(): readonly AwaitingAck[] {
    return this.context.tracker
      .pending()
      .filter(({ state, unnumbered, attempts }) => !unnumbered && attempts > 0 && state !== 'queued')
      .map(({ id, from, to, messageId, createdAt }) => {
        return { id, from: formatCallsign(from), to: formatCallsign(to), messageId, createdAt };
      });
  }

  /** Takes in an answer that the back-end heard; true when a message waited for it. */
  applyServerAck({ source, addressee, messageId, rejected, at }: ServerAck): boolean {
    const encode = rejected ? encodeRej : encodeAck;
    const packet = parseLine(`${source}>APRS,TCPIP*:${encode(addressee, messageId)}`);
    return packet !== null && this.context.tracker.observe(packet, 'is', at ?? undefined);
  }

  private async tickOnce(): Promise<TickResult> {
    const { tracker, timing } = this.context;
    let retried = 0;
    let sent = 0;
    for (const message of tracker.dueForRetry()) {
      const current = await this.unlessHeld(message);
      // While the store was asked, the message may have been answered or stopped.
      if (!current || !isDue(current, timing.uptime())) continue;
      retried++;
      if (await this.transmitter.transmit(current)) sent++;
    }
    // The later parts of long texts, and what no link has taken yet.
    for (const message of tracker.unsent()) {
      const current = await this.unlessHeld(message);
      if (current && isQueued(current) && (await this.transmitter.transmit(current))) sent++;
    }
    this.forgetFinished();
    return { retried, sent };
  }

  private forgetFinished(): void {
    const { tracker, timing } = this.context;
    if (timing.uptime() - this.forgotAt < FORGET_EVERY_MS) return;
    this.forgotAt = timing.uptime();
    // Behind the writes that are still to store how these messages ended.
    writeLater(this.context, async () => tracker.prune(KEEP_FINISHED_MS));
  }

  /** The message as it is followed now; null when it has to wait or is gone. */
  private async unlessHeld(message: TrackedMessage): Promise<TrackedMessage | null> {
    const { tracker } = this.context;
    if (tracker.heldForSpacing(message, PART_SPACING_MS)) return null;
    const isKept = (await this.letGoIfGone(message)) === 'kept';
    return (isKept && tracker.get(message.id)) || null;
  }

  /** "skip" leaves the message for the next pass. */
  private async letGoIfGone(message: TrackedMessage): Promise<'kept' | 'dropped' | 'skip'> {
    const { tracker, emit } = this.context;
    const { id, to } = message;
    let reason: DropReason | 'stopped' | null;
    try {
      reason = await this.dropReason(message);
    } catch (error) {
      reportError(this.context, `reading ${id} before sending it`, error, { messageId: id });
      return 'skip';
    }
    const current = tracker.get(id);
    if (!current) return 'skip';
    // Another record under the same id means that the user had the message sent again meanwhile.
    if (reason === null || current !== message) return 'kept';
    if (reason === 'stopped') {
      tracker.cancel(id);
      return 'kept';
    }
    tracker.forget(id);
    emit({ type: 'dropped', messageId: id, to: formatCallsign(to), reason });
    return 'dropped';
  }

  private async dropReason({ id, state }: TrackedMessage): Promise<DropReason | 'stopped' | null> {
    if (id.startsWith(TRANSIENT_PREFIX)) return null;
    const stored = await this.context.store.messages.getMessage(id);
    if (!stored) return 'deleted';
    if (stored.threadId.startsWith(APP_THREAD_PREFIX)) return 'app-mail';
    if (isResolved(stored.state) && !isResolved(state)) return 'ended';
    // The user may have stopped it on another device.
    return stored.cancelledAt === null ? null : 'stopped';
  }
}

function isQueued({ state, cancelledAt }: TrackedMessage): boolean {
  return state === 'queued' && cancelledAt === null;
}
