import { getLanguage, type LanguageCode, t, translate } from '../../../foundation/locale/language';
import { appThreadLabel } from '../../../messaging/app-mail';
import { appMailThread, type Thread } from '../../../storage';
import { serviceIdForGroup } from '../../services/group-service';
import type { ServiceManifest } from '../../services/manifest';
import type { Conversation } from './conversation';

type NamedThread = Pick<Thread, 'id' | 'kind' | 'displayName' | 'peer'>;

/** How a conversation is titled. */
export function threadName(thread: Omit<NamedThread, 'kind'>): string {
  const makers = appMailThread(thread.id);
  return givenName(thread) ?? (makers ? appThreadLabel(makers) : thread.peer);
}

/** How the room of a net is titled. */
export function netName(
  group: string,
  services: readonly ServiceManifest[],
  thread: Pick<Thread, 'displayName' | 'peer'> | null = null,
): string {
  const id = serviceIdForGroup(services, group);
  return (thread && givenName(thread)) ?? services.find((service) => service.id === id)?.name ?? `#${group}`;
}

/** How a conversation is called in the list, where boards and rooms stand among the stations. */
export function listedName(thread: NamedThread, services: readonly ServiceManifest[]): string {
  const { kind, peer } = thread;
  if (kind === 'net') return netName(peer, services, thread);
  if (kind !== 'bulletin') return threadName(thread);
  const given = givenName(thread);
  // Boards are stored under their English names, which nobody gave them.
  return given === null || given === boardName('en', peer) ? boardName(getLanguage(), peer) : given;
}

function boardName(language: LanguageCode, group: string): string {
  return group === 'general'
    ? translate(language, 'thread.header.bulletins')
    : translate(language, 'thread.header.bulletinsGroup', { group });
}

/** The same for one that is open, and may have no record yet. */
export function conversationName({ id, kind, peer, thread }: Conversation): string {
  return listedName({ id, kind, peer, displayName: thread?.displayName ?? null }, []);
}

/** What is asked before a conversation is deleted. */
export function deleteConfirmation(thread: NamedThread): { readonly title: string; readonly body: string } {
  const { id, kind, peer } = thread;
  const body = t(appMailThread(id) ? 'threadAction.delete.body.app' : 'threadAction.delete.body');
  if (kind !== 'bulletin') return { title: t('threadAction.delete.title', { name: threadName(thread) }), body };
  const title =
    peer === 'general'
      ? t('threadAction.delete.title.bulletins')
      : t('threadAction.delete.title.bulletinsGroup', { group: peer });
  return { title, body };
}

/** A conversation that came from another of the operator's devices may be named after its peer, which is no name. */
function givenName({ displayName, peer }: Pick<Thread, 'displayName' | 'peer'>): string | null {
  return displayName && displayName !== peer ? displayName : null;
}
