import { DEFAULT_RETRY_POLICY, type RetryPolicy as RetryTimes } from '../config/message-settings';
import {
  type Callsign,
  callsignEquals,
  formatCallsign,
  isInternetCall,
  type Packet,
  parseCallsign,
  wasDigipeated,
} from '../core';
import { ageOf } from '../foundation/time/stored-time';
import type { Clocks } from '../foundation/time/timing';
import { ListenerSet, type Unsubscribe } from '../links/listener-set';
import type { DeliveryEvidence, DeliveryState, DeliveryVia } from '../storage';
import { isResolved } from './delivery-status';

/** A message that the station sends and follows. Times are in milliseconds since the epoch, but for the next copy's. */
export interface TrackedMessage {
  /** Of the stored message. */
  readonly id: string;
  /** For a bulletin the call is the whole addressee. */
  readonly to: Callsign;
  /** The identity that it is sent as. */
  readonly from: Callsign;
  /** As it goes on the air. */
  readonly text: string;
  /** The number on the air, kept also when the message goes out without it; empty when there is none. */
  readonly messageId: string;
  /** It goes out without its number: once, and nobody answers it. */
  readonly unnumbered?: boolean;
  /** Shared by the parts of one long text. */
  readonly groupId?: string;
  /** The first part has index 1. */
  readonly part?: { readonly index: number; readonly total: number };
  /** It may go out on this kind of link only. */
  readonly heldTo?: HeldTo;
  readonly state: DeliveryState;
  /** The copies that a link has taken. */
  readonly attempts: number;
  /** By the uptime. */
  readonly nextRetryAt: number | null;
  readonly createdAt: number;
  readonly lastSentAt: number | null;
  readonly digipeatedAt: number | null;
  /** When the answer was heard. */
  readonly resolvedAt: number | null;
  /** When the user stopped it. It can still be answered. */
  readonly cancelledAt: number | null;
  readonly transmittedVia: DeliveryVia | null;
  readonly digipeatedVia: DeliveryVia | null;
  readonly resolvedVia: DeliveryVia | null;
}

export type HeldTo = 'rf' | 'internet';

/** What is known of a message before it is sent. */
export type MessageToTrack = Pick<
  TrackedMessage,
  'id' | 'to' | 'from' | 'text' | 'messageId' | 'unnumbered' | 'groupId' | 'part' | 'heldTo'
>;

export interface RetryPolicy extends RetryTimes {
  /** How often the message goes through all its attempts, each time from the shortest wait on; once unless given. */
  readonly stagesFor?: (message: TrackedMessage) => number;
  /** For how long after it was written copies of a message may go out; for ever unless given. */
  readonly lastsFor?: (message: TrackedMessage) => number;
}

export type DeliveryTrackerEvent =
  /** Also for each further copy. Without a previous state, the message is new. */
  | { readonly type: 'state-changed'; readonly message: TrackedMessage; readonly previousState?: DeliveryState }
  | {
      readonly type: 'via-changed' | 'retry-due' | 'digipeat-confirmed' | 'ack-received' | 'rej-received' | 'cancelled';
      readonly message: TrackedMessage;
    };

interface DeliveryTrackerDeps {
  readonly timing: Clocks;
  /** From 0 to 1. */
  readonly random: () => number;
  /** Asked at every use, so that a change of the settings holds at once. */
  readonly policy?: () => RetryPolicy;
}

/** Two parts of one long text are sent at least this far apart. */
export const PART_SPACING_MS = 10_000;

/**
 * What has become of the messages that the station sends, and when each is due again. It sends and stores nothing
 * itself. The records it hands out are its own and change with the message.
 */
export class DeliveryTracker {
  private readonly timing: Clocks;
  private readonly random: () => number;
  private readonly policySource: () => RetryPolicy;
  private readonly records = new Map<string, LiveRecord>();
  private readonly listeners = new ListenerSet<[DeliveryTrackerEvent]>();

  constructor({ timing, random, policy = () => DEFAULT_RETRY_POLICY }: DeliveryTrackerDeps) {
    this.timing = timing;
    this.random = random;
    this.policySource = policy;
  }

  get policy(): RetryPolicy {
    return this.policySource();
  }

  /** Listeners are called before the operation returns, with the record already changed. */
  onEvent(listener: (event: DeliveryTrackerEvent) => void): Unsubscribe {
    return this.listeners.add(listener);
  }

  get(id: string): TrackedMessage | undefined {
    return this.records.get(id);
  }

  /** In the order in which they came. */
  all(): readonly TrackedMessage[] {
    return [...this.records.values()];
  }

  /** Those that are neither answered nor given up, stopped ones included. */
  pending(): readonly TrackedMessage[] {
    return this.all().filter(({ state }) => !isResolved(state));
  }

