import type { Message } from '../../storage';

/** The other end of the conversation. */
export interface Bot {
  /** Null in a directory without Winlink. */
  address(): string | null;
  /** The conversation with it, as it is now. */
  messages(): Promise<readonly Message[]>;
  /** How the conversation dates what is said now. */
  now(): number;
  /** Has the conversation read anew, and then all go on that waits for something in it. */
  look(): void;
  /** The same without reading it. */
  goOn(): void;
}
