import { invoke, isDesktop, listen } from '../../foundation/desktop';
import { type DesktopTcpLink, desktopTcpLink, hearTcpLinks } from './desktop-tcp';

/** Where a server of the station listens. */
export interface TcpListener {
  readonly port: number;
  readonly addresses: readonly string[];
  /** Ends its connections as well. */
  close(): Promise<void>;
}

/** Somebody who has connected to it. */
export interface TcpClient extends DesktopTcpLink {
  readonly id: string;
  readonly peer: string;
}

export interface TcpListenOptions {
  readonly port: number;
  /** Only programs on this computer may connect, or those of its network too. */
  readonly reach: 'device' | 'network';
}

export interface TcpServerHandlers {
  onConnect(client: TcpClient): void;
  onData(client: TcpClient, bytes: Uint8Array): void;
  onDisconnect(client: TcpClient, error: string | null): void;
}

/** Only the desktop host can wait for connections: neither a phone nor a browser lets others in. */
export const isTcpServerAvailable = isDesktop;

let lastServer = 0;

export async function listenTcp({ port, reach }: TcpListenOptions, handlers: TcpServerHandlers): Promise<TcpListener> {
  await hearTcpLinks();
  const server = ++lastServer;
  const endAccepting = await listen('tcp-accepted', (payload) => {
    const accepted = payload as { readonly server: number; readonly id: number; readonly peer: string };
    if (accepted.server === server) welcome(accepted.id, accepted.peer, handlers);
  });
  try {
    const opened = await invoke('tcp_listen', { server, port, wholeNetwork: reach === 'network' });
    return {
      ...(opened as Pick<TcpListener, 'port' | 'addresses'>),
      async close() {
        endAccepting();
        await invoke('tcp_end_listening', { server });
      },
    };
  } catch (error) {
    endAccepting();
    throw error;
  }
}

/** The host tells of a connection before it reads from it. */
function welcome(id: number, peer: string, handlers: TcpServerHandlers): void {
  const link = desktopTcpLink(id, {
    data: (bytes) => handlers.onData(client, bytes),
    closed: (error) => handlers.onDisconnect(client, error),
  });
  const client: TcpClient = { ...link, id: String(id), peer };
  handlers.onConnect(client);
}

/** The addresses by which other computers of the network reach this one. */
export async function localAddresses(): Promise<readonly string[]> {
  return isTcpServerAvailable() ? ((await invoke('local_addresses')) as readonly string[]) : [];
}
