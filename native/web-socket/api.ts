/** A WebSocket that carries texts. Whatever goes wrong with it ends in "close". */
export interface TextSocket {
  send(text: string): void;
  close(code?: number): void;
  addEventListener(event: 'open' | 'close' | 'error', handler: () => void): void;
  addEventListener(event: 'message', handler: (message: { readonly data: unknown }) => void): void;
}

/** Fails at once only for what is no address. */
export type OpenSocket = (address: string) => TextSocket;
