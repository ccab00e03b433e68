import type { AppConfig } from '../../config/app-config';
import type { LinkStatusRow } from '../../engine/app-engine';

/** Whether the user has to be told that nothing can come in or go out. */
export function shouldShowNoLinkNotice(
  { onboardingCompleted, channels }: Pick<AppConfig, 'onboardingCompleted' | 'channels'>,
  links: readonly Pick<LinkStatusRow, 'state'>[],
): boolean {
  // A server that can't be reached is no surprise on the road, and is dialled again and again.
  const hasInternet = channels.some(({ type, enabled }) => type === 'aprs-is' && enabled);
  return onboardingCompleted && !hasInternet && !links.some(({ state }) => state === 'connected');
}

/** A channel that is on may be about to connect. */
export function noLinkNoticeWaits({ channels }: Pick<AppConfig, 'channels'>): boolean {
  return channels.some(({ enabled }) => enabled);
}
