import type { Callsign, Frame } from '../core';
import { LastingWrites } from '../foundation/state/lasting-writes';
import { TaskQueue } from '../foundation/task-queue';
import type { Clocks } from '../foundation/time/timing';
import { ListenerSet, type Unsubscribe } from '../links/listener-set';
import type { TransportHub } from '../links/transport-hub';
import type { AprsStore, HandledMark, HeardElsewhere, Message } from '../storage';
import { Acknowledger } from './acknowledging';
import { AnswerAllowance } from './answer-allowance';
import { carryProblem } from './carry-problems';
import type { StopOutcome } from './delivery-status';
import type { DeliveryTracker, DeliveryTrackerEvent, HeldTo, TrackedMessage } from './delivery-tracker';
import { HeardPackets } from './heard-packets';
import { MessageIdAllocator } from './message-ids';
import { type MessagingContext, reportError, writeLater } from './messaging-context';
import type {
  AwaitingAck,
  BulletinOptions,
  CarryProblem,
  DirectedQuery,
  HistoryEntry,
  MessagingConfig,
  MessagingEvent,
  MissedMessage,
  SendMessageOptions,
  SendResult,
  ServerAck,
  TickResult,
  TransientOutcome,
  TransmitOutcome,
} from './messaging-types';
import { Receiver } from './receiving';
import { Retrier } from './retrying';
import { Sender } from './sending';
import { Transmitter } from './transmitting';
import { Witness } from './witness';

interface MessagingDeps {
  readonly store: AprsStore;
  readonly hub: TransportHub;
  readonly tracker: DeliveryTracker;
  /** Asked at every step, so that a change of the settings holds at once. */
  readonly config: () => MessagingConfig;
  readonly timing: Clocks;
  /** Told of every question to the station, once. */
  readonly onDirectedQuery?: (query: DirectedQuery) => unknown;
}

/**
 * The station's messages: from what the user writes to frames on the links, and from a heard frame to a filed and
 * acknowledged message. It has no timers; whoever owns it calls `tick`.
 */
export class MessagingService {
  private readonly context: MessagingContext;
  private readonly sender: Sender;
  private readonly receiver: Receiver;
  private readonly acknowledger: Acknowledger;
  private readonly retrier: Retrier;
  private readonly witness: Witness;
  private readonly listeners = new ListenerSet<[MessagingEvent]>();
  private subscriptions: readonly Unsubscribe[] = [];
  private readonly heard: HeardPackets;

  constructor({ store, hub, tracker, config, timing, onDirectedQuery = () => {} }: MessagingDeps) {
    const now = () => timing.now();
    const ids = new MessageIdAllocator(store.settings, now);
    const emit = (event: MessagingEvent) => this.listeners.tell(event);
    const answers = new AnswerAllowance((radio) => hub.nameOf(radio));
    const unsaved = new LastingWrites((id, error) =>
      reportError({ emit }, `persisting delivery state for ${id}`, error),
    );
    this.context = { store, hub, tracker, config, timing, now, ids, answers, writes: new TaskQueue(), unsaved, emit };
    const transmitter = new Transmitter(this.context);
    this.sender = new Sender(this.context, transmitter);
    this.retrier = new Retrier(this.context, transmitter);
    this.witness = new Witness(this.context);
    this.acknowledger = new Acknowledger(this.context);
    const { witness, acknowledger } = this;
    this.receiver = new Receiver(this.context, { witness, acknowledger, onDirectedQuery });
    this.heard = new HeardPackets({
      write: (file) => this.write(file),
      handle: (copies) => this.receiver.handleFrames(copies),
      ownCalls: () => store.ownCalls(),
      onFull: (isFull) => hub.pauseReceiving(isFull),
    });
  }

  /** Listens to the links and takes up the messages that an earlier run left unfinished. */
  async start(): Promise<{ readonly restored: number }> {
    if (this.subscriptions.length > 0) return { restored: 0 };
    const { hub, tracker, ids } = this.context;
    const { receiver } = this;
    this.subscriptions = [
      hub.onFrame(({ frame, provenance }) => this.heard.add(receiver.read({ frame, meta: provenance[0]! }))),
      hub.onProvenance(({ arrival, provenance }) => this.write(() => receiver.handleCopy(arrival, provenance))),
      hub.onRepeatHeard(({ provenance, ...copy }) =>
        this.write(() => receiver.handleCopy(copy, [...provenance, copy.meta])),
      ),
      tracker.onEvent((event) => this.followDelivery(event)),
    ];
    await ids.load();
    return { restored: await this.retrier.restore() };
  }

  /** Resolves when the last write has ended. */
  async stop(): Promise<void> {
    for (const unsubscribe of this.subscriptions) unsubscribe();
    this.subscriptions = [];
    this.heard.hurry();
    await this.context.writes.empty();
  }

  /** Resolves when the store holds everything that has happened so far. */
  settle(): Promise<void> {
    this.heard.hurry();
    return this.context.writes.settled();
  }

  onEvent(listener: (event: MessagingEvent) => void): Unsubscribe {
    return this.listeners.add(listener);
  }

  // Sending

  /** Fails when the addressee is no callsign, the text is empty or the store takes nothing. */
  send(to: Callsign | string, text: string, options?: SendMessageOptions): Promise<SendResult> {
    return this.sender.send(to, text, options);
  }

