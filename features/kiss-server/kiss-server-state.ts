/*
 * Describes what the running server reports and turns it into messages and addresses for the
 * screens. The state is read-only data: the server puts a new one in place, and the functions here
 * derive text keys from it together with the settings. The reasons for refusing a packet have
 * their single source in the table of labels, from which their type follows.
 */
import { DEFAULT_KISS_SERVER, type KissServerSettings } from '../../config/kiss-server-settings';
import type { MessageParams } from '../../foundation/locale/language';
import type { MessageKey } from '../../i18n/catalog';
import type { KissServerLink } from './program-links';

/** What the running server reports. */
export interface KissServerState {
  readonly status: 'off' | 'starting' | 'listening' | 'port-in-use' | 'failed';
  /** 0 while there is none yet. */
  readonly port: number;
  /** Why it can't listen. */
  readonly problem: string | null;
  readonly clients: readonly KissServerClient[];
  readonly counters: KissServerCounters;
  /**
   * The newest comes first.
   */
  readonly events: readonly KissServerEvent[];
  readonly links: readonly KissServerLink[];
}

/** A program that is connected. */
interface KissServerClient {
  /**
   * Tells the programs apart; lists use it as their key.
   */
  readonly id: string;
  readonly peer: string;
  readonly since: number;
  /**
   * The three counts are this program's own; `KissServerCounters` holds those of the server.
   */
  readonly heard: number;
  readonly sent: number;
  readonly refused: number;
}

export interface KissServerCounters {
  /** Packets that programs got. */
  readonly heard: number;
  readonly sent: number;
  readonly refused: number;
  /** 0 while it is off. */
  readonly startedAt: number;
}

/** A packet that a program sent or wanted to send. */
export interface KissServerEvent {
  readonly at: number;
  readonly peer: string;
  readonly summary: string;
  /**
   * Ids of the channels that the packet went out on. One packet can have several, and it still
   * counts as one that was sent.
   */
  readonly via: readonly string[];
  /**
   * Null for a packet that was sent.
   */
  readonly refused: KissServerRefusal | null;
  /**
   * Null where there is no stored packet to open, as with one refused for its callsign.
   */
  readonly packetId: number | null;
}

export const EMPTY_KISS_SERVER_COUNTERS: KissServerCounters = { heard: 0, sent: 0, refused: 0, startedAt: 0 };

/**
 * The state before any start. Its port is the default one, not 0, so a message made from it names
 * that port even if the settings hold another.
 */
export const EMPTY_KISS_SERVER_STATE: KissServerState = {
  status: 'off',
  port: DEFAULT_KISS_SERVER.port,
  problem: null,
  clients: [],
  counters: EMPTY_KISS_SERVER_COUNTERS,
  events: [],
  links: [],
};

/** Why a program's packet was not sent, as the list of activity says it. */
export const KISS_SERVER_REFUSAL_LABEL = {
  'listen-only': 'kissServer.refusal.listenOnly',
  callsign: 'kissServer.refusal.callsign',
  'no-channel': 'kissServer.refusal.noChannel',
  'needs-radio': 'kissServer.refusal.needsRadio',
  failed: 'kissServer.refusal.failed',
} as const satisfies Readonly<Record<string, MessageKey>>;

/**
 * Follows from the labels: a new reason is added there, and the type checker then asks for its
 * text in the log too.
 */
export type KissServerRefusal = keyof typeof KISS_SERVER_REFUSAL_LABEL;

/** The same for the app's log. */
export const KISS_SERVER_REFUSAL_LOG: Readonly<Record<KissServerRefusal, string>> = {
  'listen-only': 'programs are set to listen only',
  callsign: 'its callsign is a placeholder',
  'no-channel': 'none of the server’s channels is connected and able to transmit',
  'needs-radio': 'connected-mode packet needs a radio channel, and none of the server’s is connected',
  failed: 'every channel refused it',
};

interface StatusMessage {
  readonly key: MessageKey;
  readonly params?: MessageParams;
}

export function kissServerStatusMessage(state: KissServerState, settings: KissServerSettings): StatusMessage {
  // A server that has no port yet is spoken of with the port it is meant to get: state 0 and
  // settings 9000 give 9000.
  const port = state.port > 0 ? state.port : settings.port;
  switch (state.status) {
    case 'off':
      return { key: 'kissServer.status.off' };
    case 'starting':
      return { key: 'kissServer.status.starting', params: { port } };
    case 'listening':
      // The running state doesn't hold the reach, so it comes from the settings and picks one of
      // two messages.
      return { key: `kissServer.status.listening.${settings.reach}`, params: { port } };
    case 'port-in-use':
      return { key: 'kissServer.status.portInUse', params: { port } };
    case 'failed':
      // The message has a place for the reason, so a missing one is filled with empty text.
      return { key: 'kissServer.status.failed', params: { port, reason: state.problem ?? '' } };
  }
}

/** Where a program finds the server. */
export function kissServerAddresses(
  reach: KissServerSettings['reach'],
  port: number,
  networkAddresses: readonly string[],
): readonly string[] {
  const addresses = ['127.0.0.1', ...(reach === 'network' ? networkAddresses : [])];
  return addresses.map((address) => `${address}:${port}`);
}
