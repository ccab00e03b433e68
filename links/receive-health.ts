import { t } from '../foundation/locale/language';
import type { TransportKind, TransportState } from './transport';

/** An APRS-IS server that is silent this long is gone: even an idle one sends a line every 20 seconds. */
const IS_STALE_MS = 120_000;

/** The shortest reception gap that is recorded. */
export const MIN_GAP_MS = 60_000;

export type ReceiveHealth = 'live' | 'stale' | 'reconnecting' | 'offline';

/** What of a link's status tells whether the station hears anything. */
export interface ReceivingLink {
  readonly kind: TransportKind;
  readonly state: TransportState;
  /** How long an APRS-IS line has been silent; null for other links. */
  readonly lineSilenceMs: number | null;
}

export function isLineStale({ kind, state, lineSilenceMs }: ReceivingLink): boolean {
  return kind === 'aprs-is' && state === 'connected' && lineSilenceMs !== null && lineSilenceMs > IS_STALE_MS;
}

/** The best that can be said of any link. */
export function receiveHealth(links: readonly ReceivingLink[]): ReceiveHealth {
  const connected = links.filter((link) => link.state === 'connected');
  if (connected.some((link) => !isLineStale(link))) return 'live';
  if (connected.length > 0) return 'stale';
  const isTrying = ({ state }: ReceivingLink) =>
    state === 'connecting' || state === 'reconnecting' || state === 'error';
  return links.some(isTrying) ? 'reconnecting' : 'offline';
}

/** Why nothing was heard for a while, or null for a reason that has no text. */
export function gapReasonLabel(reason: string): string | null {
  switch (reason) {
    case 'background':
    case 'stale':
    case 'offline':
      return t(`reception.gap.${reason}`);
    default:
      return null;
  }
}