  /** Fails when the text is empty or takes more than ten lines. */
  sendBulletin(options: BulletinOptions): Promise<SendResult> {
    return this.sender.sendBulletin(options);
  }

  /** Sends a message once and keeps it in no thread. The tracker knows it by the id that this answers. */
  transmitTransient(to: string, text: string): Promise<TransientOutcome> {
    return this.sender.sendTransient(to, text);
  }

  /** Sends the answer to a query. */
  transmitAnswer(payload: string): Promise<TransmitOutcome> {
    return this.sender.sendAnswer(payload);
  }

  /** Why this device could not send such a message now; null when it could. */
  carryProblem(to: Callsign | string, text: string, heldTo?: HeldTo | null): CarryProblem | null {
    return carryProblem(this.context.hub, this.context.config(), to, text, heldTo);
  }

  canCarry(to: Callsign | string, text: string, heldTo?: HeldTo | null): boolean {
    return this.carryProblem(to, text, heldTo) === null;
  }

  /** The quarter of the message numbers that this device keeps to; null for all of them. */
  get wireIdSlot(): number | null {
    return this.context.ids.currentSlot;
  }

  setWireIdSlot(slot: number | null): Promise<void> {
    return this.context.ids.setSlot(slot);
  }

  // Receiving

  /** Files messages that the back-end kept while the station was away; answers the new ones. */
  fileFromServer(
    items: readonly MissedMessage[],
    { announce = false }: { readonly announce?: boolean } = {},
  ): Promise<readonly Message[]> {
    return this.context.writes.run(() => this.receiver.fileFromServer(items, announce));
  }

  /** Files messages of the back-end's history, without events; answers how many were new. */
  fileHistory(items: readonly HistoryEntry[]): Promise<number> {
    return this.context.writes.run(() => this.receiver.fileHistory(items));
  }

  /** Notes what the station did with a packet it heard; answers the packet's id in the log, if it is there. */
  noteHandled(frame: Frame, mark: HandledMark, since: number): Promise<number | null> {
    return this.context.writes.run(() => this.receiver.noteHandled(frame, mark, since));
  }

  /** Acknowledges a message that another of the user's devices received; true when a link took it. */
  ackForAnotherDevice(message: Message): Promise<boolean> {
    return this.acknowledger.answerForAnotherDevice(message);
  }

  // What becomes of the messages

  /** Sends what is due: further copies, later parts, and what no link has taken yet. */
  tick(): Promise<TickResult> {
    const { unsaved } = this.context;
    if (unsaved.areWaiting) this.write(() => unsaved.run());
    this.acknowledger.answerLate();
    return this.retrier.tick();
  }

  /** Sends no further copy. Answers what had become of the message; null when there is nothing to stop. */
  stopSending(id: string): Promise<StopOutcome | null> {
    return this.retrier.stopSending(id);
  }

  /** After messages were deleted: lets go of those that still waited, and answers their ids. */
  dropGone(): Promise<readonly string[]> {
    return this.retrier.dropGone();
  }

  /** Runs the restore of a backup between two writes, and lets go of what the store no longer waits for. */
  duringRestore<T>(task: () => Promise<T>): Promise<T> {
    return this.context.writes.run(async () => {
      try {
        return await task();
      } finally {
        await this.retrier.dropGone();
      }
    });
  }

  /** Messages that have been sent and not answered, stopped ones included. */
  awaitingAck(): readonly AwaitingAck[] {
    return this.retrier.awaitingAck();
  }

  /** Takes in an answer that the back-end heard; true when a message waited for it. */
  applyServerAck(ack: ServerAck): boolean {
    return this.retrier.applyServerAck(ack);
  }

  // The user's other devices

  /** Listens for what becomes of the messages that they sent, as the store lists them now. */
  watchOtherDevices(): Promise<void> {
    return this.context.writes.run(() => this.witness.rebuild());
  }

  /** Takes in what they heard of the messages that this one sent. */
  applyHeardElsewhere(entries: readonly HeardElsewhere[]): Promise<void> {
    return this.retrier.applyHeardElsewhere(entries);
  }

  private write(task: () => Promise<unknown>): void {
    writeLater(this.context, task);
  }

  private followDelivery({ type, message }: DeliveryTrackerEvent): void {
    if (type === 'cancelled') this.context.emit({ type: 'stopped', messageId: message.id });
    if (type !== 'state-changed' && type !== 'via-changed') return;
    this.persistDelivery(message);
    if (type === 'via-changed') return;
    const { id, state, attempts, transmittedVia } = message;
    this.context.emit({ type: 'delivery', messageId: id, state, attempts, transmittedVia });
  }

  private persistDelivery(message: TrackedMessage): void {
    const { store, tracker, unsaved, now } = this.context;
    const { id, state, attempts, transmittedVia, digipeatedVia, resolvedVia } = message;
    const update = { state, attempts, at: now(), transmittedVia, digipeatedVia, resolvedVia };
    unsaved.add(id, async () => {
      // Another record, or none, means that the user has begun anew with the message or done away with it.
      if (tracker.get(id) === message) await store.outbound.updateDelivery(id, update);
    });
    this.write(() => unsaved.run());
  }
}
