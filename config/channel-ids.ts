import { textsOf } from '../foundation/stored-values';
import type { Channel } from '../links/channel';

/** The stored ids that name a channel, switched on or off, each once. */
export function channelIdsOf(stored: unknown, channels: readonly Channel[]): readonly string[] {
  return [...new Set(textsOf(stored))].filter((id) => channels.some((channel) => channel.id === id));
}

/** Settings name the channels they hold for; none named means every one. */
export function namesChannel(ids: readonly string[], id: string): boolean {
  return ids.length === 0 || ids.includes(id);
}
