/*
 * Turns stored data of unknown shape into complete channels. Each list entry is rebuilt field by
 * field on the defaults of its type, and an entry without a usable id or type is dropped. The list
 * as a whole then gets unique ids and at most one enabled channel of each exclusive type, with
 * earlier entries winning. Flat settings from before the list take a separate path, which builds
 * one channel for each of five types. Unusable values are replaced, so one bad field does not cost
 * the user the channel.
 */
import { isRecord } from '../../foundation/json';
import { numberOr, oneOf, textOr } from '../../foundation/state/stored-values';
import { DEFAULT_FILTER_RANGE_KM } from '../aprs-is/aprs-is-filter';
import { DEFAULT_APRS_IS_HOST, DEFAULT_APRS_IS_PORT } from '../aprs-is/aprs-is-servers';
import {
  AUDIO_DEVICE_SYSTEM_DEFAULT,
  AUDIO_OUTPUTS,
  AUDIO_SOURCES,
  normalizeCm108Pin,
  normalizeFx25Strength,
  normalizePttMode,
} from '../sound/audio-channel';
import { normalizeBaud } from '../streams/usb-devices';
import {
  CHANNEL_TYPE_CHOICES,
  type Channel,
  type ChannelType,
  channelTypeLabel,
  defaultChannel,
  EXCLUSIVE_CHANNEL_TYPES,
} from './channel';
import { DEFAULT_KISS_TCP_PORT } from './host-port';
import { normalizeKissPort } from './kiss-port';
import { normalizeTxDelay } from './tx-delay';

// The channels as the database holds them, whatever an older version or a damaged file left there.

/** A stored list without what is no channel, without doubles, and with one enabled channel of each exclusive type. */
export function normalizeChannels(value: unknown): readonly Channel[] {
  if (!Array.isArray(value)) return [];
  // A Map keeps the order of insertion, so the channels come out in their stored order.
  const channels = new Map<string, Channel>();
  // Only exclusive types get in here, so several network channels can stay enabled side by side.
  const exclusiveOn = new Set<ChannelType>();
  for (const stored of value) {
    const channel = normalizeChannel(stored);
    // The first channel with an id wins. A dropped double must not reach the lines below, or it
    // could claim its type and switch off a channel that is kept.
    if (channel === null || channels.has(channel.id)) continue;
    // Asked before this channel's own type is added, since otherwise it would displace itself.
    const isDisplaced = channel.enabled && exclusiveOn.has(channel.type);
    // A displaced channel is only switched off; its settings stay for when the user wants it
    // again.
    channels.set(channel.id, isDisplaced ? { ...channel, enabled: false } : channel);
    if (channel.enabled && EXCLUSIVE_CHANNEL_TYPES.has(channel.type)) exclusiveOn.add(channel.type);
  }
  return [...channels.values()];
}

