import type { Callsign, Frame } from '../core';
import type { Unsubscribe } from '../links/listener-set';
import type { TransportHub } from '../links/transport-hub';
import type { AprsStore, HandledMark, HeardElsewhere, Message } from '../storage';
import type { DeliveryTracker, HeldTo, StopOutcome } from './delivery-tracker';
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

export type * from './messaging-types';

export interface MessagingDeps {
  readonly store: AprsStore;
  readonly hub: TransportHub;
  readonly tracker: DeliveryTracker;
  readonly config: () => MessagingConfig;
  readonly now: () => number;
  readonly onDirectedQuery?: (query: DirectedQuery) => unknown;
}

export declare class MessagingService {
  constructor(deps: MessagingDeps);
  start(): Promise<{ readonly restored: number }>;
  stop(): Promise<void>;
  settle(): Promise<void>;
  onEvent(listener: (event: MessagingEvent) => void): Unsubscribe;
  send(to: Callsign | string, text: string, options?: SendMessageOptions): Promise<SendResult>;
  sendBulletin(options: BulletinOptions): Promise<SendResult>;
  transmitTransient(to: string, text: string): Promise<TransientOutcome>;
  transmitAnswer(payload: string): Promise<TransmitOutcome>;
  carryProblem(to: Callsign | string, text: string, heldTo?: HeldTo | null): CarryProblem | null;
  canCarry(to: Callsign | string, text: string, heldTo?: HeldTo | null): boolean;
  get wireIdSlot(): number | null;
  setWireIdSlot(slot: number | null): Promise<void>;
  fileFromServer(
    items: readonly MissedMessage[],
    options?: { readonly announce?: boolean },
  ): Promise<readonly Message[]>;
  fileHistory(items: readonly HistoryEntry[]): Promise<number>;
  noteHandled(frame: Frame, mark: HandledMark, since: number): Promise<number | null>;
  ackForAnotherDevice(message: Message): Promise<boolean>;
  tick(): Promise<TickResult>;
  stopSending(id: string): Promise<StopOutcome | null>;
  dropGone(): Promise<readonly string[]>;
  duringRestore<T>(task: () => Promise<T>): Promise<T>;
  watchOtherDevices(): Promise<void>;
  applyHeardElsewhere(entries: readonly HeardElsewhere[]): Promise<void>;
  awaitingAck(): readonly AwaitingAck[];
  applyServerAck(ack: ServerAck): boolean;
}
