import { t } from '../../foundation/locale/language';
import { DEFAULT_FILTER_RANGE_KM } from '../aprs-is/aprs-is-filter';
import { DEFAULT_APRS_IS_HOST, DEFAULT_APRS_IS_PORT } from '../aprs-is/aprs-is-servers';
import { LINK_KINDS } from '../link-kinds';
import {
  AUDIO_DEVICE_SYSTEM_DEFAULT,
  AUDIO_OUTPUTS,
  AUDIO_SOURCES,
  type AudioDecodeEffort,
  type AudioModemMode,
  DEFAULT_AUDIO_DECODE_EFFORT,
  DEFAULT_AUDIO_MODEM_MODE,
  DEFAULT_CM108_PIN,
  DEFAULT_FX25_CHECK_BYTES,
  DEFAULT_PTT_LINE,
  type PttLine,
  type PttMode,
} from '../sound/audio-channel';
import { DEFAULT_USB_BAUD } from '../streams/usb-devices';
import { DEFAULT_KISS_TCP_PORT } from './host-port';
import { DEFAULT_KISS_PORT } from './kiss-port';
import { AUDIO_TX_DELAY, TNC_TX_DELAY } from './tx-delay';

/**
 * One configured link. Every channel carries the fields of all types, so that one that is changed to another type and
 * back finds its settings again.
 */
export interface Channel {
  /** Links, beacons, logged packets and tags refer to a channel by this. */
  readonly id: string;
  readonly name: string;
  readonly type: ChannelType;
  readonly enabled: boolean;
  readonly isTransmit: boolean;

  readonly isHost: string;
  readonly isPort: number;
  /** The last host typed by hand, for when the user returns from a regional server. */
  readonly isCustomHost: string;
  /** Blank means the default filter. */
  readonly isFilter: string;
  readonly isRangeKm: number;

  readonly btAddress: string;
  readonly btName: string;

  readonly bleAddress: string;
  readonly bleName: string;
  /** What the device advertised; -1 where unknown. */
  readonly bleCompanyId: number;
  /** What the device turned out to offer; empty until it was connected once. */
  readonly bleService: '' | 'kiss' | 'text' | 'listen';
  readonly bleMode: 'auto' | 'kiss' | 'text';
  readonly bleLineEnding: 'newline' | 'none';
  /** The memory of the radio that holds its APRS channel; 0 means none. */
  readonly benshiAprsMemory: number;

  readonly tcpHost: string;
  readonly tcpPort: number;
  readonly tcpProtocol: 'kiss' | 'text';
  /** The same as `sendTncConfig` for a TNC in the network: others may share it, so it keeps its own unless asked. */
  readonly tcpSendTncConfig: boolean;

  readonly usbVendorId: number;
  readonly usbProductId: number;
  /** The name of the serial port on a computer, by which one without ids is known, and one of two alike is meant. */
  readonly usbPort: string;
  readonly usbName: string;
  readonly usbBaud: number;

  readonly audioInputSource: number;
  readonly audioOutput: number;
  readonly audioInputDeviceType: number;
  readonly audioOutputDeviceType: number;
  readonly audioPttMode: PttMode;
  readonly audioPttVendorId: number;
  readonly audioPttProductId: number;
  readonly audioPttName: string;
  readonly audioPttLine: PttLine;
  readonly audioDecodeEffort: AudioDecodeEffort;
  readonly audioModemMode: AudioModemMode;
  readonly audioFx25: boolean;
  readonly audioFx25CheckBytes: number;
  readonly audioInputDeviceId: string;
  readonly audioInputDeviceName: string;
  readonly audioOutputDeviceId: string;
  readonly audioOutputDeviceName: string;
  readonly audioPttPort: string;
  readonly audioPttCm108Pin: number;
  readonly audioPttCm108VendorId: number;
  readonly audioPttCm108ProductId: number;
  readonly audioPttCm108Name: string;
  readonly audioPttCm108Path: string;

  /** Whether the TNC gets its parameters when the link comes up. */
  readonly sendTncConfig: boolean;
  /** In units of 10 ms. */
  readonly txDelay: number;
  readonly kissPort: number;

  readonly pathMode: 'station' | 'none' | 'custom';
  readonly customPath: readonly string[];
}

export type ChannelType = 'aprs-is' | 'bluetooth' | 'ble' | 'usb' | 'audio' | 'network';
export type ChannelPatch = Partial<Omit<Channel, 'id'>>;

/** In the order in which they are offered for a new channel. */
export const CHANNEL_TYPE_CHOICES: readonly { readonly type: ChannelType }[] = [
  { type: 'bluetooth' },
  { type: 'ble' },
  { type: 'usb' },
  { type: 'audio' },
  { type: 'network' },
  { type: 'aprs-is' },
];

