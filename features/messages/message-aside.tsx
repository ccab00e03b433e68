import { useRouter } from 'expo-router';
import { useCallback, useState } from 'react';
import { useAside, useAsideRoom } from '../../ui';
import { MessageDetailPage } from './message-detail-page';

/** Opens a message in full: beside its conversation, or in its place where there is no room. */
export function useMessageOpener(thread: string): (messageId: string) => void {
  const router = useRouter();
  const hasRoom = useAsideRoom();
  const [open, setOpen] = useState<string | null>(null);
  useAside(
    open && `message:${open}`,
    () => open && <MessageDetailPage key={open} id={open} onClose={() => setOpen(null)} />,
  );
  return useCallback(
    (messageId) => {
      if (hasRoom) setOpen(messageId);
      else router.push({ pathname: '/message/[id]', params: { id: messageId, thread } });
    },
    [hasRoom, router, thread],
  );
}
