import { ListenerSet } from '../listener-set';
import type { ByteStream } from './byte-stream';

/** A connection that is up. */
interface Connection {
  write(bytes: Uint8Array): Promise<void>;
  pause?(isPaused: boolean): unknown;
  /** Lets go of what it holds. Called once, also when the connection has ended by itself. */
  close(): unknown;
}

/** What a connection tells, also while it is still being made. */
export interface ConnectionEvents {
  data(bytes: Uint8Array): void;
  /** It ended by itself. */
  closed(error?: Error): void;
}

/** Completes when the connection is up. The signal tells that nobody waits for it any more. */
export type Connect = (events: ConnectionEvents, unwanted: AbortSignal) => Promise<Connection>;

/** Makes a stream of whatever can be connected to; `notOpen` is what a write without a connection fails with. */
export function connectionStream(connect: Connect, notOpen: string): ByteStream {
  const data = new ListenerSet<[Uint8Array]>();
  const closed = new ListenerSet<[Error?]>();
  let current: Dial | null = null;

  return {
    async open() {
      const dial = new Dial();
      current = dial;
      const events: ConnectionEvents = {
        data: (bytes) => {
          if (current === dial) data.tell(bytes);
        },
        closed: (error) => {
          if (current !== dial || dial.ended) return;
          dial.end(error);
          if (dial.connection) closed.tell(error);
        },
      };
      await dial.run(connect(events, dial.unwanted.signal));
    },
    async close() {
      const dial = current;
      current = null;
      dial?.end();
      await dial?.connection?.close();
    },
    async write(bytes) {
      if (!current?.connection || current.ended) throw new Error(notOpen);
      await current.connection.write(bytes);
    },
    pause: (isPaused) => current?.connection?.pause?.(isPaused),
    onData: (listener) => data.add(listener),
    onClose: (listener) => closed.add(listener),
  };
}

/** One attempt to connect and what came of it. */
class Dial {
  readonly unwanted = new AbortController();
  connection: Connection | null = null;
  ended: Error | null = null;
  private stopWaiting: (reason: Error) => void = () => {};

  async run(connecting: Promise<Connection>): Promise<void> {
    const endedEarly = new Promise<never>((_, reject) => {
      this.stopWaiting = reject;
    });
    try {
      const connection = await Promise.race([connecting, endedEarly]);
      // It may have ended in the moment in which it came up.
      if (this.ended) throw this.ended;
      this.connection = connection;
    } catch (error) {
      this.unwanted.abort();
      // One that comes up after all is of no use to anybody.
      connecting.then((connection) => connection.close()).catch(() => {});
      throw error;
    }
  }

  end(reason = new Error('The connection was closed.')): void {
    this.ended ??= reason;
    this.stopWaiting(reason);
  }
}
