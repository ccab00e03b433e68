import { useMemo } from 'react';
import { type OwnThreadReply, ownThreadReply, type SendAsChoices, sendAsChoices } from '../../../config/identities';
import { useEngineValue } from '../../../engine/use-engine';
import { replySendAs, type SendAs } from '../../../messaging/thread-routes';
import type { ConversationState } from '../conversation/use-conversation';

/** As whom a message typed in a conversation goes out. */
export interface ConversationSendAs extends SendAs {
  /** More than one where there is something to choose. */
  readonly choices: readonly string[];
  /** In a conversation that is kept apart for one identity: how replies go out there. */
  readonly ownReply: OwnThreadReply | null;
}

const NO_CHOICES: SendAsChoices = { choices: [], preferred: '' };

export function useSendAs({ conversation, messages, sendAs }: ConversationState): ConversationSendAs {
  const { kind, own } = conversation;
  const ready = useEngineValue((engine) => engine.ready);
  const identities = useEngineValue(({ config: { callsign, extraIdentities } }) => ({ callsign, extraIdentities }));
  return useMemo(() => {
    const ownReply = own !== null && ready ? ownThreadReply(identities, own) : null;
    const replyAs = kind === 'direct' && own === null ? sendAsChoices(identities, messages ?? []) : NO_CHOICES;
    const reply = replySendAs({ own, ownReply, replyAs: replyAs.choices.length > 0 ? replyAs : null, picked: sendAs });
    return { ...reply, choices: replyAs.choices, ownReply };
  }, [kind, own, ready, identities, messages, sendAs]);
}