/** Channels that reach a radio. */
export const RADIO_CHANNEL_TYPES: ReadonlySet<ChannelType> = new Set(['bluetooth', 'ble', 'usb', 'audio', 'network']);

/** The platform carries one link of these at a time, so one channel of each may be enabled. */
export const EXCLUSIVE_CHANNEL_TYPES: ReadonlySet<ChannelType> = new Set(['bluetooth', 'ble', 'usb', 'audio']);

/** The ids that the links had before there was a list of channels: logged packets still carry them. */
const LEGACY_CHANNEL_IDS: Readonly<Record<ChannelType, string>> = {
  'aprs-is': 'aprs-is',
  bluetooth: 'bt-tnc',
  ble: 'ble-tnc',
  usb: 'usb-tnc',
  audio: 'audio-modem',
  network: 'kiss-tcp',
};

export function defaultChannel(type: ChannelType, overrides: Partial<Channel> = {}): Channel {
  return {
    id: LEGACY_CHANNEL_IDS[type],
    name: channelTypeLabel(type),
    type,
    enabled: false,
    isTransmit: true,
    isHost: DEFAULT_APRS_IS_HOST,
    isPort: DEFAULT_APRS_IS_PORT,
    isCustomHost: '',
    isFilter: '',
    isRangeKm: DEFAULT_FILTER_RANGE_KM,
    btAddress: '',
    btName: '',
    bleAddress: '',
    bleName: '',
    bleCompanyId: -1,
    bleService: '',
    bleMode: 'auto',
    bleLineEnding: 'newline',
    benshiAprsMemory: 0,
    tcpHost: '',
    tcpPort: DEFAULT_KISS_TCP_PORT,
    tcpProtocol: 'kiss',
    tcpSendTncConfig: false,
    usbVendorId: 0,
    usbProductId: 0,
    usbPort: '',
    usbName: '',
    usbBaud: DEFAULT_USB_BAUD,
    audioInputSource: AUDIO_SOURCES.voiceRecognition,
    audioOutput: AUDIO_OUTPUTS.voiceCall,
    audioInputDeviceType: AUDIO_DEVICE_SYSTEM_DEFAULT,
    audioOutputDeviceType: AUDIO_DEVICE_SYSTEM_DEFAULT,
    audioPttMode: 'vox',
    audioPttVendorId: 0,
    audioPttProductId: 0,
    audioPttName: '',
    audioPttLine: DEFAULT_PTT_LINE,
    audioDecodeEffort: DEFAULT_AUDIO_DECODE_EFFORT,
    audioModemMode: DEFAULT_AUDIO_MODEM_MODE,
    audioFx25: false,
    audioFx25CheckBytes: DEFAULT_FX25_CHECK_BYTES,
    audioInputDeviceId: '',
    audioInputDeviceName: '',
    audioOutputDeviceId: '',
    audioOutputDeviceName: '',
    audioPttPort: '',
    audioPttCm108Pin: DEFAULT_CM108_PIN,
    audioPttCm108VendorId: 0,
    audioPttCm108ProductId: 0,
    audioPttCm108Name: '',
    audioPttCm108Path: '',
    sendTncConfig: true,
    txDelay: type === 'audio' ? AUDIO_TX_DELAY : TNC_TX_DELAY,
    kissPort: DEFAULT_KISS_PORT,
    pathMode: 'station',
    customPath: [],
    ...overrides,
  };
}

/** What a new installation starts with. */
export function defaultChannels(host?: string): readonly Channel[] {
  return [defaultChannel('aprs-is', { enabled: true, isHost: host ?? DEFAULT_APRS_IS_HOST })];
}

export function channelTypeLabel(type: ChannelType): string {
  return LINK_KINDS[type].label;
}

/** Which links a browser can open differs from one to the next, so there the caller says. */
interface ChannelTypeCapabilities {
  readonly usbSerial?: boolean;
  readonly ble?: boolean;
  readonly network?: boolean;
  readonly bluetooth?: boolean;
  readonly audio?: boolean;
}

export function channelTypeChoicesFor(
  platform: string,
  capabilities: ChannelTypeCapabilities = {},
): readonly { readonly type: ChannelType }[] {
  if (platform === 'ios') return CHANNEL_TYPE_CHOICES.filter(({ type }) => type !== 'bluetooth' && type !== 'usb');
  if (platform !== 'web') return CHANNEL_TYPE_CHOICES;
  const offered: Readonly<Record<ChannelType, boolean | undefined>> = {
    'aprs-is': true,
    usb: capabilities.usbSerial,
    ble: capabilities.ble,
    network: capabilities.network,
    bluetooth: capabilities.bluetooth,
    audio: capabilities.audio,
  };
  return CHANNEL_TYPE_CHOICES.filter(({ type }) => offered[type] === true);
}

