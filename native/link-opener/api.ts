export interface LinkOpener {
  /** Opens an address in the browser, the mail app or whatever else handles it. Rejects when nothing does. */
  open(address: string): Promise<void>;
  /** Hands an address to the one app that it is made for. Rejects when there is none. */
  launch(address: string): Promise<void>;
}
