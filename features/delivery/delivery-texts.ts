import type { Translate } from '../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../i18n/catalog';
import type { DeliveryState, Message } from '../../storage';

const STATES: readonly unknown[] = ['queued', 'transmitted', 'digipeated', 'acked', 'rejected', 'failed'];

/** Null for what is no delivery state. */
export function deliveryStateLabel(state: unknown, t: Translate): string | null {
  return STATES.includes(state) ? t(`delivery.state.${state as DeliveryState}`) : null;
}

type StopFacts = Pick<Message, 'state' | 'cancelledAt' | 'transmittedAt' | 'digipeatedAt'>;

/** What stopping a message has achieved; null for one that wasn't stopped. */
export function stopOutcomeText(message: StopFacts, t: Translate): string | null {
  const { state, cancelledAt, transmittedAt, digipeatedAt } = message;
  if (cancelledAt === null) return null;
  if (state === 'acked' || state === 'rejected') return t(`delivery.stop.${state}`);
  if (digipeatedAt !== null) return t('delivery.stop.digipeated');
  return t(transmittedAt !== null ? 'delivery.stop.transmitted' : 'delivery.stop.inTime');
}

interface RetransmitFacts extends Pick<Message, 'state' | 'cancelledAt'> {
  readonly unnumbered: boolean;
  /** A backup brought it back; it has not been sent since. */
  readonly restoredUnsent: boolean;
}

/** What sending a message once more will do. */
export function retransmitDetail(message: RetransmitFacts, t: Translate): string {
  return t(`thread.menu.retransmit.${retransmission(message)}` satisfies MessageKey);
}

function retransmission({ state, unnumbered, cancelledAt, restoredUnsent }: RetransmitFacts) {
  if (state === 'acked' || state === 'rejected') return 'answered';
  if (restoredUnsent) return 'restored';
  if (unnumbered) return (state ?? 'queued') === 'queued' ? 'unnumberedQueued' : 'unnumbered';
  if (cancelledAt !== null) return 'cancelled';
  return state === 'failed' ? 'failed' : 'pending';
}
