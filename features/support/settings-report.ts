/*
 * Turns the station's configuration and some facts about the device into indented lines of text.
 * describeSettings sets the order of the lines, leaves the harder ones to small helpers, and drops
 * those that come out empty. Channel ids become names through channelWords, which looks them up in
 * the same configuration. The helpers work from their arguments alone, so ReportSettings has to
 * bring whatever the report tells. Tests compare some lines word for word, so a change of wording
 * shows there.
 */
import type { AppConfig } from '../../config/app-config';
import { describeMessageGroups } from '../../config/message-settings';
import type { LeaseStatus } from '../../engine/features/cloud';
import type { IosLocationAccess } from '../../engine/features/location';
import type { ViewFilter } from '../../engine/view-filter';
import type { Channel } from '../../links/channels/channel';
import { describeChannelPath } from '../../links/channels/channel-path';
import type { BeaconProfile } from '../beacon/beacon-profile';
import { describeIosLocation } from '../location/ios-access';

/** What the station is set to, and what decides how it behaves. */
export interface ReportSettings {
  readonly config: AppConfig;
  /** In which the app speaks now. */
  readonly language: string;
  readonly lease: LeaseStatus;
  /** Null where no system restricts the app. */
  readonly batteryExempt: boolean | null;
  /**
   * Null leaves the line about location access out.
   */
  readonly iosLocation: IosLocationAccess | null;
  /** The station runs in a page alone. */
  readonly onWeb: boolean;
  /**
   * Decides which sound settings are told: the desktop's named devices or the phone's numbered
   * inputs.
   */
  readonly onDesktop: boolean;
  /** Null where there can't be one. */
  readonly gpsReceiver: string | null;
  readonly databaseKey: string | null;
  /**
   * Printed as it stands; when there is no text, the line is left out.
   */
  readonly featureFlags: string;
  readonly serviceAlerts: string;
  readonly viewFilter: ViewFilter;
}

/** For people who help, in English whatever the app speaks. */
export function describeSettings(settings: ReportSettings): readonly string[] {
  const { config, language } = settings;
  // Channels that are switched off are among these too, so an id that points to one still gets its
  // name.
  const { channels } = config;
  // An entry may also be false, null or empty, where a condition doesn't hold or a helper has
  // nothing to say. Such entries must stay falsy, since that is how they are dropped at the end.
  const lines = [
    config.emergencyActive && 'EMERGENCY IS ON',
    `Station: ${config.callsign || 'no callsign'}, path ${hops(config.path)}`,
    `Other callsigns: ${listed(config.extraIdentities.map(({ callsign, ack }) => (ack ? callsign : `${callsign} (no acks)`)))}`,
    `Language: ${config.language === 'system' ? `system (${language})` : config.language}`,
    `Messages: route ${config.messageRoute}, send via ${channelWords(config.messageSendVia, channels)}, ids ${config.messageIdMode}, retry every ${config.messageRetrySeconds} s up to ${config.messageRetryAttempts} times, retry when heard ${config.retryWhenHeard}`,
    `Group messages: ${describeMessageGroups(config.messageGroups, true)}`,
    `Long messages: ${config.longMessages}${longFor(config, 'on')}${longFor(config, 'off')}`,
    `Missed messages: ${onOff(config.missedMessages)}; answers position queries ${onOff(config.answerPositionQueries)}, other queries ${onOff(config.answerOtherQueries)}`,
    `Quorvik: list from ${config.otaSource === 'aprs' ? 'the bot' : 'the internet'}, fall back to the other ${onOff(config.otaSourceFallback)}, ${config.otaSavedMessages.length} saved messages`,
    `Messages in parts shown as one: ${onOff(config.joinMessageParts)}`,
    `Net reminders: #APRSThursday ${onOff(config.netReminder)}, other nets ${listed(config.netReminderSlugs)}, time of day ${clock(config.netReminderMinute)}`,
    `Favorite services: ${listed(config.serviceFavorites)}`,
    `Winlink address: ${config.winlinkAddress}`,
    `Beaconing: ${onOff(config.beaconing)}`,
    `Units: ${config.units}, speed ${config.speedUnit === 'knots' ? 'knots' : 'same as units'}`,
    settings.gpsReceiver && `GPS receiver: ${settings.gpsReceiver}`,
    ...config.beacons.map((profile) => describeBeacon(profile, channels)),
    pathsOnRadios(channels),
    `${settings.onWeb ? 'Keep' : `Keep running in the background: ${onOff(config.backgroundRunning)}; keep`} screen on: ${config.keepScreenOn}`,
    batteryLine(settings),
    settings.featureFlags && `Feature flags: ${settings.featureFlags}`,
    settings.serviceAlerts && `Service alerts: ${settings.serviceAlerts}`,
    mapLine(settings),
    settings.iosLocation && `Location access (iOS): ${describeIosLocation(settings.iosLocation)}`,
    igateLine(config),
    `Digipeater: ${config.digipeater.enabled ? `on (${config.digipeater.preset})` : 'off'}`,
    sstvLine(settings),
    cwLine(settings),
    kissServerLine(config),
    `Packet, incoming calls: ${onOff(config.packetIncomingCalls)}`,
    settings.databaseKey && `Database key: ${settings.databaseKey}`,
    `Shared station: ${leaseWords(settings.lease)}`,
  ];
  // flatMap dissolves the empty array given for a falsy entry, so no blank line remains. The
  // others are indented by two spaces below the heading.
  return ['Settings:', ...lines.flatMap((line) => (line ? `  ${line}` : []))];
}