  track(message: MessageToTrack): TrackedMessage {
    const record = { ...newRecord(message, this.timing.now()), writtenAt: this.timing.uptime(), copiedAt: null };
    this.records.set(record.id, record);
    this.listeners.tell({ type: 'state-changed', message: record });
    return record;
  }

  /**
   * Follows a message that has a past, of which only the time of its first copy is noted. Unless it is over, the next one
   * is due at once, but never more than one ahead of time: a computer that keeps starting again would use up all attempts
   * within a minute. After the last one, the answer may still come for as long as ever.
   */
  adopt(message: TrackedMessage): TrackedMessage {
    const { state, attempts, cancelledAt, lastSentAt } = message;
    const uptime = this.timing.uptime();
    const copiedAt = lastSentAt === null ? null : uptime - ageOf(lastSentAt, this.timing.now());
    let dueAt = copiedAt ?? uptime;
    const waits = attempts >= this.maxAttemptsFor(message) ? attempts : attempts - 1;
    for (let copy = 1; copy <= waits; copy++) dueAt += this.retryDelay(this.placeInStage(copy));
    const isOver = isResolved(state) || cancelledAt !== null;
    const writtenAt = uptime - ageOf(message.createdAt, this.timing.now());
    const record = { ...message, nextRetryAt: isOver ? null : Math.max(dueAt, uptime), writtenAt, copiedAt };
    this.records.set(record.id, record);
    return record;
  }

  /** Counts a copy that at least one link has taken. */
  markTransmitted(id: string, via?: DeliveryVia): TrackedMessage | undefined {
    const record = this.records.get(id);
    if (!record || isResolved(record.state)) return record;
    const previousState = record.state;
    record.attempts++;
    record.lastSentAt = this.timing.now();
    record.copiedAt = this.timing.uptime();
    if (via) record.transmittedVia = mergeVia(record.transmittedVia, via);
    if (record.state !== 'digipeated') record.state = 'transmitted';
    const isLast = record.unnumbered || record.cancelledAt !== null;
    record.nextRetryAt = isLast
      ? null
      : record.copiedAt + this.retryDelay(this.placeInStage(record.attempts)) + this.retryJitter();
    this.listeners.tell({ type: 'state-changed', message: record, previousState });
    return record;
  }

  /** A further link took a copy that is counted already. */
  addTransmittedVia(id: string, via: DeliveryVia): void {
    const record = this.records.get(id);
    if (!record) return;
    const merged = mergeVia(record.transmittedVia, via);
    if (merged === record.transmittedVia) return;
    record.transmittedVia = merged;
    this.listeners.tell({ type: 'via-changed', message: record });
  }

  /** Those that no link has taken yet. One for which it is too late by now fails here. */
  unsent(): readonly TrackedMessage[] {
    const unsent: TrackedMessage[] = [];
    for (const record of this.records.values()) {
      if (record.state !== 'queued' || record.cancelledAt !== null) continue;
      if (this.isTooLate(record)) this.transition(record, 'failed');
      else unsent.push(record);
    }
    return unsent;
  }

  /** The messages whose next copy is due. One that has used up its attempts or its time fails here, after its last wait. */
  dueForRetry(): readonly TrackedMessage[] {
    const now = this.timing.uptime();
    const due: TrackedMessage[] = [];
    for (const record of this.records.values()) {
      if (!isScheduled(record) || !isDue(record, now)) continue;
      if (record.attempts >= this.maxAttemptsFor(record) || this.isTooLate(record)) {
        this.transition(record, 'failed');
        continue;
      }
      due.push(record);
      this.listeners.tell({ type: 'retry-due', message: record });
    }
    return due;
  }

  /** When the next message that is not due yet will be, by the uptime. */
  nextScheduledAt(): number | null {
    const now = this.timing.uptime();
    let next: number | null = null;
    for (const record of this.records.values()) {
      if (!isScheduled(record) || isDue(record, now)) continue;
      if (next === null || record.nextRetryAt < next) next = record.nextRetryAt;
    }
    return next;
  }

  maxAttemptsFor(message: TrackedMessage): number {
    const { maxAttempts, stagesFor } = this.policy;
    return maxAttempts * Math.max(1, Math.floor(stagesFor?.(message) ?? 1));
  }

  /**
   * Whether a part has to wait for the others of its text: first copies go out in order, none is repeated before every
   * part went out once, and any two are the spacing apart.
   */
  heldForSpacing(message: TrackedMessage, spacingMs: number): boolean {
    const { groupId, part, lastSentAt } = message;
    if (!part || groupId === undefined) return false;
    if (lastSentAt === null && part.index <= 1) return false;
    let latest = Number.NEGATIVE_INFINITY;
    for (const other of this.records.values()) {
      if (other.id === message.id || other.groupId !== groupId || !other.part) continue;
      if (other.lastSentAt !== null) {
        latest = Math.max(latest, other.copiedAt ?? latest);
      } else if (other.cancelledAt === null && !isResolved(other.state)) {
        if (other.part.index < part.index || lastSentAt !== null) return true;
      }
    }
    return this.timing.uptime() - latest < spacingMs;
  }

