import { textsOf } from '../foundation/stored-values';
import { type Channel, channelById } from './channel';

/** The stored ids that name a channel, switched on or off, each once. */
export function channelIdsOf(stored: unknown, channels: readonly Channel[]): readonly string[] {
  return [...new Set(textsOf(stored))].filter((id) => channelById(channels, id) !== null);
}

/**
 * The same for what is sent. Where none of the channels is left, they stay named: an empty list would send on every
 * other one, which is what the user ruled out.
 */
export function sendingChannelIdsOf(stored: unknown, channels: readonly Channel[]): readonly string[] {
  const known = channelIdsOf(stored, channels);
  return known.length > 0 ? known : [...new Set(textsOf(stored))];
}

/** Settings name the channels they hold for; none named means every one. */
export function namesChannel(ids: readonly string[], id: string): boolean {
  return ids.length === 0 || ids.includes(id);
}

/** Whether all channels that a setting names have been removed, so that nothing goes out by it. */
export function namesOnlyGone(ids: readonly string[], channels: readonly Channel[]): boolean {
  return ids.length > 0 && ids.every((id) => channelById(channels, id) === null);
}
