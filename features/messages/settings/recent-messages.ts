/*
 * Decides whether to offer the download of earlier messages, and carries it out. Each time the
 * screen gains focus, the engine is asked for the state of the history, and 'declined' turns the
 * offer on. `download` then asks for the messages, and its answer becomes the new state, from
 * which `status` picks the text.
 */
import { useFocusEffect } from 'expo-router';
import { useCallback, useState } from 'react';
import type { HistoryState } from '../../../engine/app-engine';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { trackSettingChanged } from '../../../foundation/reports/analytics';
import type { MessageKey } from '../../../i18n/catalog';

interface RecentMessagesOffer {
  readonly status: MessageKey;
  readonly download: () => void;
}

/**
 * Offers the messages from before this device was set up, once more, to who declined them then. The offer then stays
 * for as long as the screen does, to say what has become of it.
 */
export function useRecentMessages(): RecentMessagesOffer | null {
  const ready = useEngineValue((engine) => engine.ready);
  const historyState = useEngineValue((engine) => engine.historyState);
  const setHistoryWanted = useEngineValue((engine) => engine.setHistoryWanted);
  const missedMessages = useEngineValue(({ config }) => config.missedMessages);
  const [history, setHistory] = useState<HistoryState | null>(null);
  const [offered, setOffered] = useState(false);
  const [busy, setBusy] = useState(false);

  useFocusEffect(
    useCallback(() => {
      // `ready` is among the dependencies, so the question is put once the engine is ready, even
      // if the screen had focus before.
      if (!ready) return;
      // Turned off when the focus goes or the effect runs anew, so that a late answer is ignored.
      let wanted = true;
      const keep = (state: HistoryState | null) => {
        if (!wanted) return;
        setHistory(state);
        if (state === 'declined') setOffered(true);
      };
      detached('settings.historyState', historyState().then(keep));
      return () => {
        wanted = false;
      };
    }, [ready, historyState]),
  );

  // The order matters: a running or finished download is told before the need for missed messages.
  // 'pending' counts as failed only when nothing is running.
  function status(): MessageKey {
    if (busy) return 'messagesSettings.recent.busy';
    if (history === 'done') return 'messagesSettings.recent.done';
    if (!missedMessages) return 'messagesSettings.recent.needsMissed';
    return history === 'pending' ? 'messagesSettings.recent.failed' : 'messagesSettings.recent.detail';
  }

  function download() {
    if (busy || history === 'done' || !missedMessages) return;
    setBusy(true);
    trackSettingChanged('recent_messages', 'download');
    const answer = setHistoryWanted(true)
      .then(setHistory)
      .finally(() => setBusy(false));
    detached('settings.recentMessages', answer);
  }

  return offered ? { status: status(), download } : null;
}