export function onOff(on: boolean): string {
  return on ? 'on' : 'off';
}

/**
 * An empty list joins to an empty string, which is falsy and so turns into "none".
 */
function listed(items: readonly string[]): string {
  return items.join(', ') || 'none';
}

/**
 * Joined without spaces, the way a path is written: WIDE1-1,WIDE2-1.
 */
function hops(path: readonly string[]): string {
  return path.join(',') || 'none';
}

/**
 * Takes minutes since midnight. Only the minutes are padded: 425 is 7 hours and 5 minutes, so it
 * gives "7:05".
 */
function clock(minuteOfDay: number): string {
  return `${Math.floor(minuteOfDay / 60)}:${String(minuteOfDay % 60).padStart(2, '0')}`;
}

/**
 * An empty list reads as "every channel". An id without a channel is kept and marked, so a
 * leftover setting can be seen: ch-2 and ch-9, where only ch-2 exists and is named Handheld, give
 * "Handheld, ch-9 (no such channel)".
 */
function channelWords(ids: readonly string[], channels: readonly Channel[]): string {
  const nameOf = (id: string) => channels.find((channel) => channel.id === id)?.name ?? `${id} (no such channel)`;
  return ids.map(nameOf).join(', ') || 'every channel';
}

/**
 * Picks the stations whose own setting equals the choice, so the line needs one call for "on" and
 * one for "off". With two stations on and none off, the first call gives "; on for A, B" and the
 * second adds nothing.
 */
function longFor({ longMessageStations }: AppConfig, choice: 'on' | 'off'): string {
  const stations = Object.keys(longMessageStations).filter((station) => longMessageStations[station] === choice);
  return stations.length === 0 ? '' : `; ${choice} for ${stations.join(', ')}`;
}

function describeBeacon(profile: BeaconProfile, channels: readonly Channel[]): string {
  const { name, enabled, kind, rateMode, intervalSeconds, route, sendVia, path, positionAmbiguity, format } = profile;
  // The interval is told for a fixed rate alone; under smart beaconing the stored number is left
  // out.
  const rate = rateMode === 'smart' ? 'smart beaconing' : `every ${intervalSeconds} s`;
  return `Beacon "${name}" (${onOff(enabled)}): ${kind}, ${rate}, route ${route}, via ${channelWords(sendVia, channels)}, path ${hops(path)}, ambiguity ${positionAmbiguity}, format ${format}`;
}

/**
 * Channels for which describeChannelPath returns null are skipped. If none is left, the result is
 * null and the whole line goes.
 */
function pathsOnRadios(channels: readonly Channel[]): string | null {
  const paths = channels.flatMap((channel) => {
    const path = describeChannelPath(channel);
    return path === null ? [] : [`${channel.name} ${path}`];
  });
  return paths.length === 0 ? null : `Path on each radio: ${paths.join('; ')}`;
}

function batteryLine({ batteryExempt }: ReportSettings): string | null {
  // Null and false must be told apart here: null means there is nothing to report, while false
  // gives the warning. A plain test for falsy would hide it.
  if (batteryExempt === null) return null;
  return `Battery optimisation: ${batteryExempt ? 'exempt' : 'NOT exempt (Android may stop the app in the background)'}`;
}

/**
 * Keyed by the values of the filter's origin, so a further origin needs its words here.
 */
const ORIGINS = { all: 'all', rf: 'RF only', is: 'internet only' } as const;

function mapLine({ config: { worldEnabled, mapLayers, channels }, viewFilter }: ReportSettings): string {
  const { origin, maxAgeMin, kinds, channels: seen, pinnedOnly, viaIssOnly, hideGlobal } = viewFilter;
  // The setting outranks the map layer: while it is off, the layer's own switch isn't told, even
  // if it is on.
  const world = worldEnabled ? onOff(mapLayers.world) : 'off in Settings';
  // Compared with null rather than tested for falsy, so that an age of 0 would read "0 min" and
  // not "any age".
  const age = maxAgeMin === null ? 'any age' : `${maxAgeMin} min`;
  const via = seen === null ? 'all' : channelWords(seen, channels);
  const hidden = hideGlobal ? ', global stations hidden' : '';
  return `Map: Global stations ${world}; view filter heard via ${ORIGINS[origin]}, within ${age}, kinds ${kinds?.join(', ') ?? 'all'}, channels ${via}, pinned only ${onOff(pinnedOnly)}, via ISS only ${onOff(viaIssOnly)}${hidden}; older stations fade ${onOff(mapLayers.fade)}`;
}

