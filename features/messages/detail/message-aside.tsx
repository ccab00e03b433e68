import { useRouter } from 'expo-router';
import { useCallback, useState } from 'react';
import { useAside, useAsideRoom } from '../../../ui';
import { StationPage } from '../../stations/page/station-page';
import { usePeerStation } from '../conversation/peer-station';
import type { ConversationState } from '../conversation/use-conversation';
import { MessageDetailPage } from './message-detail-page';

/**
 * Shows the station that is written to beside its conversation, where there is room. Answers how to open a message in
 * full: in that same place, or in place of the conversation.
 */
export function useConversationAside(state: ConversationState): (messageId: string) => void {
  const { conversation, addressee } = state;
  const thread = conversation.id;
  const router = useRouter();
  const hasRoom = useAsideRoom();
  const heard = usePeerStation(state);
  const [message, setMessage] = useState<string | null>(null);
  const station = conversation.kind === 'direct' ? (heard?.callsign ?? addressee) : null;
  useAside(message ? `message:${message}` : station && `station:${station}`, () =>
    message ? (
      <MessageDetailPage key={message} id={message} onClose={() => setMessage(null)} />
    ) : (
      station && <StationPage callsign={station} beside={`/thread/${encodeURIComponent(thread)}`} />
    ),
  );
  return useCallback(
    (messageId) => {
      if (hasRoom) setMessage(messageId);
      else router.push({ pathname: '/message/[id]', params: { id: messageId, thread } });
    },
    [hasRoom, router, thread],
  );
}
