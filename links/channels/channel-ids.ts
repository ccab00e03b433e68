import { textsOf } from '../../foundation/state/stored-values';
import { type Channel, channelById } from './channel';

/**
 * The stored ids that name a channel, switched on or off, each once. Where none of the channels is left, they stay
 * named: an empty list would mean every other one, which is what the user ruled out.
 */
export function channelIdsOf(stored: unknown, channels: readonly Channel[]): readonly string[] {
  const named = [...new Set(textsOf(stored))];
  const known = named.filter((id) => channelById(channels, id) !== null);
  return known.length > 0 ? known : named;
}

/** Settings name the channels they hold for; none named means every one. */
export function namesChannel(ids: readonly string[], id: string): boolean {
  return ids.length === 0 || ids.includes(id);
}

/** Whether all channels that a setting names have been removed, so that it has none. */
export function namesOnlyGone(ids: readonly string[], channels: readonly Channel[]): boolean {
  return ids.length > 0 && ids.every((id) => channelById(channels, id) === null);
}
