/*
 * Builds the titles of conversations and net rooms, and the question put before a conversation is
 * deleted. Each title runs through a chain of fallbacks that begins with the stored display name.
 * Except for bulletins, the deletion question reuses the conversation title, so both name it
 * alike.
 */
import type { ServiceManifest } from '../../engine/features/services';
import { t } from '../../foundation/language';
import { appThreadLabel } from '../../messaging/app-mail';
import { appMailThread, type Thread } from '../../storage';
import { serviceIdForGroup } from '../nets/group-service';

type NamedThread = Pick<Thread, 'id' | 'displayName' | 'peer'>;

/** How a conversation is titled. */
export function threadName({ id, displayName, peer }: NamedThread): string {
  const makers = appMailThread(id);
  // An empty display name falls through too, because the test is `||` and not `??`.
  return displayName || (makers ? appThreadLabel(makers) : peer);
}

/** How the room of a net is titled. */
export function netName(
  group: string,
  services: readonly ServiceManifest[],
  thread: Pick<Thread, 'displayName'> | null = null,
): string {
  const id = serviceIdForGroup(services, group);
  // With no stored name and no matching service, the group SCOUTS is titled "#SCOUTS".
  return thread?.displayName || services.find((service) => service.id === id)?.name || `#${group}`;
}

/** What is asked before a conversation is deleted. */
export function deleteConfirmation(thread: NamedThread & Pick<Thread, 'kind'>): {
  readonly title: string;
  readonly body: string;
} {
  const { id, kind, peer } = thread;
  const body = t(appMailThread(id) ? 'threadAction.delete.body.app' : 'threadAction.delete.body');
  // Bulletins are titled by their peer, so threadName has no part in their question.
  if (kind !== 'bulletin') return { title: t('threadAction.delete.title', { name: threadName(thread) }), body };
  const title =
    peer === 'general'
      ? t('threadAction.delete.title.bulletins')
      : t('threadAction.delete.title.bulletinsGroup', { group: peer });
  return { title, body };
}
