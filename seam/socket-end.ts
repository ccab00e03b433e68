import { asError } from '../foundation/as-error';
import { nextTurn } from '../foundation/next-turn';
import { type AnyFunction, LONGEST_LIST, packer, unpacker } from './packing';

/** What both the browser's WebSocket and the host's offer. */
export interface Socket {
  send(text: string): void;
  close(): void;
  addEventListener(event: 'message', handler: (message: { readonly data: unknown }) => void): void;
  addEventListener(event: 'close', handler: () => void): void;
}

/** A function of the other end: it answers later, and fails when the other end is lost meanwhile. */
type DistantFunction = (...args: unknown[]) => Promise<unknown>;

type Message =
  | { readonly call: number; readonly to: number; readonly args: readonly unknown[] }
  /** More rows of a list that a later message holds. */
  | { readonly list: number; readonly rows: readonly unknown[] }
  | { readonly answer: number; readonly value: unknown }
  | { readonly answer: number; readonly error: unknown }
  | { readonly forget: number };

interface WaitingCall {
  readonly resolve: (value: unknown) => void;
  readonly reject: (error: unknown) => void;
}

/** The number of the function that an end offers from the start. */
const OFFERED = 0;

/**
 * One end of the socket between a window and the station. Each end calls the functions that the other one has given it:
 * the one that it offers from the start, and those that crossed later among the arguments and answers of a call.
 */
export class SocketEnd {
  /** Raised when the socket has closed. */
  readonly closed: AbortSignal;
  /** The function that the other end offers. */
  readonly offered: DistantFunction;

  private readonly socket: Socket;
  private readonly given: Map<number, AnyFunction>;
  private readonly waiting = new Map<number, WaitingCall>();
  private lastNumber = OFFERED;
  private lastPosted: Promise<void> = Promise.resolve();
  /** The long lists of the message that was packed last. */
  private ahead: (readonly [list: number, rows: readonly unknown[]])[] = [];
  /** The long lists that the other end has sent ahead. */
  private readonly arrived = new Map<number, unknown[]>();

  private readonly pack = packer({
    numberOf: (given) => {
      this.given.set(++this.lastNumber, given);
      return this.lastNumber;
    },
    sendAhead: (rows) => {
      this.ahead.push([++this.lastNumber, rows]);
      return this.lastNumber;
    },
  });
  private readonly unpack = unpacker({
    functionOf: (number) => {
      const distant = this.distant(number);
      this.unused.register(distant, number);
      return distant;
    },
    listOf: (number) => {
      const rows = this.arrived.get(number) ?? [];
      this.arrived.delete(number);
      return rows;
    },
  });

  // What nobody here holds any more, the other end need not keep either.
  private readonly unused = new FinalizationRegistry<number>((forget) => void this.post({ forget }));

  constructor(socket: Socket, offer: AnyFunction) {
    const closing = new AbortController();
    this.socket = socket;
    this.closed = closing.signal;
    this.given = new Map([[OFFERED, offer]]);
    this.offered = this.distant(OFFERED);
    socket.addEventListener('message', ({ data }) => this.receive(data));
    socket.addEventListener('close', () => {
      closing.abort();
      this.given.clear();
      this.arrived.clear();
      for (const call of this.waiting.values()) call.reject(new ConnectionLost());
      this.waiting.clear();
    });
  }

  private distant(to: number): DistantFunction {
    return (...args) => {
      const answer = this.ask(to, args);
      // Whoever reports progress to a window doesn't wait for an answer, nor care when the window has gone.
      answer.catch(() => undefined);
      return answer;
    };
  }

  private async ask(to: number, args: readonly unknown[]): Promise<unknown> {
    const call = ++this.lastNumber;
    await this.post({ call, to, args });
    if (this.closed.aborted) throw new ConnectionLost();
    return new Promise((resolve, reject) => this.waiting.set(call, { resolve, reject }));
  }

  /** Messages arrive in the order in which they were posted, however long the lists in them are. */
  private post(message: Message): Promise<void> {
    const sent = this.lastPosted.then(() => this.send(message));
    this.lastPosted = sent.catch(() => undefined);
    return sent;
  }

  private async send(message: Message): Promise<void> {
    // What becomes unused later, or is answered too late, nobody waits for.
    if (this.closed.aborted) return;
    this.ahead = [];
    const packed = this.pack(message);
    for (const [list, rows] of this.ahead) {
      for (let start = 0; start < rows.length; start += LONGEST_LIST) {
        await this.send({ list, rows: rows.slice(start, start + LONGEST_LIST) });
        // Both ends do other things between two parts.
        await nextTurn();
      }
    }
    this.socket.send(JSON.stringify(packed));
  }

  private receive(data: unknown): void {
    try {
      this.take(this.unpack(JSON.parse(String(data))) as Message);
    } catch (error) {
      console.error("The other end of a window's socket doesn't speak our language", error);
      this.socket.close();
    }
  }

  private take(message: Message): void {
    if ('rows' in message) this.keep(message.list, message.rows);
    else if ('call' in message) void this.answer(message.call, message.to, message.args);
    else if ('forget' in message) this.given.delete(message.forget);
    else {
      const call = this.waiting.get(message.answer);
      this.waiting.delete(message.answer);
      if ('error' in message) call?.reject(message.error);
      else call?.resolve(message.value);
    }
  }

  private keep(list: number, rows: readonly unknown[]): void {
    const kept = this.arrived.get(list) ?? [];
    this.arrived.set(list, kept);
    for (const row of rows) kept.push(row);
  }

  private async answer(answer: number, to: number, args: readonly unknown[]): Promise<void> {
    try {
      const called = this.given.get(to);
      if (!called) throw new Error('the function that was called is no longer there');
      const value = await called(...args);
      await this.post({ answer, value });
    } catch (error) {
      void this.post({ answer, error: asError(error) });
    }
  }
}

export class ConnectionLost extends Error {
  override readonly name = 'ConnectionLost';
  constructor() {
    super('The connection to the station was lost');
  }
}
