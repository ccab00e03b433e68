export interface LinkOpener {
  /** Opens an address in the browser, the mail app or whatever else handles it. Rejects when nothing does. */
  open(address: string): Promise<void>;
}
