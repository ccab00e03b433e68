import { bytesToBase64 } from '../../foundation/base64';
import { invoke } from '../../foundation/desktop';
import type { ByteStream } from './byte-stream';
import { connectionStream } from './connection-stream';
import { type HostLinkHandlers, HostLinks } from './desktop-links';
import { type HostPort, hostAddress, TCP_CONNECT_MS } from './tcp';

export interface DesktopTcpLink {
  write(bytes: Uint8Array): Promise<void>;
  pause(isPaused: boolean): void;
  close(): void;
}

const CONNECT_MS = 8000;

const tcpLinks = new HostLinks('tcp');

/** Completes when the computer is connected. */
export async function openDesktopTcp(
  host: string,
  port: number,
  handlers: HostLinkHandlers,
  timeoutMs = CONNECT_MS,
): Promise<DesktopTcpLink> {
  await hearTcpLinks();
  return desktopTcpLink((await invoke('tcp_connect', { host, port, timeoutMs })) as number, handlers);
}

/** To be waited for before a connection is made or let in, so that nothing it says is missed. */
export function hearTcpLinks(): Promise<void> {
  return tcpLinks.listen();
}

/** A connection that the host holds under this id. */
export function desktopTcpLink(id: number, handlers: HostLinkHandlers): DesktopTcpLink {
  let isOpen = true;
  tcpLinks.claim(id, {
    data: (bytes) => {
      if (isOpen) handlers.data(bytes);
    },
    closed: (error) => {
      if (isOpen) handlers.closed(error);
      isOpen = false;
    },
  });
  return {
    async write(bytes) {
      if (!isOpen) throw new Error('TCP socket is not open');
      await invoke('tcp_write', { id, data: bytesToBase64(bytes) });
    },
    pause(isPaused) {
      if (isOpen) tell('tcp_pause', { id, isPaused });
    },
    close() {
      if (!isOpen) return;
      isOpen = false;
      tell('tcp_close', { id });
    },
  };
}

function tell(command: string, args: Record<string, unknown>): void {
  invoke(command, args).catch(() => {
    // The socket is gone already.
  });
}

/** A TCP connection of the computer. The label names it where a write comes too late: "KISS", "APRS-IS". */
export function createDesktopTcpStream({ host, port }: HostPort, label = 'KISS'): ByteStream {
  return connectionStream(
    (events) =>
      openDesktopTcp(
        hostAddress(host),
        port,
        { data: events.data, closed: (error) => events.closed(error === null ? undefined : new Error(error)) },
        TCP_CONNECT_MS,
      ),
    `${label} socket is not open`,
  );
}