  /** Takes from a packet what it proves about the messages: that one was repeated on the air, or answered. */
  observe(packet: Packet, via?: DeliveryVia, heardAt?: number): boolean {
    const wasRepeated = this.observeRepeat(packet, via, heardAt);
    const wasAnswered = this.observeAnswer(packet, via, heardAt);
    return wasRepeated || wasAnswered;
  }

  /** Takes from a packet that it answers a message which was given up; false when it doesn't. */
  observeLate(failed: TrackedMessage, packet: Packet, via: DeliveryVia): boolean {
    const answer = answerOf(packet);
    if (!answer || !isAnswerTo(failed, answer, packet.frame.source)) return false;
    // What has just become of it may not be stored yet.
    const { state } = this.records.get(failed.id) ?? failed;
    if (state !== 'failed') return isResolved(state);
    this.adopt(failed);
    return this.applyEvidence(failed.id, { resolved: { state: answer.state, at: this.timing.now(), via } });
  }

  /** Takes in what another device of the user heard. Unlike an answer heard here, it also mends a failed message. */
  applyEvidence(id: string, { digipeated, resolved }: DeliveryEvidence): boolean {
    const record = this.records.get(id);
    if (!record) return false;
    let changed = false;
    if (digipeated && record.digipeatedAt === null) {
      record.digipeatedAt = this.heardTime(record, digipeated.at);
      record.digipeatedVia = digipeated.via ?? record.digipeatedVia;
      changed = true;
      if (record.state === 'transmitted') this.confirmDigipeat(record);
    }
    if (resolved && !record.unnumbered && record.state !== 'acked' && record.state !== 'rejected') {
      this.resolve(record, resolved.state, resolved.via ?? undefined, resolved.at);
      changed = true;
    }
    return changed;
  }

  /** Sends no further copy. */
  cancel(id: string): void {
    const record = this.records.get(id);
    if (!record || isResolved(record.state) || record.cancelledAt !== null) return;
    record.cancelledAt = this.timing.now();
    record.nextRetryAt = null;
    this.listeners.tell({ type: 'cancelled', message: record });
  }

  forget(id: string): boolean {
    return this.records.delete(id);
  }

  /** Forgets the messages that won't be sent again and of which nothing was heard for this long; answers how many. */
  prune(maxAgeMs: number): number {
    const oldest = this.timing.now() - maxAgeMs;
    const before = this.records.size;
    for (const [id, record] of this.records) {
      const { resolvedAt, cancelledAt, lastSentAt, createdAt } = record;
      const isOver = isResolved(record.state) || cancelledAt !== null || (record.unnumbered && lastSentAt !== null);
      if (isOver && (resolvedAt ?? cancelledAt ?? lastSentAt ?? createdAt) < oldest) this.records.delete(id);
    }
    return before - this.records.size;
  }

  /** The state of the part that has fared worst. */
  groupState(groupId: string): DeliveryState | null {
    const states = new Set(this.all().flatMap((record) => (record.groupId === groupId ? [record.state] : [])));
    return WORST_FIRST.find((state) => states.has(state)) ?? null;
  }

  private observeRepeat(packet: Packet, via: DeliveryVia | undefined, heardAt: number | undefined): boolean {
    if (!repeatedOffTheAir(packet)) return false;
    let changed = false;
    for (const record of this.records.values()) {
      if (record.state !== 'transmitted' || !callsignEquals(record.from, packet.frame.source)) continue;
      if (!isCopyOf(packet, record)) continue;
      record.digipeatedAt = this.heardTime(record, heardAt);
      record.digipeatedVia = via ?? record.digipeatedVia;
      this.confirmDigipeat(record);
      changed = true;
    }
    return changed;
  }

  private observeAnswer(packet: Packet, via: DeliveryVia | undefined, heardAt: number | undefined): boolean {
    const answer = answerOf(packet);
    if (!answer) return false;
    let changed = false;
    for (const record of this.records.values()) {
      if (isResolved(record.state) || !isAnswerTo(record, answer, packet.frame.source)) continue;
      this.resolve(record, answer.state, via, heardAt);
      changed = true;
    }
    return changed;
  }

  private confirmDigipeat(record: LiveRecord): void {
    this.transition(record, 'digipeated');
    this.listeners.tell({ type: 'digipeat-confirmed', message: record });
  }

