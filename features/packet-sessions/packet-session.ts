import type { Ax25LinkStatus } from '../../links/connected-mode/connected-link';

/** A line of a connected-mode session. */
export type PacketLine =
  | { readonly at: number; readonly from: 'them' | 'me'; readonly text: string }
  | { readonly at: number; readonly from: 'note'; readonly note: PacketNote };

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
  readonly channelId?: string;
  readonly startedAt: number;
  readonly endedAt: number;
  readonly lines: readonly PacketLine[];
}

export interface PacketConnectOptions {
  readonly channelId: string;
  readonly remote: string;
  readonly path: string;
  readonly chat?: boolean;
}

export type PacketConnectResult =
  { readonly id: number } | { readonly problem: 'callsign' | 'remote' | 'path' | 'channel' | 'busy' };
