import type { Unsubscribe } from '../listener-set';

/** What a KISS or text link runs over: a serial port, a socket, a Bluetooth link, the audio modem. Made for one dial. */
export interface ByteStream {
  /** Completes when the link is up. Closing the stream ends it too: no other stream is opened until then. */
  open(): Promise<void>;
  close(): Promise<void>;
  write(bytes: Uint8Array): Promise<void>;
  onData(listener: (bytes: Uint8Array) => void): Unsubscribe;
  /** The link ended by itself, with an error or without one. */
  onClose(listener: (error?: Error) => void): Unsubscribe;
  /** Leaves what the other side sends with the system, which makes it wait; false reads on. */
  pause?(isPaused: boolean): void;
  /** How the device turned out to talk. Asked after each open, and stronger than what was configured. */
  framing?(): LinkFraming;
  /** The device turned out to only listen. Asked after each open. */
  receiveOnly?(): boolean;
  /** Why nothing can be sent, although the link is up and hears. */
  problem?(): string | null;
  /** The longest write that the link takes in one piece. */
  maxWriteBytes?(): number;
  /** The radio's own control messages, which some devices carry beside the data; null when this one doesn't. */
  vendor?(): VendorChannel | null;
}

interface VendorChannel {
  write(message: Uint8Array): Promise<void>;
  onMessage(listener: (message: Uint8Array) => void): Unsubscribe;
}

/** Where a stream tells what it does, in English: "I" for information, "D" for detail, "W" for a warning. */
export type StreamNote = (level: 'I' | 'D' | 'W', text: string) => void;

/** KISS frames, or lines of TNC2 text. */
export type LinkFraming = 'kiss' | 'tnc2';
