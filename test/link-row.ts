/*
 * Builds a link's status row from defaults; `link` is spread last, so whatever a test passes
 * replaces them.
 */
import type { LinkStatusRow } from '../engine/app-engine';
import { NOTHING_COUNTED } from '../engine/links/link-status';

/** A running link, silent so far. */
export function linkRow(link: Partial<LinkStatusRow>): LinkStatusRow {
  return {
    ...NOTHING_COUNTED,
    id: 'ch-1',
    kind: 'kiss-tcp',
    state: 'connected',
    error: null,
    errorCode: null,
    isLocalRF: true,
    canTransmit: true,
    ...link,
  };
}
