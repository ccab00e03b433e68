import { type Message, splitCallsign } from '../../../storage';

/** The service that holds messages for stations which are off the air, and the destination call of what it passes on. */
const QRX_CALL = 'QRX';
const QRX_TOCALL = 'APQRX';

/** Whether QRX held the message and delivered it later. What QRX writes itself is a message like any other. */
export function relayedByQrx({ direction, tocall, peer }: Pick<Message, 'direction' | 'tocall' | 'peer'>): boolean {
  const sender = splitCallsign(peer.trim()).call;
  return direction === 'in' && tocall?.toUpperCase() === QRX_TOCALL && sender !== QRX_CALL;
}
