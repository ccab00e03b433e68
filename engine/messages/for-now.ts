import { isToldForNow } from '../../features/services/for-now';
import { ageOf } from '../../foundation/time/stored-time';
import type { Message } from '../../storage';
import type { Holdings } from '../holdings';

/** For so long after it was written, what holds for the moment goes out. */
const MOMENT_MS = 3_600_000;

type Told = Pick<Message, 'id' | 'peer' | 'text'>;

/** Whether a message holds for the moment, like who is on the air or takes part in a net. */
export function isForNow({ registry, heldMessages }: Holdings, message: Told): boolean {
  const isCheckIn = (heldMessages.get(message.id)?.slug ?? null) !== null;
  return isCheckIn || isToldForNow(registry, message);
}

/** For how long after it was written the station sends a message by itself. */
export function lastingMs(engine: Holdings, message: Told): number {
  return isForNow(engine, message) ? MOMENT_MS : Number.POSITIVE_INFINITY;
}

export function isPast(engine: Holdings, message: Message): boolean {
  return ageOf(message.createdAt, engine.now()) >= lastingMs(engine, message);
}
