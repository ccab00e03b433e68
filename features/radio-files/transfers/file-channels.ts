/*
 * Picks the links of a hub that are connected, may transmit and can carry files over local radio,
 * reduced to id and kind.
 */
import { KissTransport } from '../../../links/kiss-transport';
import type { Transport } from '../../../links/transport';
import type { TransportHub } from '../../../links/transport-hub';
import type { FileChannel } from './channel-transfer';

/** The connected radios that files can go over. */
export function fileChannels(hub: TransportHub): readonly FileChannel[] {
  return hub
    .list()
    .filter((link) => isReady(link) && carriesFiles(link))
    .map(({ id, kind }) => ({ id, kind }));
}

export function isReady(link: Transport | undefined): boolean {
  return link?.state === 'connected' && link.capabilities.canTransmit;
}

function carriesFiles(link: Transport): boolean {
  if (!link.capabilities.isLocalRF || link.kind === 'aprs-is' || link.kind === 'replay') return false;
  // A KISS link has to carry link frames as well; links of other classes pass here without that
  // test.
  return !(link instanceof KissTransport) || link.carriesLinkFrames;
}
