// Types and defaults of the features come from their rule modules: leaves without screens, which know this folder by its
// types alone. A value imported the other way would go round in a circle and find constants that aren't there yet.
import type { BeaconProfile } from '../features/beacon/beacon-profile';
import type { SavedPacket } from '../features/composer/saved-packet';
import {
  CW_DEFAULT_PITCH,
  CW_DEFAULT_WPM,
  type CwMacro,
  DEFAULT_CW_MACROS,
  VOX_HOLD_DEFAULT_DB,
} from '../features/cw/cw-settings';
import type { DashboardTile } from '../features/dashboard/placement';
import { ISS_ALERT_DEFAULT_LEADS } from '../features/iss/pass-alerts';
import { SKY_LINE_DEFAULT } from '../features/iss/sky-chart';
import { DEFAULT_MAP_LAYERS, type MapLayers } from '../features/map/map-options';
import type { OtaListSort } from '../features/ota/host-order';
import type { OtaSavedMessage } from '../features/ota/saved-messages';
import { SSTV_SPEAKER_DEFAULT } from '../features/sstv/speaker-volume';
import { SITE_ON_AIR } from '../foundation/build-settings';
import type { UnitSystem } from '../foundation/format-measure';
import type { LanguageSetting } from '../foundation/language';
import { type Channel, channelById, defaultChannels } from '../links/channel';
import type { UsbDtrChoices } from '../links/usb-devices';
import { DEFAULT_DIGIPEATER, type DigipeaterSettings } from './digipeater-settings';
import { type ExtraIdentity, normalizeExtraIdentities } from './identities';
import { DEFAULT_IGATE, type IgateSettings } from './igate-settings';
import { DEFAULT_KISS_SERVER, type KissServerSettings, normalizeKissServer } from './kiss-server-settings';
import {
  asMessageGroups,
  asMessageSendVia,
  DEFAULT_MESSAGE_GROUPS,
  type LongMessageMode,
  type LongMessageStations,
  type MessageGroup,
  type MessageRetryAttempts,
  type MessageRetrySeconds,
  type MessageRoute,
} from './message-settings';
import {
  DEFAULT_MESSAGE_TEMPLATES,
  DEFAULT_TEMPLATE_GROUPS,
  type TemplateGroups,
  type Templates,
} from './message-templates';
import { DEFAULT_NAV_ORDER, type NavOrder } from './nav-order';

/**
 * What the user decided, in one record: loaded at boot, changed only through the engine's `updateConfig`, and saved
 * whole. A key of a newer version that this one doesn't know stays in the record and is written back.
 */
export interface AppConfig {
  // The station. Its path and symbol only serve a new station beacon; afterwards that beacon's own hold.
  readonly callsign: string;
  readonly path: readonly string[];
  readonly extraIdentities: readonly ExtraIdentity[];
  readonly symbolTable: string;
  readonly symbolCode: string;
  readonly onboardingCompleted: boolean;
  /** When the user declared to hold a licence, in seconds (every other time is in milliseconds); 0 means never. */
  readonly licenseAgreedAt: number;

  // Links
  readonly channels: readonly Channel[];
  readonly usbDtrByDevice: UsbDtrChoices;

  // Beacons, emergency, packets
  /** The station beacon comes first. */
  readonly beacons: readonly BeaconProfile[];
  readonly beaconing: boolean;
  readonly emergencyActive: boolean;
  readonly emergencyStartedAt: number;
  readonly emergencyText: string;
  readonly mapSosButton: boolean;
  readonly beaconNoticeDismissed: boolean;
  readonly batteryNoticeDismissed: boolean;
  readonly savedPackets: readonly SavedPacket[];

  // Messages
  readonly messageIdMode: MessageIdMode;
  readonly messageRetrySeconds: MessageRetrySeconds;
  readonly messageRetryAttempts: MessageRetryAttempts;
  readonly messageRoute: MessageRoute;
  /** Ids of channels; none means all. */
  readonly messageSendVia: readonly string[];
  readonly messageGroups: readonly MessageGroup[];
  readonly longMessages: LongMessageMode;
  readonly longMessageStations: LongMessageStations;
  readonly messageTemplates: Templates;
  readonly messageTemplateGroups: TemplateGroups;
  /** Whether a failed message waits until its station is heard again. */
  readonly retryWhenHeard: 'ask' | 'always' | 'never';
  readonly joinMessageParts: boolean;
  readonly groupStationSsids: boolean;
  readonly answerPositionQueries: boolean;
  readonly answerOtherQueries: boolean;
  readonly qrxAutoPull: boolean;
  readonly missedMessages: boolean;
  readonly winlinkAddress: string;
  readonly showServiceCommands: boolean;
  readonly serviceFavorites: readonly string[];

