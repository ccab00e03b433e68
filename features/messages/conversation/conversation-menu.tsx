/*
 * Gathers what can be done with the open conversation into one action sheet. Several hooks and
 * helpers each contribute a list, which is empty where it doesn't apply, and the lists are joined
 * in a fixed order. Actions that change the thread work through operations taken from the engine,
 * while others navigate to another screen or call back to the header. The sheet's visibility
 * belongs to the caller.
 */
import { useRouter } from 'expo-router';
import { activeExtraIdentities, mergesThreads } from '../../../config/identities';
import type { LongMessageDecision } from '../../../config/message-settings';
import { parseCallsign } from '../../../core';
import { useEngineValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import { useFeatureFlag } from '../../../foundation/remote/feature-flags';
import type { MessageKey } from '../../../i18n/catalog';
import { directThreadId, type Thread } from '../../../storage';
import { ActionSheet, goBack, type SheetAction } from '../../../ui';
import { threadActions } from '../list/thread-actions';
import { useServiceActions } from './conversation-services';
import { useSmsNaming } from './sms-naming';
import { threadName } from './thread-names';
import type { ConversationState } from './use-conversation';

interface ConversationMenuProps {
  readonly state: ConversationState;
  readonly thread: Thread;
  readonly visible: boolean;
  readonly onClose: () => void;
  readonly onLongMessages: () => void;
}

/**
 * Typed over every reason of the decision, so a reason added there doesn't compile until it has a
 * text here.
 */
const LONG_MESSAGES: Readonly<Record<LongMessageDecision['reason'], MessageKey>> = {
  'station-on': 'thread.menu.long.stationOn',
  'station-off': 'thread.menu.long.stationOff',
  always: 'thread.menu.long.always',
  heard: 'thread.menu.long.heard',
  'not-heard': 'thread.menu.long.notHeard',
  off: 'thread.menu.long.off',
};

/** What can be done with the conversation that is open. */
export function ConversationMenu({ state, thread, visible, onClose, onLongMessages }: ConversationMenuProps) {
  const t = useT();
  // Takes just the operations from the engine that threadActions is given below.
  const operations = useEngineValue(({ setMuted, setArchived, block, deleteThread, messagesFor }) => ({
    setMuted,
    setArchived,
    block,
    deleteThread,
    messagesFor,
  }));
  // Naming brings actions for the list and also sheets of its own. Those are rendered beside the
  // action sheet, not inside it, so they don't depend on its content.
  const naming = useSmsNaming(thread);
  const { addressee, longMessages, packet } = state;
  // Three of these lists come from hooks, so they have to be called on each render. Putting one
  // behind a condition would break the hook order; each hook decides for itself to return nothing.
  const actions: SheetAction[] = [
    ...(packet?.actions ?? []),
    ...naming.actions,
    ...useServiceActions(thread),
    ...useMessageAs(state, thread),
    ...useSendFile(addressee, thread),
    ...(longMessages
      ? [
          {
            label: t('thread.menu.long', { callsign: addressee }),
            detail: t(LONG_MESSAGES[longMessages.reason]),
            onPress: onLongMessages,
          },
        ]
      : []),
    ...threadActions(thread, operations, { onDeleted: goBack }),
  ];
  return (
    <>
      <ActionSheet
        visible={visible}
        title={threadName(thread)}
        subtitle={thread.archivedAt === null ? undefined : t('thread.archived')}
        actions={actions}
        onClose={onClose}
      />
      {naming.sheets}
    </>
  );
}

/** The conversations with the same station under the operator's other callsigns. */
function useMessageAs({ conversation, addressee }: ConversationState, { kind, peer }: Thread): readonly SheetAction[] {
  const t = useT();
  const router = useRouter();
  const config = useEngineValue((engine) => engine.config);
  const station = parseCallsign(peer);
  // Offered only from a direct conversation that isn't kept apart for an identity, and only if its
  // peer parses as a callsign. The check follows the hooks, which must run in any case.
  if (kind !== 'direct' || conversation.own !== null || !station) return [];
  return activeExtraIdentities(config).flatMap(({ callsign }) => {
    const identity = parseCallsign(callsign);
    // An identity that merges its threads has no separate conversation to open. The empty list
    // makes flatMap leave it out.
    if (!identity || mergesThreads(config, callsign)) return [];
    // The id is built from the peer, so a differing callsign to write to has to travel separately:
    // peer Q1ABC with addressee Q1ABC-7 adds to: Q1ABC-7. When both are equal, spreading false
    // adds no key.
    const params = { id: directThreadId(station, identity), ...(addressee !== peer && { to: addressee }) };
    return {
      label: t('thread.menu.messageAs', { callsign }),
      onPress: () => router.push({ pathname: '/thread/[id]', params }),
    };
  });
}

function useSendFile(addressee: string, { kind }: Thread): readonly SheetAction[] {
  const t = useT();
  const router = useRouter();
  const filesOn = useFeatureFlag('files');
  // The addressee is checked, not the peer, because it is the addressee that is handed to the
  // files screen.
  if (!filesOn || kind !== 'direct' || !parseCallsign(addressee)) return [];
  return [
    {
      label: t('thread.menu.sendFile'),
      detail: t('thread.menu.sendFile.detail', { callsign: addressee }),
      onPress: () => router.push({ pathname: '/files', params: { to: addressee } }),
    },
  ];
}
