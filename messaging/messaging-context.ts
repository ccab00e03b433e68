import { asError } from '../foundation/as-error';
import { detached } from '../foundation/detached';
import type { LastingWrites } from '../foundation/state/lasting-writes';
import type { TaskQueue } from '../foundation/task-queue';
import type { Clocks } from '../foundation/time/timing';
import type { TransportHub } from '../links/transport-hub';
import type { AprsStore } from '../storage';
import type { AnswerAllowance } from './answer-allowance';
import type { DeliveryTracker } from './delivery-tracker';
import type { MessageIdAllocator } from './message-ids';
import type { MessagingConfig, MessagingEvent } from './messaging-types';

/** What the parts of the messaging service share. */
export interface MessagingContext {
  readonly store: AprsStore;
  readonly hub: TransportHub;
  readonly tracker: DeliveryTracker;
  readonly config: () => MessagingConfig;
  readonly timing: Clocks;
  readonly now: () => number;
  readonly ids: MessageIdAllocator;
  readonly answers: AnswerAllowance;
  /** Whatever has to see the writes before it, and be seen by those after it, is written here. */
  readonly writes: TaskQueue;
  /** What has become of messages, by their ids, and is not stored yet. */
  readonly unsaved: LastingWrites;
  readonly emit: (event: MessagingEvent) => void;
}

/** Queues a write that nobody waits for. */
export function writeLater({ writes }: Pick<MessagingContext, 'writes'>, task: () => Promise<unknown>): void {
  detached('messaging.write', writes.run(task));
}

/**
 * Commits leave their writing to the system, which takes half a minute. Whoever pulls the plug before finds what he did all
 * the same. Nobody waits for it, since the disk may be slow.
 */
export function syncSoon({ store }: Pick<MessagingContext, 'store'>): void {
  detached('messaging.sync', store.db.sync());
}

/** Tells the listeners what failed, in English. */
export function reportError(
  { emit }: Pick<MessagingContext, 'emit'>,
  activity: string,
  error: unknown,
  about: { readonly messageId?: string; readonly blocked?: true } = {},
): void {
  emit({
    type: 'error',
    context: activity,
    error: asError(error),
    ...about,
  });
}
