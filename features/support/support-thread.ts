import { type Href, router } from 'expo-router';
import type { AppEngine } from '../../engine/app-engine';
import { detached } from '../../foundation/detached';

/** Opens the conversation with the makers' support, which the station may have to begin first. */
export function openSupportThread(
  { openAppThread }: Pick<AppEngine, 'openAppThread'>,
  go: (href: Href) => void = (href) => router.push(href),
): void {
  const opened = openAppThread('support').then((id) => go(`/thread/${encodeURIComponent(id)}`));
  detached('support.open', opened);
}
