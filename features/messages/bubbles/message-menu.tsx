/*
 * Builds the sheet of actions for one message. Each entry is written as a condition joined to an
 * action, so one that doesn't apply leaves `false` or null in the list, and these are filtered out
 * before the sheet gets it. Presses that change something call the engine with the message id and
 * hand the promise to `detached` under a name. `copyAction` is exported so that the menu for
 * joined parts can offer the same entry.
 */
import { useEngine } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../../foundation/time/timing';
import { canRetransmit } from '../../../messaging/delivery-status';
import { canWatch, describeWatch, watchFor } from '../../../messaging/watches';
import { isRestoredUnsent, type Message } from '../../../storage';
import { ActionSheet, clipboardAvailable, copyText, type SheetAction } from '../../../ui';
import { retransmitDetail } from '../../delivery/delivery-texts';
import { isToldForNow } from '../../services/for-now';
import { canStopMessage, isUnnumbered } from './message-actions';

interface MessageMenuProps {
  readonly message: Message;
  readonly visible: boolean;
  readonly onClose: () => void;
  /**
   * Left out for messages without a page of their own; the detail entry then goes too.
   */
  readonly openDetail?: () => void;
}

/** What can be done with one message. */
export function MessageMenu({ message, visible, onClose, openDetail }: MessageMenuProps) {
  const t = useT();
  const { registry, heardWatches, stopSending, retry, retryWhenHeard, stopWaitingForHeard, deleteMessage } =
    useEngine();
  const { id, text, direction, peer, state, cancelledAt } = message;
  const isOurs = direction === 'out';
  // Decides between two opposite entries. With a watch the sheet offers to stop waiting, without
  // one it may offer to retry once the peer is heard, so the two don't appear together.
  const watch = watchFor(heardWatches, id);

  // The order here is the order in which the sheet receives the entries. Copying and deleting come
  // last, and deleting is the one entry that has no condition.
  const actions: (SheetAction | false | null)[] = [
    openDetail !== undefined && {
      label: t('thread.menu.detail'),
      detail: t(isOurs ? 'thread.menu.detail.outbound' : 'thread.menu.detail.inbound'),
      onPress: openDetail,
    },
    canStopMessage(message) && {
      label: t('thread.menu.stop'),
      detail: t(message.transmittedAt === null ? 'thread.menu.stop.untransmitted' : 'thread.menu.stop.transmitted'),
      destructive: true,
      onPress: () => detached('thread.stopSending', stopSending(id)),
    },
    isOurs &&
      canRetransmit(message) && {
        label: t('thread.menu.retransmit'),
        detail: retransmitDetail(
          { state, cancelledAt, unnumbered: isUnnumbered(message), restoredUnsent: isRestoredUnsent(message) },
          t,
        ),
        onPress: () => detached('thread.retry', retry(id)),
      },
    !watch &&
      canWatch(message) &&
      !isToldForNow(registry, message) && {
        label: t('thread.menu.retryWhenHeard'),
        detail: t('thread.menu.retryWhenHeard.detail', { peer }),
        onPress: () => detached('thread.retryWhenHeard', retryWhenHeard(id)),
      },
    watch && {
      label: t('thread.menu.stopWaiting'),
      detail: t('thread.menu.stopWaiting.detail', {
        peer: watch.peer,
        count: describeWatch(watch, timeOfDay()).triesLeft,
      }),
      onPress: () => detached('thread.stopWaiting', stopWaitingForHeard(id)),
    },
    copyAction(text, t('thread.menu.copy'), t('thread.menu.copy.detail')),
    {
      label: t('thread.menu.delete'),
      detail: t('thread.menu.delete.detail'),
      destructive: true,
      onPress: () => detached('thread.deleteMessage', deleteMessage(id)),
    },
  ];
  return (
    <ActionSheet
      visible={visible}
      title={t('thread.menu.title')}
      subtitle={text}
      actions={actions.filter((action) => action !== false && action !== null)}
      onClose={onClose}
    />
  );
}

/**
 * Null when there is no clipboard or nothing worth copying: a text of blanks trims to an empty
 * string and gets no entry. The trimming serves the test only, and the text is copied with its
 * blanks.
 */
export function copyAction(text: string, label: string, detail: string): SheetAction | null {
  if (!clipboardAvailable() || text.trim() === '') return null;
  return { label, detail, onPress: () => void copyText(text) };
}
