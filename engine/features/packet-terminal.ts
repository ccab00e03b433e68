/*
 * Describes connected-mode sessions between this station and others, from an outgoing `connect` or
 * an answered call to a stored transcript. Link frames are pushed in through `noteLinkFrame`;
 * sessions and ringing calls are read back from `state` and `calls`. Results reach the owner
 * through the callbacks in the deps, with chat lines on a separate set of three. Live sessions and
 * calls have numeric ids, while transcripts and chat lines have string ids.
 */
import type { Callsign, RawLinkFrame } from '../../core';
import type { Timing } from '../../foundation/timing';
import type { Ax25LinkStatus } from '../../links/connected-link';
import type { CallEnd } from '../../links/connected-link-manager';
import type { FrameMeta } from '../../links/transport';
import type { TransportHub } from '../../links/transport-hub';
import type { DeliveryState } from '../../storage';

/** A line of a connected-mode session. */
export type PacketLine =
  | { readonly at: number; readonly from: 'them' | 'me'; readonly text: string }
  | { readonly at: number; readonly from: 'note'; readonly note: PacketNote };

/**
 * Notes are kept as codes rather than text, so a transcript stores no wording and whoever shows it
 * has to supply that.
 */
export type PacketNote =
  'calling' | 'answered' | 'connected' | 'refused' | 'timeout' | 'gone' | 'ended-local' | 'ended-remote';

export interface PacketSession {
  readonly id: number;
  readonly local: string;
  readonly remote: string;
  readonly path: readonly string[];
  readonly channelId: string;
  readonly since: number;
  readonly status: Ax25LinkStatus;
  readonly lines: readonly PacketLine[];
  /** What came after the last line end. */
  readonly pending: string;
  /** Its lines also go into the conversation with the other station. */
  readonly chat: boolean;
  readonly incoming: boolean;
  readonly gone: boolean;
}

/** A call that rings. */
export interface PacketCall {
  /**
   * Goes to `answer` and `decline`, whereas `send`, `disconnect` and `close` take a session's id.
   * Both are plain numbers, so the compiler won't catch a mix-up.
   */
  readonly id: number;
  readonly local: string;
  readonly remote: string;
  readonly path: readonly string[];
  readonly channelId: string;
  readonly since: number;
}

export interface PacketTranscript {
  readonly id: string;
  readonly local: string;
  readonly remote: string;
  readonly path: readonly string[];
  /** The radio's name at that time. */
  readonly radio: string;
  /**
   * May be absent, so code that reads a transcript can't count on finding the channel again;
   * `radio` is there in each one.
   */
  readonly channelId?: string;
  readonly startedAt: number;
  readonly endedAt: number;
  readonly lines: readonly PacketLine[];
}

export interface PacketConnectOptions {
  readonly channelId: string;
  readonly remote: string;
  /**
   * One piece of text here, whereas a session holds its path as a list; `connect` can answer with
   * the problem "path".
   */
  readonly path: string;
  readonly chat?: boolean;
}

/**
 * Tell the two apart with `'id' in result`. The answer comes at once, not by promise, so an id
 * doesn't mean that the other station has accepted; the session's `status` follows that.
 */
export type PacketConnectResult =
  { readonly id: number } | { readonly problem: 'callsign' | 'remote' | 'path' | 'channel' | 'busy' };

export interface PacketChatLine {
  readonly id: string;
  readonly remote: Callsign;
  readonly local: Callsign;
  readonly text: string;
  readonly at: number;
}

export type PacketCallEvent =
  | { readonly kind: 'ringing'; readonly call: PacketCall }
  | { readonly kind: 'ended'; readonly call: PacketCall; readonly why: CallEnd };

export interface PacketTerminalDeps {
  readonly timing: Timing;
  readonly hub: TransportHub;
  /**
   * Carries no data, so a listener has to read `state` and `calls` again.
   */
  readonly onChange: () => void;
  readonly note: (text: string) => void;
  readonly channelName: (id: string) => string;
  readonly newId: () => string;
  readonly keep: (transcript: PacketTranscript) => void;
  /** Whether a program on the KISS server answers calls to this callsign. */
  readonly heldByProgram: (callsign: string) => boolean;
  readonly onCall: (event: PacketCallEvent) => void;
  readonly chat: {
    readonly received: (line: PacketChatLine) => void;
    readonly sent: (line: PacketChatLine) => void;
    /**
     * The string id fits a PacketChatLine, not a session. `Extract` narrows the state to the two
     * final outcomes, so passing any other delivery state fails to compile.
     */
    readonly resolved: (id: string, state: Extract<DeliveryState, 'acked' | 'failed'>, at: number) => void;
  };
}

/** Holds the connected-mode sessions. */
export interface PacketTerminal {
  readonly state: readonly PacketSession[];
  readonly calls: readonly PacketCall[];
  configure(settings: { readonly takeCalls: boolean; readonly callsign: string }): void;
  /** The radios that can carry a session. */
  radios(): readonly { readonly id: string; readonly state: string }[];
  /**
   * `local` is added here because PacketConnectOptions leaves out the callsign to call from.
   */
  connect(options: PacketConnectOptions & { readonly local: string }): PacketConnectResult;
  send(sessionId: number, text: string): boolean;
  disconnect(sessionId: number): void;
  close(sessionId: number): void;
  /**
   * Null means there is no id to go on with, so check it before using the answer.
   */
  answer(callId: number): { readonly id: number } | null;
  decline(callId: number): boolean;
  programSpoke(own: string, remote: string): void;
  noteLinkFrame(frame: RawLinkFrame, meta: FrameMeta): void;
  stop(): void;
}

export interface PacketTerminalFeature {
  /** Null while the build has no terminal. */
  readonly create: ((deps: PacketTerminalDeps) => PacketTerminal) | null;
  loadTranscripts(now: number): Promise<{ readonly kept: readonly PacketTranscript[]; readonly dropped: number }>;
  /** False when the file couldn't be written. */
  saveTranscripts(transcripts: readonly PacketTranscript[]): Promise<boolean>;
}

export const NO_PACKET_TERMINAL: PacketTerminalFeature = {
  create: null,
  loadTranscripts: async () => ({ kept: [], dropped: 0 }),
  // Gives the same answer as a failed write, so a caller isn't led to believe that the transcripts
  // were kept.
  saveTranscripts: async () => false,
};
