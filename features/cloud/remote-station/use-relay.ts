import { useEffect, useState } from 'react';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { RELAY_MAX_AGE_MS } from '../../../messaging/relay-ids';
import type { Message } from '../../../storage';
import { useNow } from '../../../ui';
import { relayView } from './holder-views';
import { type RelayWords, relayWords } from './holder-words';

const PENDING_MS = 3000;
const RELAY_CLOCK_MS = 15_000;

export interface Relay extends RelayWords {
  /** Nobody sends it any more, unless the user does. */
  readonly expired: boolean;
}

/** What becomes of a message that was left to the device that holds the station; null for any other message. */
export function useRelay(message: Pick<Message, 'id' | 'direction' | 'origin' | 'createdAt'> | null): Relay | null {
  const t = useT();
  const relayed = message?.direction === 'out' && message.origin === 'relay' ? message : null;
  const now = useNow(relayed !== null, RELAY_CLOCK_MS);
  const expired = relayed !== null && now - relayed.createdAt > RELAY_MAX_AGE_MS;
  const pending = useRelayPending(relayed && !expired ? relayed.id : null);
  // One look at the engine, since every message of a conversation asks.
  const station = useEngineValue(({ lease, leaseHolder }) => (relayed ? { lease, leaseHolder } : null));
  if (!relayed || !station) return null;
  const { id, createdAt } = relayed;
  const view = relayView({ id, createdAt, now, pending, lease: station.lease });
  return { ...relayWords(view, station.leaseHolder, now, t), expired };
}

/** Whether a message still waits to reach the account, from which the other device takes it. */
export function useRelayPending(messageId: string | null): boolean {
  const relayPending = useEngineValue((engine) => engine.relayPending);
  const [arrived, setArrived] = useState<string | null>(null);
  useEffect(() => {
    if (messageId === null) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let wanted = true;
    const ask = () => {
      const answered = relayPending([messageId]).then((waiting) => {
        if (!wanted) return;
        if (waiting.has(messageId)) timer = setTimeout(ask, PENDING_MS);
        else setArrived(messageId);
      });
      detached('remote.relayPending', answered);
    };
    ask();
    return () => {
      wanted = false;
      clearTimeout(timer);
    };
  }, [messageId, relayPending]);
  return messageId !== null && arrived !== messageId;
}