  // What runs by itself
  readonly igate: IgateSettings;
  readonly digipeater: DigipeaterSettings;
  readonly kissServer: KissServerSettings;
  readonly packetIncomingCalls: boolean;
  readonly packetLineTimes: boolean;
  readonly backgroundRunning: boolean;

  // Map
  readonly mapLayers: MapLayers;
  readonly mapFollowSource: 'gps' | 'beacon';
  readonly mapCoverageScope: 'mine' | 'everyone';
  readonly mapCacheMb: number;
  readonly mapAppearance: PinnedAppearance;
  readonly mapProjection: MapProjection;
  readonly mapTextSize: MapMarkSize;
  readonly mapSymbolSize: MapMarkSize;
  readonly worldEnabled: boolean;

  // Stations
  readonly stationListSort: 'distance' | 'recent';
  readonly deviceIdUrl: string;
  readonly deviceIdAutoUpdate: boolean;
  readonly mobileAlerts: boolean;
  readonly mobileAlertRangeKm: number;
  readonly mobileAlertFrequency: 'any' | 'withFrequency';

  // ISS passes. Alerts come between two minutes of the day; the same twice means all day.
  readonly issBeaconWhenHeard: boolean;
  readonly issPassAlerts: boolean;
  readonly issPassAlertFrom: number;
  readonly issPassAlertUntil: number;
  readonly issPassAlertMinElevation: number;
  readonly issPassAlertLeads: readonly number[];
  readonly issPassPicks: readonly number[];
  readonly issPassLineElevation: number;

  // Nets
  readonly netReminder: boolean;
  readonly netReminderMinute: number;
  readonly netReminderSlugs: readonly string[];

  // On the air
  readonly otaSource: 'internet' | 'aprs';
  readonly otaSourceFallback: boolean;
  readonly otaListSort: OtaListSort;
  readonly otaSavedMessages: readonly OtaSavedMessage[];
  readonly otaQslMessage: string;
  readonly otaHostComment: string;
  readonly otaChaseMessage: string;
  /** The id of a share card's design; empty for the built-in one. */
  readonly otaCardDesign: string;
  readonly archivedOtaOps: readonly string[];
  /** The start of the hosted op whose notice was dismissed; the same for the next one. */
  readonly otaWrapUpDismissed: number;
  readonly otaAtMaxDismissed: number;

  // SSTV
  /** The name of a mode; empty to tell it from the signal. */
  readonly sstvMode: string;
  readonly sstvAutoSave: boolean;
  readonly sstvRecord: boolean;
  readonly sstvSendMode: string;
  readonly sstvSendText: string;
  readonly sstvSendCallsign: boolean;
  readonly sstvCwId: boolean;
  readonly sstvCwHold: boolean;
  readonly sstvSkyChart: boolean;
  readonly sstvInputDevice: number;
  readonly sstvSpeaker: boolean;
  readonly sstvSendSpeaker: boolean;
  readonly sstvSpeakerVolume: number;
  readonly sstvDesktopInputId: string;
  readonly sstvDesktopInputName: string;
  readonly sstvDesktopOutputId: string;
  readonly sstvDesktopOutputName: string;
  readonly sstvDesktopSpeakerId: string;
  readonly sstvDesktopSpeakerName: string;

  // Morse
  readonly cwWpm: number;
  readonly cwSpacingWpm: number;
  readonly cwPitchHz: number;
  readonly cwHold: boolean;
  /** The tone that keeps a voice-keyed radio transmitting between signs, in dB below the Morse tone; SSTV shares it. */
  readonly voxHoldDb: number;
  readonly cwListenPitchHz: number;
  readonly cwInputDevice: number;
  readonly cwDesktopInputId: string;
  readonly cwDesktopInputName: string;
  readonly cwDesktopOutputId: string;
  readonly cwDesktopOutputName: string;
  readonly cwMacros: readonly CwMacro[];

  // Display and device
  readonly units: UnitSystem;
  readonly speedUnit: 'auto' | 'knots';
  readonly clockFormat: '24h' | '12h';
  readonly appearance: 'system' | 'light' | 'dark';
  readonly language: LanguageSetting;
  readonly keepScreenOn: 'off' | 'map' | 'always';
  readonly screenRotation: ScreenRotation;
  readonly animations: boolean;
  readonly haptics: boolean;
  readonly navOrder: NavOrder;
  /** Null for the built-in tiles. */
  readonly dashboard: readonly DashboardTile[] | null;
  readonly carAppearance: PinnedAppearance;
  readonly carUsage: CarUsage;

