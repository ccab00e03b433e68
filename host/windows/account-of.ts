import { existsSync, readFileSync } from 'node:fs';
import type { Socket } from 'node:net';

/** Programs may reach an IPv4 address with a socket of either kind. */
const CONNECTIONS = ['/proc/net/tcp', '/proc/net/tcp6'];

/** Whether this system tells whose connections are. */
export function tellsAccounts(): boolean {
  return existsSync(CONNECTIONS[0]!);
}

/** The account of the program at the other end of a connection within this machine; null when the system doesn't say. */
export function accountOf({ remotePort = 0, localPort = 0 }: Socket): number | null {
  const address = (port: number) => `0100007F:${port.toString(16).toUpperCase().padStart(4, '0')}`;
  const between = new RegExp(`${address(remotePort)} [0-9A-F]*${address(localPort)} (?:\\S+ +){4}(\\d+) `);
  for (const table of CONNECTIONS.filter((path) => existsSync(path))) {
    const [, account] = between.exec(readFileSync(table, 'latin1')) ?? [];
    if (account !== undefined) return Number(account);
  }
  return null;
}
