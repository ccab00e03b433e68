import { type Callsign, formatCallsign, isIssHop, parseRfCallsign } from '../../core';
import { LINK_KINDS } from '../link-kinds';
import { type AudioModemMode, effectiveModemMode } from '../sound/audio-channel';
import { type Channel, type ChannelPatch, channelById, RADIO_CHANNEL_TYPES } from './channel';
import { namesChannel } from './channel-ids';

/** The station's path, none, or one of the channel's own. */
export const CHANNEL_PATH_MODES = ['station', 'none', 'custom'] as const;

/** At 300 baud a beacon takes seconds, on frequencies that half a continent shares. */
export const HF_BEACON_MIN_SECONDS = 600;

const CHANNEL_TAG_MAX = 4;

export function channelHasPath(channel: Pick<Channel, 'type'>): boolean {
  return RADIO_CHANNEL_TYPES.has(channel.type);
}

/** The hops that the channel prescribes, or null where frames keep their own. */
export function channelPathOverride(channel: Channel): readonly string[] | null {
  if (!channelHasPath(channel) || channel.pathMode === 'station') return null;
  return channel.pathMode === 'none' ? [] : channel.customPath;
}

/** The path that a frame gets on a channel, or null where it keeps its own. */
export function channelLinkPath(
  channels: readonly Channel[],
  channelId: string,
  framePath: readonly Callsign[] = [],
): readonly Callsign[] | null {
  // A frame for the space station is lost without its path, whatever the channel usually does.
  const [firstHop] = framePath;
  if (firstHop && isIssHop(formatCallsign(firstHop))) return null;
  const channel = channelById(channels, channelId);
  const override = channel && channelPathOverride(channel);
  if (!override) return null;
  return override.map(parseRfCallsign).filter((hop): hop is Callsign => hop !== null && !hop.used);
}

export function parseChannelPathText(text: string): readonly string[] {
  return text
    .toUpperCase()
    .split(/[\s,]+/)
    .filter((hop) => hop !== '');
}

/** Digipeaters on HF are rare and slow everybody down, so a channel that moves there starts without a path. */
export function modemModePatch(channel: Channel, audioModemMode: AudioModemMode): ChannelPatch {
  const movesToHf = audioModemMode === 'hf300' && channel.audioModemMode !== 'hf300';
  return movesToHf ? { audioModemMode, pathMode: 'none' } : { audioModemMode };
}

/** What of a beacon says how often it is sent, and where. */
interface BeaconRate {
  readonly enabled: boolean;
  /** Channel ids; none means every channel. */
  readonly sendVia: readonly string[];
  readonly rateMode: string;
  readonly intervalSeconds: number;
  readonly smart: { readonly fastRateSeconds: number; readonly minTurnSeconds: number };
}

export function beaconShortestGapSeconds(beacon: Pick<BeaconRate, 'rateMode' | 'intervalSeconds' | 'smart'>): number {
  if (beacon.rateMode === 'fixed') return beacon.intervalSeconds;
  return Math.min(beacon.smart.fastRateSeconds, beacon.smart.minTurnSeconds);
}

/** The beacons that are sent too often for this channel, if it is one on HF. */
export function fastBeaconsOnHf<Beacon extends BeaconRate>(
  channel: Channel,
  beacons: readonly Beacon[],
  hfAllowed: boolean,
): readonly Beacon[] {
  if (channel.type !== 'audio' || effectiveModemMode(channel.audioModemMode, hfAllowed) !== 'hf300') return [];
  return beacons.filter(
    (beacon) =>
      beacon.enabled &&
      namesChannel(beacon.sendVia, channel.id) &&
      beaconShortestGapSeconds(beacon) < HF_BEACON_MIN_SECONDS,
  );
}

/** For logs, which are in English. */
export function describeChannelPath(channel: Channel): string | null {
  if (!channelHasPath(channel)) return null;
  if (channel.pathMode !== 'custom') return channel.pathMode;
  return channel.customPath.length === 0 ? 'custom (empty, sends none)' : `custom ${channel.customPath.join(',')}`;
}

/** Links that exist without a channel, or existed before there were channels: logged packets name them. */
const FIXED_LINKS = new Map([
  ['aprs-is', { tag: 'IS', name: 'APRS-IS' }],
  ['bt-tnc', { tag: 'BT', name: 'Bluetooth TNC' }],
  ['usb-tnc', { tag: 'USB', name: 'USB TNC' }],
  ['audio-modem', { tag: 'AUD', name: 'Audio modem' }],
  ['kiss-tcp', { tag: 'NET', name: 'Network TNC' }],
  ['replay-file', { tag: 'FILE', name: 'Capture file' }],
]);

/** A few letters that stand for a link on a packet line. */
export function channelTag(transportId: string): string {
  return FIXED_LINKS.get(transportId)?.tag ?? (shortened(transportId, 3) || '?');
}

/** The tag of a configured channel: its type, or its name where several channels have that type. */
export function channelTagFor(channels: readonly Channel[], transportId: string): string {
  const channel = channelById(channels, transportId);
  if (channel === null) return channelTag(transportId);
  const isOnlyOne = channels.filter(({ type }) => type === channel.type).length === 1;
  return (!isOnlyOne && shortened(channel.name, CHANNEL_TAG_MAX)) || LINK_KINDS[channel.type].tag;
}

/** The links a logged packet came or went by. */
interface LoggedLinks {
  readonly transportId: string;
  /** For a packet of the station's own. */
  readonly sentVia?: readonly string[];
}

export function channelTags(packet: LoggedLinks): string {
  return tagsOf(packet, channelTag);
}

export function channelTagsFor(channels: readonly Channel[], packet: LoggedLinks): string {
  return tagsOf(packet, (transportId) => channelTagFor(channels, transportId));
}

export function channelName(transportId: string): string {
  return FIXED_LINKS.get(transportId)?.name ?? transportId;
}

export function channelNameFor(channels: readonly Channel[], transportId: string): string {
  return channelById(channels, transportId)?.name ?? channelName(transportId);
}

function tagsOf({ transportId, sentVia = [] }: LoggedLinks, tagOf: (transportId: string) => string): string {
  const ids = sentVia.length === 0 ? [transportId] : sentVia;
  return [...new Set(ids.map(tagOf))].join(' ');
}

function shortened(name: string, length: number): string {
  return name
    .replace(/[^A-Za-z0-9]/g, '')
    .slice(0, length)
    .toUpperCase();
}