  // Privacy, and how many days the station remembers; null keeps everything
  readonly analyticsConsent: 'unset' | 'granted' | 'denied';
  readonly crashReporting: boolean;
  readonly packetLogDays: number | null;
  readonly trackDays: number | null;
  readonly coverageDays: number | null;
}

/** Some keys with their new values. */
export type ConfigPatch = Partial<AppConfig>;

/** A patch, or how the newest record leads to one; null changes nothing. */
export type ConfigChange = ConfigPatch | ((config: AppConfig) => ConfigPatch | null);

type MessageIdMode = 'reply-ack' | 'numbered' | 'none';
export type PinnedAppearance = 'auto' | 'light' | 'dark';
export type MapProjection = 'flat' | 'globe';
export type MapMarkSize = 'normal' | 'large' | 'largest';
export type ScreenRotation = 'auto' | 'portrait' | 'landscape';

/** How much the display of a car is used. */
export interface CarUsage {
  readonly sessions: number;
  readonly beacons: number;
  readonly lastUsedAt: number | null;
}

/** Where the record is stored, and which of its fields mean something on one device only: backups keep them apart. */
export const CONFIG_KEY = 'app.config';
export const DEVICE_CONFIG_FIELDS = { [CONFIG_KEY]: ['channels', 'usbDtrByDevice'] } as const;

/** A change of one of these rebuilds the links. */
export const TRANSPORT_CONFIG_KEYS = ['channels', 'usbDtrByDevice', 'callsign', 'extraIdentities'] as const;

export const NO_CAR_USAGE: CarUsage = { sessions: 0, beacons: 0, lastUsedAt: null };

/** Links go on while the app isn't in front. */
export const DEFAULT_BACKGROUND_RUNNING = true;

export const DEFAULT_MAP_CACHE_MB = 250;

/** 15 miles. */
export const DEFAULT_RANGE_KM = 24.14;

/** 19:00 */
export const NET_REMINDER_DEFAULT_MINUTE = 1140;

/** The public database of the programs and devices behind destination calls. */
export const DEFAULT_DEVICE_ID_URL = 'https://aprs-deviceid.aprsfoundation.org/tocalls.dense.json';

export const SSTV_SEND_DEFAULT_MODE = 'Robot 36';