function igateLine({ igate: { toInternet, toRf, directOnly, messages, positions } }: AppConfig): string {
  // The finer switches are told when at least one direction is on; with both off they are left
  // out.
  const more = `, direct only ${onOff(directOnly)}, messages ${onOff(messages)}, positions ${onOff(positions)}`;
  return `IGate: to internet ${onOff(toInternet)}, to RF ${onOff(toRf)}${toInternet || toRf ? more : ''}`;
}

/**
 * The id decides and not the name, so a name that is still stored beside an empty id isn't shown.
 */
function soundDevice(id: string, name: string): string {
  return id === '' ? 'system default' : `"${name}"`;
}

/**
 * Types other than 0 are printed as the bare number, without a name.
 */
function phoneInput(type: number): string {
  return type === 0 ? 'automatic' : `device type ${type}`;
}

function sstvLine({ config, onDesktop }: ReportSettings): string {
  // Used for the phone, where the volume follows each switch that is on. The desktop wording gives
  // the volume once, next to the speakers that both switches share.
  const speaker = (on: boolean) => (on ? `on at ${config.sstvSpeakerVolume}%` : 'off');
  const devices = onDesktop
    ? `input ${soundDevice(config.sstvDesktopInputId, config.sstvDesktopInputName)}, output ${soundDevice(config.sstvDesktopOutputId, config.sstvDesktopOutputName)}, heard on the speakers ${onOff(config.sstvSpeaker)}, sent pictures on the speakers ${onOff(config.sstvSendSpeaker)}, speakers ${soundDevice(config.sstvDesktopSpeakerId, config.sstvDesktopSpeakerName)} at ${config.sstvSpeakerVolume}%`
    : `input ${phoneInput(config.sstvInputDevice)}, phone speaker ${speaker(config.sstvSpeaker)}, sent pictures on the speaker ${speaker(config.sstvSendSpeaker)}`;
  return `SSTV: mode ${config.sstvMode === '' ? 'Auto' : `${config.sstvMode} (locked)`}, ${devices}, save every picture ${onOff(config.sstvAutoSave)}, record ${onOff(config.sstvRecord)}, ISS sky chart ${onOff(config.sstvSkyChart)}; sends ${config.sstvSendMode}, callsign on the picture ${onOff(config.sstvSendCallsign)}, CW ID ${onOff(config.sstvCwId)}, held for VOX ${onOff(config.sstvCwHold)}`;
}

function cwLine({ config, onDesktop }: ReportSettings): string {
  const { cwListenPitchHz, cwSpacingWpm, cwWpm } = config;
  // 0 means no fixed pitch. With 700 the line reads "700 Hz ±100 only".
  const band = cwListenPitchHz === 0 ? 'the whole band' : `${cwListenPitchHz} Hz ±100 only`;
  const devices = onDesktop
    ? `input ${soundDevice(config.cwDesktopInputId, config.cwDesktopInputName)}, output ${soundDevice(config.cwDesktopOutputId, config.cwDesktopOutputName)}`
    : `input ${phoneInput(config.cwInputDevice)}`;
  // Spacing is told when it is slower than the sending speed: at 20 WPM a spacing of 12 gives "
  // spaced to 12", while 0, 20 or 25 add nothing.
  const spacing = cwSpacingWpm > 0 && cwSpacingWpm < cwWpm ? ` spaced to ${cwSpacingWpm}` : '';
  return `CW: reads ${band}, ${devices}; sends ${cwWpm} WPM${spacing} at ${config.cwPitchHz} Hz, held for VOX ${onOff(config.cwHold)}; VOX hold tone ${config.voxHoldDb} dB (CW and the SSTV ID)`;
}

function kissServerLine({ kissServer, channels }: AppConfig): string {
  const { enabled, port, reach, transmit } = kissServer;
  // While the server is off, its port, reach and channels aren't told, although they stay in the
  // configuration.
  if (!enabled) return 'KISS server: off';
  const openTo = reach === 'network' ? 'open to the network' : 'this computer only';
  return `KISS server: on, port ${port}, ${openTo}, channels ${channelWords(kissServer.channels, channels)}, programs may send ${onOff(transmit)}`;
}

/**
 * There is no default case, so a kind added to LeaseStatus needs its own words here for the
 * function to go on returning a string.
 */
function leaseWords(lease: LeaseStatus): string {
  switch (lease.kind) {
    case 'free':
      return 'not in play';
    case 'here':
      return `this device holds ${lease.station}`;
    case 'elsewhere':
      return `${lease.station} is held by ${lease.holderName}`;
  }
}
