import { canStopDelivery } from '../../../messaging/delivery-status';
import { isDeveloperMail } from '../../../messaging/thread-routes';
import type { Message } from '../../../storage';

/** Whether stopping still keeps anything from going out. Without a number a message is sent once, so only before that. */
export function canStopMessage(message: Message): boolean {
  const { direction, kind, origin, wireId, state } = message;
  return (
    direction === 'out' &&
    kind !== 'email' &&
    origin === null &&
    (wireId !== null || (state ?? 'queued') === 'queued') &&
    !isDeveloperMail(message) &&
    canStopDelivery(message)
  );
}

/** Nothing on the air tells copies of it apart, and nobody acknowledges it. */
export function isUnnumbered({ direction, wireId, kind }: Message): boolean {
  return direction === 'out' && wireId === null && kind !== 'packet';
}
