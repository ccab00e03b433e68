import type { LinkStatusRow } from '../../engine/app-engine';
import { useLinkStatus } from '../../engine/use-engine';

/** The running link of a channel; a channel that is off has none. */
export function useLink(channelId: string): LinkStatusRow | undefined {
  return useLinkStatus().transports.find(({ id }) => id === channelId);
}
