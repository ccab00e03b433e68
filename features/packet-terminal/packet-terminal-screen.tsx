/*
 * Picks one of three views from two ids held in state: a session, a kept transcript, or the form
 * that starts a call. Both ids are looked up in the engine's packet state, so an entry that
 * vanishes there brings the form back. A session wins if both are found.
 */
import { useFocusEffect } from 'expo-router';
import { useCallback, useState } from 'react';
import { useEngineValue } from '../../engine/use-engine';
import { onHardwareBack } from '../../ui';
import { CallForm } from './call-form';
import { KeptView } from './kept-view';
import { SessionView } from './session-view';

/** Connected mode: the way to other stations, and what is said with them, line by line. */
export function PacketTerminalScreen() {
  const [sessionId, setSessionId] = useState<number | null>(null);
  const [keptId, setKeptId] = useState<string | null>(null);
  const session = useEngineValue(({ packet }) => packet.sessions.find(({ id, chat }) => id === sessionId && !chat));
  const kept = useEngineValue(({ packet }) => packet.transcripts.find(({ id }) => id === keptId));

  const toMain = useCallback(() => {
    setSessionId(null);
    setKeptId(null);
  }, []);
  const isInside = session !== undefined || kept !== undefined;
  // Registered only while a view is open, so on the form the back press is left to other handlers.
  useFocusEffect(
    useCallback(() => {
      if (!isInside) return;
      return onHardwareBack(() => {
        toMain();
        return true;
      });
    }, [isInside, toMain]),
  );

  if (session) return <SessionView key={session.id} session={session} onOpenSession={setSessionId} onBack={toMain} />;
  if (kept) return <KeptView transcript={kept} onBack={toMain} />;
  return <CallForm onOpenSession={setSessionId} onOpenKept={setKeptId} />;
}
