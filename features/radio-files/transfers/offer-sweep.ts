import { offerLapsed } from '../pacsat/radio-transfer';
import type { ChannelTransfer } from './channel-transfer';

/** The ids of the offers that can still be accepted. */
export function openOfferIds(rows: readonly ChannelTransfer[], now: number): ReadonlySet<string> {
  const offers = rows.map(({ transfer }) => transfer).filter(({ state }) => state === 'offered');
  return new Set(offers.filter((offer) => !offerLapsed(offer, now)).map(({ id }) => id));
}

/** The offers whose notification has to go. They leave the set of those that have one. */
export function offersToDismiss(
  notified: Set<string>,
  rows: readonly ChannelTransfer[],
  now: number,
): readonly string[] {
  if (notified.size === 0) return [];
  const open = openOfferIds(rows, now);
  const over = [...notified].filter((id) => !open.has(id));
  for (const id of over) notified.delete(id);
  return over;
}
