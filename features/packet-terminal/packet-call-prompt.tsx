import { useEffect, useRef, useState } from 'react';
import { View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import { hapticTap, hapticWarning, Sheet, useAnnounce } from '../../ui';
import { RingingCall } from './ringing-call';

/** Says over any screen that a station is calling. Mounted once. */
export function PacketCallPrompt() {
  const t = useT();
  const calls = useEngineValue(({ packet }) => packet.calls);
  // Closing the sheet leaves the call ringing; the packet terminal still shows it.
  const [closed, setClosed] = useState<readonly number[]>([]);
  const call = calls.find(({ id }) => !closed.includes(id));
  const callId = call?.id;
  // It stays in the sheet while that goes down.
  const last = useRef(call);
  last.current = call ?? last.current;
  const title = call && t('packetCall.title', { remote: call.remote });
  useAnnounce(title);

  useEffect(() => {
    if (callId !== undefined) hapticWarning();
  }, [callId]);
  useEffect(() => {
    setClosed((ids) => ids.filter((id) => calls.some((ringing) => ringing.id === id)));
  }, [calls]);

  return (
    <Sheet
      visible={call !== undefined}
      label={title}
      dismissOnSwipeDown
      onClose={() => callId !== undefined && setClosed((ids) => [...ids, callId])}
    >
      <View style={styles.content}>{last.current && <RingingCall call={last.current} onChosen={hapticTap} />}</View>
    </Sheet>
  );
}

const styles = { content: { gap: 12, paddingHorizontal: 18, paddingTop: 10, paddingBottom: 6 } } as const;
