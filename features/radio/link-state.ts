import type { LinkStatusRow } from '../../engine/app-engine';
import { silenceLabel } from '../../foundation/locale/format-time';
import { t } from '../../foundation/locale/language';
import { problemText } from '../../foundation/locale/problem-text';
import { isLineStale } from '../../links/receive-health';

/** Even a slow channel brings something within this time, in most places. */
const QUIET_LINK_MS = 600_000;

/**
 * Whether a link carries packets: it does, it does but has long heard nothing, or it doesn't. A server that has fallen
 * silent still counts as connected to the system below, but is already being dialled again.
 */
type LinkHealth = 'up' | 'quiet' | 'stale' | 'down';

export function linkHealth(link: LinkStatusRow): LinkHealth {
  if (isLineStale(link)) return 'stale';
  if (link.state !== 'connected') return 'down';
  return link.silenceMs !== null && link.silenceMs > QUIET_LINK_MS ? 'quiet' : 'up';
}

export function isUp(link: LinkStatusRow): boolean {
  const health = linkHealth(link);
  return health === 'up' || health === 'quiet';
}

/** The device sends, but no packets yet: it may not be in KISS mode, or talk at another speed. */
export function speaksNoKiss(link: LinkStatusRow): boolean {
  return isUp(link) && link.silenceMs === null && link.bytesNotKiss > 0;
}

/** The server takes the login for nobody's, so it throws away what the station sends. */
export function isLoginUnverified({ verified, canTransmit }: LinkStatusRow): boolean {
  return verified === false && canTransmit;
}

/** The text that tells why the server throws away what the station sends; null where it passes it on. */
export function discardText(link: LinkStatusRow) {
  if (isLoginUnverified(link)) return 'transport.loginUnverified.explain';
  return link.callsignTaken && link.canTransmit ? 'transport.callsignTaken.explain' : null;
}

export function linkStateWord(link: LinkStatusRow): string {
  switch (linkHealth(link)) {
    case 'quiet':
      return t('transport.state.quiet');
    case 'stale':
      return t('transport.state.reconnecting');
    case 'up':
    case 'down':
      return t(`transport.state.${link.state}`);
  }
}

/** "ERROR · nothing listens at localhost:8001" */
export function linkStateLine(link: LinkStatusRow): string {
  const word = linkStateWord(link);
  return isUp(link) || !link.error ? word : `${word} · ${problemText(link.error)}`;
}

/** "12 received · 3 sent · last heard 45s ago" */
export function linkCounters(link: LinkStatusRow): string {
  const { framesReceived: received, framesSent: sent, silenceMs, canTransmit } = link;
  const parts = [
    t('transport.counters', { received, sent }),
    silenceMs === null ? '' : t('transport.counters.lastHeard', { age: silenceLabel(silenceMs) }),
    canTransmit ? '' : t('transport.counters.receiveOnly'),
    isLoginUnverified(link) ? t('transport.counters.loginUnverified') : '',
  ];
  return parts.join('');
}
