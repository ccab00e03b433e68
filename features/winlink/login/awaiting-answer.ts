import { isYoungerThan } from '../../../foundation/time/stored-time';
import type { Message } from '../../../storage';

const AWAIT_MS = 90_000;

/** Whether the bot may still answer a command: until then it isn't sent again. */
export function awaitingAnswer(sent: Message | null, messages: readonly Message[], now: number): boolean {
  if (!sent || sent.state === 'failed' || sent.state === 'rejected' || sent.cancelledAt !== null) return false;
  if (!isYoungerThan(AWAIT_MS, sent.createdAt, now)) return false;
  return !messages.some(({ direction, createdAt }) => direction === 'in' && createdAt > sent.createdAt);
}