export function channelById(channels: readonly Channel[], id: string): Channel | null {
  return channels.find((channel) => channel.id === id) ?? null;
}

export function sendsTncConfig({ type, sendTncConfig, tcpSendTncConfig }: Channel): boolean {
  return type === 'network' ? tcpSendTncConfig : sendTncConfig;
}

export function hasRadioChannel(channels: readonly Channel[]): boolean {
  return channels.some((channel) => RADIO_CHANNEL_TYPES.has(channel.type));
}

/** The channels that get a running link. */
export function liveChannels(channels: readonly Channel[]): readonly Channel[] {
  return channels.filter((channel) => channel.enabled);
}

/** The channel that would be switched off if this one were switched on. */
export function channelDisplacedBy(channels: readonly Channel[], id: string): Channel | null {
  const chosen = channelById(channels, id);
  if (chosen === null || !EXCLUSIVE_CHANNEL_TYPES.has(chosen.type)) return null;
  return channels.find((other) => other.enabled && other.id !== id && other.type === chosen.type) ?? null;
}

export function beaconLinkChoices(
  channels: readonly Channel[],
): readonly { readonly id: string; readonly label: string }[] {
  return channels.map(({ id, name }) => ({ id, label: name.toUpperCase() }));
}

/** The settings may go on naming a channel that was removed: a new one by its id would send what was meant for that. */
function newChannelId(channels: readonly Channel[], named: readonly string[]): string {
  const taken = new Set([...channels.map(({ id }) => id), ...named]);
  let number = channels.length + 1;
  while (taken.has(`ch-${number}`)) number++;
  return `ch-${number}`;
}

export function addChannel(
  channels: readonly Channel[],
  type: ChannelType,
  /** Ids of channels that the settings name. */
  named: readonly string[] = [],
): readonly Channel[] {
  const alike = channels.filter((channel) => channel.type === type).length;
  const label = channelTypeLabel(type);
  const name = alike === 0 ? label : `${label} ${alike + 1}`;
  return [...channels, defaultChannel(type, { id: newChannelId(channels, named), name })];
}

export function removeChannel(channels: readonly Channel[], id: string): readonly Channel[] {
  return channels.filter((channel) => channel.id !== id);
}

export function patchChannel(channels: readonly Channel[], id: string, patch: ChannelPatch): readonly Channel[] {
  return channels.map((channel) => (channel.id === id ? { ...channel, ...patch } : channel));
}

/** Switching on a channel of an exclusive type switches the others of that type off. */
export function setChannelEnabled(channels: readonly Channel[], id: string, enabled: boolean): readonly Channel[] {
  const chosen = channelById(channels, id);
  if (chosen === null) return channels;
  const displaces = enabled && EXCLUSIVE_CHANNEL_TYPES.has(chosen.type);
  return channels.map((channel) => {
    if (channel.id === id) return { ...channel, enabled };
    return displaces && channel.enabled && channel.type === chosen.type ? { ...channel, enabled: false } : channel;
  });
}

/** The channel keeps its id, its settings and a name that the user chose. */
export function setChannelType(channels: readonly Channel[], id: string, type: ChannelType): readonly Channel[] {
  const chosen = channelById(channels, id);
  if (chosen === null || chosen.type === type) return channels;
  const name = chosen.name === channelTypeLabel(chosen.type) ? channelTypeLabel(type) : chosen.name;
  return setChannelEnabled(patchChannel(channels, id, { type, name }), id, chosen.enabled);
}

/** An edit of the channel list for `updateConfig`, dropped when the channel has been removed meanwhile. */
export function channelChange(
  id: string,
  edit: (channels: readonly Channel[]) => readonly Channel[],
): (config: { readonly channels: readonly Channel[] }) => { readonly channels: readonly Channel[] } | null {
  return ({ channels }) => (channelById(channels, id) === null ? null : { channels: edit(channels) });
}

/** What keeps the channel from working, in the user's language. */
export function channelProblem(channel: Channel, station: { readonly callsign: string }): string | null {
  return LINK_KINDS[channel.type].problem(channel, station);
}

export function describeChannel(channel: Channel): string {
  const line = t('channel.describe.line', {
    type: t(`channel.type.${channel.type}`),
    detail: LINK_KINDS[channel.type].detail(channel),
  });
  const mayListenOnly = channel.type === 'aprs-is' || channel.type === 'network';
  return mayListenOnly && !channel.isTransmit ? line + t('channel.describe.receiveOnly') : line;
}
