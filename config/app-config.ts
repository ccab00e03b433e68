import type { BeaconProfile } from '../features/beacon/beacon-profile';
import type { SavedPacket } from '../features/composer/composed-packet';
import type { CwMacro } from '../features/cw/cw-settings';
import type { DashboardTile } from '../features/dashboard/placement';
import type { MapLayers } from '../features/map/map-options';
import type { OtaListSort } from '../features/ota/host-order';
import type { OtaSavedMessage } from '../features/ota/saved-messages';
import type { UnitSystem } from '../foundation/format-measure';
import type { LanguageSetting } from '../foundation/language';
import type { Channel } from '../links/channel';
import type { UsbDtrChoices } from '../links/usb-devices';
import type { DigipeaterSettings } from './digipeater-settings';
import type { ExtraIdentity } from './identities';
import type { IgateSettings } from './igate-settings';
import type { KissServerSettings } from './kiss-server-settings';
import type { LongMessageMode, LongMessageStations, MessageGroup, MessageRoute } from './message-settings';
import type { MessageTemplate, TemplateGroup } from './message-templates';
import type { NavOrder } from './nav-order';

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
  readonly messageRetrySeconds: number;
  readonly messageRetryAttempts: number;
  readonly messageRoute: MessageRoute;
  /** Ids of channels; none means all. */
  readonly messageSendVia: readonly string[];
  readonly messageGroups: readonly MessageGroup[];
  readonly longMessages: LongMessageMode;
  readonly longMessageStations: LongMessageStations;
  readonly messageTemplates: readonly MessageTemplate[];
  readonly messageTemplateGroups: readonly TemplateGroup[];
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

/** What changes of the record: some keys with their new values, or how to tell them from the newest record. */
export type ConfigPatch = Partial<AppConfig>;
export type ConfigChange = ConfigPatch | ((config: AppConfig) => ConfigPatch | null);

export type MessageIdMode = 'reply-ack' | 'numbered' | 'none';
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
