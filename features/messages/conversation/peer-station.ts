import { useStationsValue } from '../../../engine/use-engine';
import { baseCallsign } from '../../../messaging/thread-routes';
import type { Station, ThreadKind } from '../../../storage';
import type { ConversationState } from './use-conversation';

const WITH_STATIONS: ReadonlySet<ThreadKind> = new Set(['direct', 'service', 'packet']);

/** The station that is written to, or another SSID of it that was heard where the conversation joins them. */
export function usePeerStation({ conversation, addressee, targets }: ConversationState): Station | null {
  const isStation = WITH_STATIONS.has(conversation.kind);
  return useStationsValue(({ stations }) => {
    if (!isStation || !addressee) return null;
    const exact = stations.find(({ callsign }) => callsign === addressee);
    if (exact || targets === null) return exact ?? null;
    const base = baseCallsign(addressee);
    return stations.find(({ callsign }) => callsign.startsWith(base) && baseCallsign(callsign) === base) ?? null;
  });
}