  private resolve(record: LiveRecord, state: 'acked' | 'rejected', via?: DeliveryVia, heardAt?: number): void {
    record.resolvedAt = this.heardTime(record, heardAt);
    record.resolvedVia = via ?? record.resolvedVia;
    this.transition(record, state);
    this.listeners.tell({ type: state === 'acked' ? 'ack-received' : 'rej-received', message: record });
  }

  private transition(record: LiveRecord, state: DeliveryState): void {
    const previousState = record.state;
    if (state === previousState) return;
    record.state = state;
    if (isResolved(state)) record.nextRetryAt = null;
    this.listeners.tell({ type: 'state-changed', message: record, previousState });
  }

  private isTooLate(record: LiveRecord): boolean {
    const lasting = this.policy.lastsFor?.(record) ?? Number.POSITIVE_INFINITY;
    return this.timing.uptime() - record.writtenAt >= lasting;
  }

  private retryDelay(copy: number): number {
    const { initialDelayMs, stepMs, maxDelayMs } = this.policy;
    return Math.min(initialDelayMs + stepMs * Math.max(0, copy - 1), maxDelayMs);
  }

  private retryJitter(): number {
    const { jitterMs = 0 } = this.policy;
    return jitterMs > 0 ? Math.round(Math.min(Math.max(this.random(), 0), 1) * jitterMs) : 0;
  }

  private placeInStage(copy: number): number {
    const { maxAttempts } = this.policy;
    return copy <= maxAttempts || maxAttempts <= 0 ? copy : ((copy - 1) % maxAttempts) + 1;
  }

  /** Clocks of other devices may be off. */
  private heardTime(record: TrackedMessage, heardAt: number | undefined): number {
    const now = this.timing.now();
    return heardAt === undefined ? now : Math.min(Math.max(heardAt, record.createdAt), now);
  }
}

/** A message as it is before its first copy. */
export function newRecord(message: MessageToTrack, createdAt: number): TrackedMessage {
  return {
    state: 'queued',
    attempts: 0,
    nextRetryAt: null,
    createdAt,
    lastSentAt: null,
    digipeatedAt: null,
    resolvedAt: null,
    cancelledAt: null,
    transmittedVia: null,
    digipeatedVia: null,
    resolvedVia: null,
    ...message,
  };
}

type LiveRecord = { -readonly [Field in keyof TrackedMessage]: TrackedMessage[Field] } & {
  /** By the uptime, like the next. */
  readonly writtenAt: number;
  /** When the last copy went out, by the uptime. */
  copiedAt: number | null;
};

const WORST_FIRST: readonly DeliveryState[] = ['failed', 'rejected', 'queued', 'transmitted', 'digipeated', 'acked'];

function isScheduled(record: LiveRecord): record is LiveRecord & { nextRetryAt: number } {
  return !isResolved(record.state) && record.cancelledAt === null && !record.unnumbered && record.nextRetryAt !== null;
}

/** Its next copy is to go out. */
export function isDue({ nextRetryAt }: TrackedMessage, uptime: number): boolean {
  return nextRetryAt !== null && nextRetryAt <= uptime;
}

function mergeVia(known: DeliveryVia | null, via: DeliveryVia): DeliveryVia {
  return known === null || known === via ? via : 'both';
}

/** Gateways to the internet send packets back marked as used, though nobody repeated them on the air. */
function repeatedOffTheAir({ type, forwardedBy, frame }: Packet): boolean {
  if (forwardedBy || type === 'third-party') return false;
  if (frame.path.some(({ call }) => isInternetCall(call))) return false;
  return wasDigipeated(frame);
}

function isCopyOf({ frame, message }: Packet, record: TrackedMessage): boolean {
  if (!record.unnumbered) return frame.payload.includes(`{${record.messageId}`);
  return message !== undefined && message.addressee === formatCallsign(record.to) && message.text === record.text;
}

interface Answer {
  readonly state: 'acked' | 'rejected';
  /** In capitals, as the station numbers its messages: some radios know small letters alone. */
  readonly messageId: string;
  /** Null when the text is no callsign. */
  readonly addressee: Callsign | null;
}

/** An acknowledgement or refusal, also one that travels inside a message. */
export function answerOf({ message }: Packet): Answer | null {
  if (!message) return null;
  const isAnswer = message.kind === 'ack' || message.kind === 'rej';
  const messageId = isAnswer ? message.messageId : message.replyAck;
  if (messageId === undefined) return null;
  const state = message.kind === 'rej' ? 'rejected' : 'acked';
  return { state, messageId: messageId.toUpperCase(), addressee: parseCallsign(message.addressee) };
}

function isAnswerTo({ unnumbered, messageId, to, from }: TrackedMessage, answer: Answer, source: Callsign): boolean {
  if (unnumbered || messageId !== answer.messageId || !callsignEquals(to, source)) return false;
  return !answer.addressee || callsignEquals(from, answer.addressee);
}
