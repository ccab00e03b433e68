import { isRecord } from '../foundation/json';
import type { MessageKey } from '../i18n/catalog';
import type { Channel } from '../links/channels/channel';
import { channelIdsOf, namesChannel, namesOnlyGone } from '../links/channels/channel-ids';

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
