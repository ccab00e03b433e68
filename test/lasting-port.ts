import { once } from 'node:events';
import type { Server } from 'node:net';

/** Below those that systems hand out: the port of a server that is away would go to the next one who asks. */
const FIRST_PORT = 20_000;
const PORTS_OF_A_PROCESS = 500;

/** Tests that run at the same time have different numbers, and so have mostly those of other runs. */
const place = process.ppid + Number(process.env.VITEST_POOL_ID ?? 0);
const ownPorts = FIRST_PORT + (place % 24) * PORTS_OF_A_PROCESS;
let asked = Math.floor(Math.random() * PORTS_OF_A_PROCESS);

/** Has a server listen on the loopback address, at the port it had before or at a free one; answers which. */
export async function listenAgain(server: Server, lastPort: number): Promise<number> {
  for (;;) {
    const port = lastPort || ownPorts + (asked++ % PORTS_OF_A_PROCESS);
    try {
      await once(server.listen(port, '127.0.0.1'), 'listening');
      return port;
    } catch (error) {
      if (lastPort || (error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error;
    }
  }
}