/** What holds until the operator decides otherwise. A record that was loaded always has a station beacon as well. */
export const DEFAULT_CONFIG: AppConfig = {
  callsign: '',
  path: ['WIDE1-1', 'WIDE2-1'],
  extraIdentities: [],
  symbolTable: '/',
  symbolCode: '-',
  onboardingCompleted: false,
  licenseAgreedAt: 0,

  channels: defaultChannels(),
  usbDtrByDevice: {},

  beacons: [],
  beaconing: false,
  emergencyActive: false,
  emergencyStartedAt: 0,
  emergencyText: '',
  mapSosButton: false,
  beaconNoticeDismissed: false,
  batteryNoticeDismissed: false,
  savedPackets: [],

  messageIdMode: 'reply-ack',
  messageRetrySeconds: 30,
  messageRetryAttempts: 6,
  messageRoute: 'all',
  messageSendVia: [],
  messageGroups: DEFAULT_MESSAGE_GROUPS,
  longMessages: 'off',
  longMessageStations: {},
  messageTemplates: DEFAULT_MESSAGE_TEMPLATES,
  messageTemplateGroups: DEFAULT_TEMPLATE_GROUPS,
  retryWhenHeard: 'ask',
  joinMessageParts: true,
  groupStationSsids: true,
  answerPositionQueries: false,
  answerOtherQueries: true,
  qrxAutoPull: false,
  missedMessages: true,
  winlinkAddress: 'WLNK',
  showServiceCommands: false,
  serviceFavorites: [],

  igate: DEFAULT_IGATE,
  digipeater: DEFAULT_DIGIPEATER,
  kissServer: DEFAULT_KISS_SERVER,
  packetIncomingCalls: true,
  packetLineTimes: true,
  backgroundRunning: DEFAULT_BACKGROUND_RUNNING,

  mapLayers: DEFAULT_MAP_LAYERS,
  mapFollowSource: 'gps',
  mapCoverageScope: 'mine',
  mapCacheMb: DEFAULT_MAP_CACHE_MB,
  mapAppearance: 'auto',
  mapProjection: 'flat',
  mapTextSize: 'normal',
  mapSymbolSize: 'normal',
  worldEnabled: true,

  stationListSort: 'distance',
  deviceIdUrl: DEFAULT_DEVICE_ID_URL,
  deviceIdAutoUpdate: true,
  mobileAlerts: false,
  mobileAlertRangeKm: DEFAULT_RANGE_KM,
  mobileAlertFrequency: 'any',

  issBeaconWhenHeard: false,
  issPassAlerts: false,
  issPassAlertFrom: 0,
  issPassAlertUntil: 0,
  issPassAlertMinElevation: 10,
  issPassAlertLeads: ISS_ALERT_DEFAULT_LEADS,
  issPassPicks: [],
  issPassLineElevation: SKY_LINE_DEFAULT,

  netReminder: false,
  netReminderMinute: NET_REMINDER_DEFAULT_MINUTE,
  netReminderSlugs: [],

  otaSource: 'internet',
  otaSourceFallback: true,
  otaListSort: 'nearest',
  otaSavedMessages: [],
  otaQslMessage: 'Thx for the chase! 73',
  otaHostComment: `Op via ${SITE_ON_AIR}`,
  otaChaseMessage: '73',
  otaCardDesign: '',
  archivedOtaOps: [],
  otaWrapUpDismissed: 0,
  otaAtMaxDismissed: 0,

  sstvMode: '',
  sstvAutoSave: false,
  sstvRecord: true,
  sstvSendMode: SSTV_SEND_DEFAULT_MODE,
  sstvSendText: '',
  sstvSendCallsign: true,
  sstvCwId: true,
  sstvCwHold: false,
  sstvSkyChart: false,
  sstvInputDevice: 0,
  sstvSpeaker: false,
  sstvSendSpeaker: false,
  sstvSpeakerVolume: SSTV_SPEAKER_DEFAULT,
  sstvDesktopInputId: '',
  sstvDesktopInputName: '',
  sstvDesktopOutputId: '',
  sstvDesktopOutputName: '',
  sstvDesktopSpeakerId: '',
  sstvDesktopSpeakerName: '',

  cwWpm: CW_DEFAULT_WPM,
  cwSpacingWpm: 0,
  cwPitchHz: CW_DEFAULT_PITCH,
  cwHold: false,
  voxHoldDb: VOX_HOLD_DEFAULT_DB,
  cwListenPitchHz: 0,
  cwInputDevice: 0,
  cwDesktopInputId: '',
  cwDesktopInputName: '',
  cwDesktopOutputId: '',
  cwDesktopOutputName: '',
  cwMacros: DEFAULT_CW_MACROS,

  units: 'imperial',
  speedUnit: 'auto',
  clockFormat: '24h',
  appearance: 'system',
  language: 'system',
  keepScreenOn: 'off',
  screenRotation: 'auto',
  animations: true,
  haptics: true,
  navOrder: DEFAULT_NAV_ORDER,
  dashboard: null,
  carAppearance: 'auto',
  carUsage: NO_CAR_USAGE,

  analyticsConsent: 'unset',
  crashReporting: true,
  packetLogDays: 30,
  trackDays: 7,
  coverageDays: 730,
};

/** Whether the station can do anything: it has a name and a link. A placeholder callsign counts. */
export function isConfigured({ callsign, channels }: AppConfig): boolean {
  return callsign.trim() !== '' && channels.some(({ enabled }) => enabled);
}

export function patchOf(change: ConfigChange, newest: AppConfig): ConfigPatch | null {
  return typeof change === 'function' ? change(newest) : change;
}

export function patchedConfig(config: AppConfig, patch: ConfigPatch): AppConfig {
  const next = withoutGoneChannels({ ...config, ...patch }, config.channels);
  if (next.callsign === config.callsign && !('extraIdentities' in patch)) return next;
  return { ...next, extraIdentities: normalizeExtraIdentities(next.extraIdentities, next.callsign) };
}

/** The ids of all channels that settings name, also of those that are gone. */
export function namedChannelIds(config: AppConfig): readonly string[] {
  const { beacons, savedPackets, messageSendVia, messageGroups, kissServer } = config;
  return [
    ...[...beacons, ...savedPackets, ...messageGroups].flatMap(({ sendVia }) => sendVia),
    ...messageSendVia,
    ...kissServer.channels,
  ];
}

/** What names other channels as well goes on with those. */
function withoutGoneChannels(config: AppConfig, previous: readonly Channel[]): AppConfig {
  const { channels, messageSendVia, messageGroups, kissServer } = config;
  if (previous.every(({ id }) => channelById(channels, id) !== null)) return config;
  return {
    ...config,
    messageSendVia: asMessageSendVia(messageSendVia, channels),
    messageGroups: asMessageGroups(messageGroups, channels),
    kissServer: normalizeKissServer(kissServer, channels),
  };
}
