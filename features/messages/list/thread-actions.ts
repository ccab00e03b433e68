/*
 * Builds the menu entries for a conversation and carries them out through the engine. Muting and
 * archiving act at once, while blocking and deleting first wait for a dialog and end quietly if it
 * is declined. Each press hands its promise to `detached` under a name, since a press handler has
 * nobody to await it.
 */
import type { AppEngine } from '../../../engine/app-engine';
import { detached } from '../../../foundation/detached';
import { t } from '../../../foundation/locale/language';
import type { Thread } from '../../../storage';
import { confirmDialog, type SheetAction } from '../../../ui';
import { deleteConfirmation } from '../conversation/thread-names';

type ThreadOperations = Pick<AppEngine, 'setMuted' | 'setArchived' | 'block' | 'deleteThread' | 'messagesFor'>;

/** What can be done with a whole conversation. */
export function threadActions(
  thread: Thread,
  engine: ThreadOperations,
  { onDeleted }: { readonly onDeleted?: () => void } = {},
): readonly SheetAction[] {
  const { id, kind, peer, muted, archivedAt } = thread;
  const archived = archivedAt !== null;
  // There are two wordings of the detail: a muted bulletin board gets
  // `threadAction.unmute.bulletin`, while a net or a group shares the `direct` one.
  const audience = kind === 'bulletin' ? 'bulletin' : 'direct';
  const mute: SheetAction = {
    label: t(muted ? 'threadAction.unmute' : 'threadAction.mute'),
    detail: t(`threadAction.${muted ? 'unmute' : 'mute'}.${audience}`),
    // The new value is the opposite of what the thread held when the actions were built, so they
    // have to be built again once the thread changes.
    onPress: () => detached('thread.setMuted', engine.setMuted(id, !muted)),
  };
  const archive: SheetAction = {
    label: t(archived ? 'threadAction.unarchive' : 'threadAction.archive'),
    detail: t(archived ? 'threadAction.unarchive.detail' : 'threadAction.archive.detail'),
    onPress: () => detached('thread.setArchived', engine.setArchived(id, !archived)),
  };
  const block: SheetAction = {
    label: t('threadAction.block', { callsign: peer }),
    detail: t('threadAction.block.detail'),
    onPress: () => detached('thread.block', askToBlock(thread, engine)),
  };
  const remove: SheetAction = {
    label: t('threadAction.delete'),
    detail: t('threadAction.delete.detail'),
    destructive: true,
    onPress: () => detached('thread.delete', askToDelete(thread, engine, onDeleted)),
  };
  // Blocking works on callsigns, so it is offered only where the peer is a single station.
  return kind === 'direct' ? [mute, archive, block, remove] : [mute, archive, remove];
}

async function askToBlock(thread: Thread, engine: ThreadOperations): Promise<void> {
  const confirmed = await confirmDialog({
    title: t('threadAction.block.title', { callsign: thread.peer }),
    body: t('threadAction.block.body'),
    cancelText: t('common.cancel'),
    confirmText: t('threadAction.block.confirm'),
    destructive: true,
  });
  if (confirmed) await blockConversation(thread, engine);
}

/** Several SSIDs of a station may write in one conversation, and each is blocked by itself. */
async function blockConversation({ id, peer }: Thread, engine: ThreadOperations): Promise<void> {
  const messages = await engine.messagesFor(id);
  // The set holds the peer itself, even if no message bears it, and drops repeats: N0CALL with
  // messages from -7, -9 and -7 gives three calls. Each waits for the one before.
  for (const callsign of new Set([peer, ...messages.map((message) => message.peer)])) await engine.block(callsign);
}

async function askToDelete(thread: Thread, engine: ThreadOperations, onDeleted?: () => void): Promise<void> {
  const confirmed = await confirmDialog({
    ...deleteConfirmation(thread),
    cancelText: t('common.cancel'),
    confirmText: t('common.delete'),
    destructive: true,
  });
  if (!confirmed) return;
  // Deletion is started, then the caller is told without waiting, so that it can leave the page at
  // once. `onDeleted` therefore means that deletion has begun, not that it has succeeded; awaiting
  // afterwards passes a failure on to `detached`.
  const deleted = engine.deleteThread(thread.id);
  onDeleted?.();
  await deleted;
}
