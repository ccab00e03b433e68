import { readFile } from 'node:fs/promises';
import type { Socket } from 'node:net';

export const NO_ANSWER = 'The other side does not answer.';

const LOOK_MS = 20_000;
/** After so many looks without any progress the other side is gone. */
const MOST_IN_VAIN = 3;

interface Delivery {
  /** How many bytes the other side had confirmed when it was last looked at. */
  readonly arrived: number;
  readonly looksInVain: number;
}

/**
 * Ends connections whose other side has gone without a word, such as a TNC that was switched off. The system's own
 * questions after it stop as soon as something is written, and then Linux tries to deliver that for a quarter of an
 * hour, which Node.js can't change. Other systems give up far sooner, and have no such tables.
 */
export class DeliveryWatch {
  private readonly readTables: () => Promise<string>;
  private readonly deliveries = new Map<Socket, Delivery>();

  constructor(readTables = tablesOfSystem) {
    this.readTables = readTables;
  }

  /** Something was written to the socket: looks after it until it has arrived. */
  follow(socket: Socket): void {
    if (this.deliveries.size === 0) this.lookLater();
    if (!this.deliveries.has(socket)) this.deliveries.set(socket, { arrived: 0, looksInVain: 0 });
  }

  private lookLater(): void {
    setTimeout(() => void this.look(), LOOK_MS);
  }

  private async look(): Promise<void> {
    const connections = connectionsIn(await this.readTables());
    for (const [socket, before] of this.deliveries) {
      const { unconfirmed, tries } = connections.get(`${socket.localPort}:${socket.remotePort}`) ?? DELIVERED;
      const arrived = socket.bytesWritten - unconfirmed;
      // Without a try in vain the other side is there, and just doesn't read at the moment.
      const looksInVain = tries > 0 && arrived <= before.arrived ? before.looksInVain + 1 : 0;
      if (unconfirmed > 0 && looksInVain < MOST_IN_VAIN) this.deliveries.set(socket, { arrived, looksInVain });
      else this.deliveries.delete(socket);
      if (looksInVain === MOST_IN_VAIN) socket.destroy(new Error(NO_ANSWER));
    }
    if (this.deliveries.size > 0) this.lookLater();
  }
}

const DELIVERED = { unconfirmed: 0, tries: 0 };

/**
 * By their local and remote port: the bytes that the other side has yet to confirm, and how often they were tried in vain.
 * Where the computer has left the network of a connection, nothing is sent again. The system then only counts its questions
 * whether it may send. One may just be under way, and a weak network may have lost two.
 */
function connectionsIn(tables: string): ReadonlyMap<string, typeof DELIVERED> {
  const rows = tables.matchAll(/^ *\d+: \w+:(\w+) \w+:(\w+) \w+ (\w+):\w+ \w+:\w+ (\w+) +\d+ +(\d+)/gm);
  return new Map(
    [...rows].map(([, local = '', remote = '', unconfirmed = '', sentAgain = '', questions]) => {
      const tries = Math.max(hex(sentAgain), Number(questions) - 3);
      return [`${hex(local)}:${hex(remote)}`, { unconfirmed: hex(unconfirmed), tries }];
    }),
  );
}

function hex(digits: string): number {
  return Number.parseInt(digits, 16);
}

async function tablesOfSystem(): Promise<string> {
  const tables = ['/proc/net/tcp', '/proc/net/tcp6'].map((table) => readFile(table, 'latin1').catch(() => ''));
  return (await Promise.all(tables)).join('\n');
}
