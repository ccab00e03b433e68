import { ageOf } from '../../foundation/time/stored-time';
import type { Message } from '../../storage';
import type { Holdings } from '../holdings';

/** For so long after it was written, what holds for the moment goes out. */
const MOMENT_MS = 3_600_000;

/** Whether a message tells of the moment: where an operator is on the air, or who takes part in a net. */
export function isForNow({ registry, heldMessages }: Holdings, { id, peer }: Pick<Message, 'id' | 'peer'>): boolean {
  const isCheckIn = (heldMessages.get(id)?.slug ?? null) !== null;
  return isCheckIn || registry.byCallsign(peer).some(({ forNow }) => forNow);
}

/** For how long after it was written the station sends a message by itself. */
export function lastingMs(engine: Holdings, message: Pick<Message, 'id' | 'peer'>): number {
  return isForNow(engine, message) ? MOMENT_MS : Number.POSITIVE_INFINITY;
}

export function isPast(engine: Holdings, message: Message): boolean {
  return ageOf(message.createdAt, engine.now()) >= lastingMs(engine, message);
}
