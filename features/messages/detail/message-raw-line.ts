import { decodeWireText } from '../../../core';
import { type Message, type StoredPacket, wireTextFor } from '../../../storage';

/** The packet of a message as one line. Where the log no longer holds what was sent, the line that it would be now. */
export function messageRawLine(
  message: Pick<Message, 'direction' | 'threadId' | 'own' | 'peer' | 'text' | 'wireId'>,
  packet: Pick<StoredPacket, 'raw'> | null,
  { tocall, path }: { readonly tocall: string; readonly path: readonly string[] },
): string | null {
  if (packet) return decodeWireText(packet.raw);
  const { direction, own, peer, wireId } = message;
  if (direction === 'in') return null;
  const number = wireId === null ? '' : `{${wireId}`;
  return `${own}>${[tocall, ...path].join(',')}::${peer.padEnd(9)}:${wireTextFor(message)}${number}`;
}