/** A stored channel with every field in order, or null for something that is no channel. */
export function normalizeChannel(value: unknown): Channel | null {
  if (!isRecord(value)) return null;
  const { id, type } = value;
  // Id and type are the two fields without a fallback: nothing else tells which channel is meant
  // or which defaults apply.
  if (typeof id !== 'string' || id === '' || !isChannelType(type)) return null;
  // The defaults depend on the type: the label used as name differs, and audio has its own
  // transmit delay.
  const usual = defaultChannel(type);
  // An older version kept the delay of its audio modem under the second name.
  const txDelay = normalizeTxDelay(numberOr(value.txDelay, numberOr(value.audioTxDelay, usual.txDelay)));
  // Fields are listed one by one, so unknown stored keys fall away, and a new field of Channel has
  // to be added here to survive loading. Booleans that are off by default need an exact true, and
  // those on by default an exact false: a stored 1 leaves `enabled` off, a stored 0 leaves
  // `isTransmit` on. The lists given to `oneOf` may omit the usual value, because the fallback
  // supplies it: 'auto' is not listed for `bleMode`, yet comes back as 'auto'.
  return {
    id,
    name: textOr(value.name, usual.name),
    type,
    enabled: value.enabled === true,
    isTransmit: value.isTransmit !== false,
    isHost: textOr(value.isHost, usual.isHost),
    isPort: ipPort(value.isPort, usual.isPort),
    isCustomHost: textOr(value.isCustomHost, ''),
    isFilter: textOr(value.isFilter, ''),
    isRangeKm: numberOr(value.isRangeKm, usual.isRangeKm),
    btAddress: textOr(value.btAddress, ''),
    btName: textOr(value.btName, ''),
    bleAddress: textOr(value.bleAddress, ''),
    bleName: textOr(value.bleName, ''),
    bleCompanyId: integer(value.bleCompanyId, 0, 65535, usual.bleCompanyId),
    bleService: oneOf(value.bleService, ['kiss', 'text', 'listen'], usual.bleService),
    bleMode: oneOf(value.bleMode, ['kiss', 'text'], usual.bleMode),
    bleLineEnding: oneOf(value.bleLineEnding, ['none'], usual.bleLineEnding),
    benshiAprsMemory: integer(value.benshiAprsMemory, 1, 250, usual.benshiAprsMemory),
    tcpHost: textOr(value.tcpHost, ''),
    tcpPort: ipPort(value.tcpPort, usual.tcpPort),
    tcpProtocol: oneOf(value.tcpProtocol, ['text'], usual.tcpProtocol),
    // Older versions sent every TNC its timing. A delay that somebody has chosen for his radio still goes there.
    tcpSendTncConfig:
      type === 'network' && value.tcpSendTncConfig === undefined
        ? value.sendTncConfig !== false && txDelay !== usual.txDelay
        : value.tcpSendTncConfig === true,
    usbVendorId: numberOr(value.usbVendorId, 0),
    usbProductId: numberOr(value.usbProductId, 0),
    usbPort: textOr(value.usbPort, ''),
    usbName: textOr(value.usbName, ''),
    usbBaud: normalizeBaud(value.usbBaud),
    audioInputSource: numberOr(value.audioInputSource, usual.audioInputSource),
    audioOutput: numberOr(value.audioOutput, usual.audioOutput),
    audioInputDeviceType: numberOr(value.audioInputDeviceType, usual.audioInputDeviceType),
    audioOutputDeviceType: numberOr(value.audioOutputDeviceType, usual.audioOutputDeviceType),
    audioPttMode: normalizePttMode(value.audioPttMode),
    audioPttVendorId: numberOr(value.audioPttVendorId, 0),
    audioPttProductId: numberOr(value.audioPttProductId, 0),
    audioPttName: textOr(value.audioPttName, ''),
    audioPttLine: oneOf(value.audioPttLine, ['dtr'], usual.audioPttLine),
    audioDecodeEffort: oneOf(value.audioDecodeEffort, ['maximum'], usual.audioDecodeEffort),
    audioModemMode: oneOf(value.audioModemMode, ['hf300'], usual.audioModemMode),
    audioFx25: value.audioFx25 === true,
    audioFx25CheckBytes: normalizeFx25Strength(value.audioFx25CheckBytes),
    audioInputDeviceId: textOr(value.audioInputDeviceId, ''),
    audioInputDeviceName: textOr(value.audioInputDeviceName, ''),
    audioOutputDeviceId: textOr(value.audioOutputDeviceId, ''),
    audioOutputDeviceName: textOr(value.audioOutputDeviceName, ''),
    audioPttPort: textOr(value.audioPttPort, ''),
    audioPttCm108Pin: normalizeCm108Pin(value.audioPttCm108Pin),
    audioPttCm108VendorId: numberOr(value.audioPttCm108VendorId, 0),
    audioPttCm108ProductId: numberOr(value.audioPttCm108ProductId, 0),
    audioPttCm108Name: textOr(value.audioPttCm108Name, ''),
    audioPttCm108Path: textOr(value.audioPttCm108Path, ''),
    sendTncConfig: value.sendTncConfig !== false,
    txDelay,
    kissPort: normalizeKissPort(value.kissPort),
    pathMode: oneOf(value.pathMode, ['none', 'custom'], usual.pathMode),
    customPath: hops(value.customPath),
  };
}

/** The flat settings that held the links before there was a list of channels. */
export const LEGACY_TRANSPORT_CONFIG_KEYS = [
  'aprsIsEnabled',
  'aprsIsTransmit',
  'aprsIsHost',
  'aprsIsPort',
  'aprsIsFilter',
  'aprsIsRangeKm',
  'btEnabled',
  'btAddress',
  'btName',
  'kissTcpEnabled',
  'kissTcpHost',
  'kissTcpPort',
  'usbEnabled',
  'usbVendorId',
  'usbProductId',
  'usbName',
  'usbBaud',
  'audioEnabled',
  'audioInputSource',
  'audioOutput',
  'audioInputDeviceType',
  'audioOutputDeviceType',
  'audioPttMode',
  'audioPttVendorId',
  'audioPttProductId',
  'audioPttName',
  'audioPttLine',
  'audioTxDelay',
] as const;

/** The default server of those versions; who still has it gets the current default. */
export const SUPERSEDED_APRS_IS_HOST = 'rotate.aprs2.net';

