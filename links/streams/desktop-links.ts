import { base64ToBytes } from '../../foundation/base64';
import { listen } from '../../foundation/desktop';

export interface HostLinkHandlers {
  data(bytes: Uint8Array): void;
  /** With the host's own words when it didn't end as it should. */
  closed(error: string | null): void;
}

type Arrival =
  { readonly kind: 'data'; readonly bytes: Uint8Array } | { readonly kind: 'closed'; readonly error: string | null };

/**
 * Hands what arrives on the host's ports, sockets and modems to whoever opened them. The first bytes may come before
 * the command that opened the link has answered with its id: they wait for that.
 */
export class HostLinks {
  private readonly kind: 'serial' | 'tcp' | 'modem' | 'garmin';
  private readonly mostWaiting: number;
  private readonly handlers = new Map<number, HostLinkHandlers>();
  private readonly waiting = new Map<number, Arrival[]>();
  private listening: Promise<unknown> | null = null;

  constructor(kind: 'serial' | 'tcp' | 'modem' | 'garmin', mostWaiting = Number.POSITIVE_INFINITY) {
    this.kind = kind;
    this.mostWaiting = mostWaiting;
  }

  /** To be waited for before a link is opened, so that nothing it says is missed. */
  async listen(): Promise<void> {
    this.listening ??= this.subscribe().catch((error: unknown) => {
      this.listening = null;
      throw error;
    });
    await this.listening;
  }

  /** From the answer of the command that opened the link until the host says that it is closed. */
  claim(id: number, handlers: HostLinkHandlers): void {
    this.handlers.set(id, handlers);
    const waited = this.waiting.get(id) ?? [];
    this.waiting.delete(id);
    for (const arrival of waited) this.arrive(id, arrival);
  }

  private subscribe(): Promise<unknown> {
    return Promise.all([
      listen(`${this.kind}-data`, (payload) => {
        const { id, data } = payload as { readonly id: number; readonly data: string };
        this.arrive(id, { kind: 'data', bytes: base64ToBytes(data) });
      }),
      listen(`${this.kind}-closed`, (payload) => {
        const { id, error } = payload as { readonly id: number; readonly error: string | null };
        this.arrive(id, { kind: 'closed', error });
      }),
    ]);
  }

  private arrive(id: number, arrival: Arrival): void {
    const handlers = this.handlers.get(id);
    if (!handlers) {
      const waiting = this.waiting.get(id) ?? [];
      this.waiting.set(id, waiting);
      if (waiting.length < this.mostWaiting) waiting.push(arrival);
    } else if (arrival.kind === 'data') {
      handlers.data(arrival.bytes);
    } else {
      this.handlers.delete(id);
      handlers.closed(arrival.error);
    }
  }
}
