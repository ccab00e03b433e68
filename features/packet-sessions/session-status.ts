import type { MessageParams } from '../../foundation/locale/language';
import type { MessageKey } from '../../i18n/catalog';
import type { PacketSession } from './packet-session';

/** A text of the catalogs with its values. */
export interface KeyedText {
  readonly key: MessageKey;
  readonly values?: MessageParams;
}

/** How a session stands, in one line. */
export function packetStatus({ remote, status, incoming, gone, lines }: PacketSession): KeyedText {
  const { state, retry, retries, peerBusy, unacked, queued } = status;
  switch (state) {
    case 'connecting':
      return { key: 'packetTerminal.state.connecting', values: { remote, try: retry + 1, tries: retries + 1 } };
    case 'recovery':
      // Who was just answered still has to show that it is there.
      return incoming && !lines.some((line) => line.from === 'note' && line.note === 'connected')
        ? { key: 'packetTerminal.state.answering', values: { remote } }
        : { key: 'packetTerminal.state.recovery', values: { remote, try: retry, tries: retries } };
    case 'disconnecting':
      return { key: 'packetTerminal.state.disconnecting', values: { remote } };
    case 'disconnected':
      return gone
        ? { key: 'packetTerminal.state.gone', values: { remote } }
        : { key: 'packetTerminal.state.ended', values: {} };
    case 'connected':
      if (peerBusy) return { key: 'packetTerminal.state.busy', values: { remote } };
      return unacked > 0 || queued > 0
        ? { key: 'packetTerminal.state.waiting', values: { remote } }
        : { key: 'packetTerminal.state.connected', values: { remote } };
  }
}

/** Whether lines can be sent, or will be once the other station has answered. */
export function packetSessionLive({ status }: Pick<PacketSession, 'status'>): boolean {
  return status.state !== 'disconnected' && status.state !== 'disconnecting';
}