/** The channels of an installation from before there was a list of them. */
export function channelsFromLegacy(old: Readonly<Record<string, unknown>>, defaultHost?: string): readonly Channel[] {
  // Kept untrimmed as the device name; only the channel's display name is trimmed, and falls back
  // to the type's label when blank.
  const usbName = textOr(old.usbName, '');
  const btName = textOr(old.btName, '');
  // A missing host counts as the superseded default, so it is replaced by the current one as well.
  const usedHost = textOr(old.aprsIsHost, SUPERSEDED_APRS_IS_HOST);
  // Zero stands for no usable range, so missing, zero and negative values all end at the default
  // below.
  const rangeKm = numberOr(old.aprsIsRangeKm, 0);
  // No id is passed, so each channel gets the fixed id of its type. The types all differ, so the
  // ids do too, and no two channels compete for an exclusive type.
  return [
    defaultChannel('audio', {
      enabled: old.audioEnabled === true,
      audioInputSource: numberOr(old.audioInputSource, AUDIO_SOURCES.voiceRecognition),
      audioOutput: numberOr(old.audioOutput, AUDIO_OUTPUTS.voiceCall),
      audioInputDeviceType: numberOr(old.audioInputDeviceType, AUDIO_DEVICE_SYSTEM_DEFAULT),
      audioOutputDeviceType: numberOr(old.audioOutputDeviceType, AUDIO_DEVICE_SYSTEM_DEFAULT),
      audioPttMode: oneOf(old.audioPttMode, ['serial'], 'vox'),
      audioPttVendorId: numberOr(old.audioPttVendorId, 0),
      audioPttProductId: numberOr(old.audioPttProductId, 0),
      audioPttName: textOr(old.audioPttName, ''),
      audioPttLine: oneOf(old.audioPttLine, ['dtr'], 'rts'),
      txDelay: normalizeTxDelay(old.audioTxDelay),
    }),
    defaultChannel('usb', {
      enabled: old.usbEnabled === true,
      name: usbName.trim() || channelTypeLabel('usb'),
      usbVendorId: numberOr(old.usbVendorId, 0),
      usbProductId: numberOr(old.usbProductId, 0),
      usbName,
      usbBaud: normalizeBaud(old.usbBaud),
    }),
    defaultChannel('bluetooth', {
      enabled: old.btEnabled === true,
      name: btName.trim() || channelTypeLabel('bluetooth'),
      btAddress: textOr(old.btAddress, ''),
      btName,
    }),
    defaultChannel('network', {
      enabled: old.kissTcpEnabled === true,
      tcpHost: textOr(old.kissTcpHost, ''),
      tcpPort: ipPort(old.kissTcpPort, DEFAULT_KISS_TCP_PORT),
    }),
    defaultChannel('aprs-is', {
      enabled: old.aprsIsEnabled === true,
      isTransmit: old.aprsIsTransmit !== false,
      isHost: usedHost === SUPERSEDED_APRS_IS_HOST ? (defaultHost ?? DEFAULT_APRS_IS_HOST) : usedHost,
      isPort: ipPort(old.aprsIsPort, DEFAULT_APRS_IS_PORT),
      isFilter: textOr(old.aprsIsFilter, ''),
      isRangeKm: rangeKm > 0 ? rangeKm : DEFAULT_FILTER_RANGE_KM,
    }),
  ];
}

/**
 * Relies on CHANNEL_TYPE_CHOICES naming every type: stored channels of a type left out there would
 * be dropped on loading.
 */
function isChannelType(value: unknown): value is ChannelType {
  return CHANNEL_TYPE_CHOICES.some(({ type }) => type === value);
}

/**
 * A value out of range gives the fallback and is not moved to the nearest limit: 251 with limits 1
 * to 250 and fallback 0 gives 0. The fallback may itself lie outside the limits, as -1 does for an
 * unknown company id. Numeric text such as '14580' is refused too.
 */
function integer(value: unknown, lowest: number, highest: number, fallback: number): number {
  return typeof value === 'number' && Number.isInteger(value) && value >= lowest && value <= highest ? value : fallback;
}

/**
 * Port 0 is refused, so it falls back like a missing port.
 */
function ipPort(value: unknown, fallback: number): number {
  return integer(value, 1, 65535, fallback);
}

/**
 * Unusable hops are left out and the rest keep their order: [' wide1-1 ', '', 5] becomes
 * ['WIDE1-1'].
 */
function hops(value: unknown): readonly string[] {
  if (!Array.isArray(value)) return [];
  // Non-strings must go first, as `trim` would throw on a number; blanks go last, as text of
  // spaces is empty only after trimming.
  return value
    .filter((hop) => typeof hop === 'string')
    .map((hop) => hop.trim().toUpperCase())
    .filter((hop) => hop !== '');
}
