import { isRecord } from '../foundation/json';
import type { MessageParams } from '../foundation/language';
import type { MessageKey } from '../i18n/catalog';
import type { Channel } from '../links/channel';
import { channelIdsOf, namesChannel, namesOnlyGone } from '../links/channel-ids';
import type { KissServerLink } from './kiss-server-links';

/** The server that lends the station to other programs as their TNC. */
export interface KissServerSettings {
  readonly enabled: boolean;
  readonly port: number;
  readonly reach: KissServerReach;
  /** Ids of the channels that programs hear and send on; none means every one. */
  readonly channels: readonly string[];
  /** Off, programs only listen. */
  readonly transmit: boolean;
}

/** Whether only programs on this computer may connect, or those of its network too. */
type KissServerReach = 'device' | 'network';

const KISS_SERVER_PORT = 8001;
export const KISS_SERVER_PORT_MIN = 1024;
export const KISS_SERVER_PORT_MAX = 65535;

export const DEFAULT_KISS_SERVER: KissServerSettings = {
  enabled: false,
  port: KISS_SERVER_PORT,
  reach: 'device',
  channels: [],
  transmit: true,
};

/** A port as it is stored, or as somebody types it. */
export function asKissServerPort(value: unknown): number | null {
  const port = typeof value === 'string' && /^\d{1,5}$/.test(value.trim()) ? Number(value) : value;
  const isPort = typeof port === 'number' && Number.isInteger(port);
  return isPort && port >= KISS_SERVER_PORT_MIN && port <= KISS_SERVER_PORT_MAX ? port : null;
}

export function normalizeKissServer(stored: unknown, channels: readonly Channel[]): KissServerSettings {
  if (!isRecord(stored)) return DEFAULT_KISS_SERVER;
  return {
    enabled: stored.enabled === true,
    port: asKissServerPort(stored.port) ?? KISS_SERVER_PORT,
    reach: stored.reach === 'network' ? 'network' : 'device',
    channels: channelIdsOf(stored.channels, channels),
    transmit: stored.transmit !== false,
  };
}

export function kissServerServes({ channels }: KissServerSettings, channelId: string): boolean {
  return namesChannel(channels, channelId);
}

export function kissServerChannels(settings: KissServerSettings, channels: readonly Channel[]): readonly Channel[] {
  return channels.filter(({ id, enabled }) => enabled && kissServerServes(settings, id));
}

export const KISS_SERVER_BLOCKER_LABEL = {
  'no-channel': 'kissServer.blocker.noChannel',
  'channels-gone': 'channel.goneOnly',
  'channels-off': 'kissServer.blocker.channelsOff',
  'receive-only': 'kissServer.blocker.receiveOnly',
} as const satisfies Readonly<Record<string, MessageKey>>;

type KissServerBlocker = keyof typeof KISS_SERVER_BLOCKER_LABEL;

/** Why the server is of little use to programs. */
export function kissServerBlocker(
  settings: KissServerSettings,
  channels: readonly Channel[],
): KissServerBlocker | null {
  if (namesOnlyGone(settings.channels, channels)) return 'channels-gone';
  const served = kissServerChannels(settings, channels);
  if (served.length === 0) return settings.channels.length > 0 ? 'channels-off' : 'no-channel';
  return settings.transmit && !served.some(({ isTransmit }) => isTransmit) ? 'receive-only' : null;
}

/** Why a program's packet was not sent, as the list of activity says it. */
export const KISS_SERVER_REFUSAL_LABEL = {
  'listen-only': 'kissServer.refusal.listenOnly',
  callsign: 'kissServer.refusal.callsign',
  'no-channel': 'kissServer.refusal.noChannel',
  'needs-radio': 'kissServer.refusal.needsRadio',
  failed: 'kissServer.refusal.failed',
} as const satisfies Readonly<Record<string, MessageKey>>;

export type KissServerRefusal = keyof typeof KISS_SERVER_REFUSAL_LABEL;

/** The same for the app's log. */
export const KISS_SERVER_REFUSAL_LOG: Readonly<Record<KissServerRefusal, string>> = {
  'listen-only': 'programs are set to listen only',
  callsign: 'its callsign is a placeholder',
  'no-channel': 'none of the server’s channels is connected and able to transmit',
  'needs-radio': 'connected-mode packet needs a radio channel, and none of the server’s is connected',
  failed: 'every channel refused it',
};

/** What the running server reports. */
export interface KissServerState {
  readonly status: 'off' | 'starting' | 'listening' | 'port-in-use' | 'failed';
  /** 0 while there is none yet. */
  readonly port: number;
  /** Why it can't listen. */
  readonly problem: string | null;
  readonly clients: readonly KissServerClient[];
  readonly counters: KissServerCounters;
  readonly events: readonly KissServerEvent[];
  readonly links: readonly KissServerLink[];
}

/** A program that is connected. */
interface KissServerClient {
  readonly id: string;
  readonly peer: string;
  readonly since: number;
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
  readonly via: readonly string[];
  readonly refused: KissServerRefusal | null;
  readonly packetId: number | null;
}

export const EMPTY_KISS_SERVER_COUNTERS: KissServerCounters = { heard: 0, sent: 0, refused: 0, startedAt: 0 };

export const EMPTY_KISS_SERVER_STATE: KissServerState = {
  status: 'off',
  port: KISS_SERVER_PORT,
  problem: null,
  clients: [],
  counters: EMPTY_KISS_SERVER_COUNTERS,
  events: [],
  links: [],
};

interface StatusMessage {
  readonly key: MessageKey;
  readonly params?: MessageParams;
}

export function kissServerStatusMessage(state: KissServerState, settings: KissServerSettings): StatusMessage {
  const port = state.port > 0 ? state.port : settings.port;
  switch (state.status) {
    case 'off':
      return { key: 'kissServer.status.off' };
    case 'starting':
      return { key: 'kissServer.status.starting', params: { port } };
    case 'listening':
      return { key: `kissServer.status.listening.${settings.reach}`, params: { port } };
    case 'port-in-use':
      return { key: 'kissServer.status.portInUse', params: { port } };
    case 'failed':
      return { key: 'kissServer.status.failed', params: { port, reason: state.problem ?? '' } };
  }
}

/** Where a program finds the server. */
export function kissServerAddresses(
  reach: KissServerReach,
  port: number,
  networkAddresses: readonly string[],
): readonly string[] {
  const addresses = ['127.0.0.1', ...(reach === 'network' ? networkAddresses : [])];
  return addresses.map((address) => `${address}:${port}`);
}
