import type { AppConfig, ConfigChange } from '../config/app-config';
import type { LongMessageDecision } from '../config/message-settings';
import type { Callsign, DeviceInfo } from '../core';
import type { BeaconNowOptions } from '../features/beacon/beacon-controller';
import type { BeaconStatus } from '../features/beacon/beacon-status';
import type { PacketDraft } from '../features/composer/compose-packet';
import type { ComposedSendResult, RepeatStatus } from '../features/composer/composed-packets';
import type { DigipeaterState } from '../features/digipeater/digipeater-state';
import type { IgateState } from '../features/igate/igate-state';
import type { KissServerState } from '../features/kiss-server/kiss-server-state';
import type {
  PacketCall,
  PacketConnectOptions,
  PacketConnectResult,
  PacketSession,
  PacketTranscript,
} from '../features/packet-sessions/packet-session';
import type { ManifestIssue, ServiceManifest } from '../features/services/manifest';
import type { ServiceRegistry } from '../features/services/service-directory';
import type { DeviceIdStatus, MicEDeviceMatch } from '../features/stations/device-ids';
import type { MobileApproach } from '../features/stations/mobiles/mobile-approach';
import type { TransportKind, TransportState } from '../links/transport';
import type { AppMailSyncReason } from '../messaging/app-mail-client';
import type { Buddy, BuddyKind } from '../messaging/buddies';
import type { StopOutcome } from '../messaging/delivery-status';
import type { HeldTo } from '../messaging/delivery-tracker';
import type { TransientOutcome } from '../messaging/messaging-types';
import type { QueryRecord } from '../messaging/station-queries';
import type { HeardWatch } from '../messaging/watches';
import type {
  AprsObject,
  BackupFile,
  BackupImportResult,
  BackupSections,
  BlockedStation,
  ConversationPart,
  CoverageCell,
  CoverageQuery,
  DeliveryState,
  DeliveryVia,
  EmailRow,
  HeardDirect,
  Message,
  PacketCopy,
  PacketListOptions,
  PacketLogEntry,
  PacketLogExportResult,
  PacketLogRange,
  PacketLogStats,
  ReceptionGap,
  SearchHit,
  Station,
  StatsStore,
  StoredPacket,
  Stretch,
  TelemetryDefinitionSet,
  Thread,
  ThreadKind,
  ThreadQuery,
  TrackOrigin,
  TrackPoint,
  WorldCache,
} from '../storage';
import type { AccountAnswer, AuthHeaders, LeaseStatus, SyncChoice, SyncChoices, SyncStatus } from './features/cloud';
import type { SocialLink } from './features/link-lists';
import type { IosLocationAccess } from './features/location';
import type { ViewFilter } from './view-filter';

/**
 * The station as screens see it: what `useEngine` gives. Its state changes, its operations keep their identity until the
 * window has lost its station and attached again. One that comes too early waits until the station is up, and fails with the
 * reason if it can't start.
 */
export interface AppEngine extends EngineState, DerivedState, EngineOperations, WindowOperations {}

/** What the station publishes about itself, all of it plain data. */
export interface EngineState {
  readonly ready: boolean;
  /** Schema versions, while the database is brought up to date. */
  readonly migrating: { readonly from: number; readonly to: number } | null;
  /** Why the station couldn't start; once it runs, a line for each link whose last dial failed. */
  readonly error: string | null;
  /** The disk is full, or has become read-only. */
  readonly storesNothing: boolean;
  readonly config: AppConfig;
  /** Counts the changes of the configuration, so that a patch can tell which one it was made from. */
  readonly configVersion: number;
  readonly installId: string | null;
  readonly syncStatus: SyncStatus;
  readonly lease: LeaseStatus;
  readonly beacon: BeaconStatus;
  /** The emergency is over and its all-clear on the way: whether that has to wait for a link shows in a moment. */
  readonly isStandingDown: boolean;
  readonly backgroundLinkError: string | null;
  /** Null on every other system. */
  readonly iosLocation: IosLocationAccess | null;
  readonly sendError: SendError | null;
  /** By the id of a message: the links that failed to take it, each with its name and the reason. */
  readonly missedLinks: ReadonlyMap<string, ReadonlyMap<string, string>>;
  readonly viewFilter: ViewFilter;
  readonly threadKinds: ReadonlySet<ThreadKind>;
  readonly userServices: readonly ServiceManifest[];
  readonly serviceIssues: readonly ManifestIssue[];
  /** By the id of the saved packet. */
  readonly packetRepeats: ReadonlyMap<string, RepeatStatus>;
  readonly stationQueries: readonly QueryRecord[];
  readonly aprsIsBuddies: readonly Buddy[];
  readonly heardWatches: readonly HeardWatch[];
  /** In capitals. */
  readonly viaIssStations: ReadonlySet<string>;
  readonly approachingMobiles: readonly MobileApproach[];
  readonly igate: IgateState;
  readonly digipeater: DigipeaterState;
  readonly kissServer: KissServerState;
  readonly packetTerminal: PacketTerminalState;
  readonly retryOffer: RetryOffer | null;
  readonly deviceIds: DeviceIdStatus;
  readonly socialLinks: readonly SocialLink[];
  readonly replay: ReplayState | null;
  /** How many recordings were imported since the start. What they bring is older than what screens have read last. */
  readonly capturesImported: number;
}

/** Follows from the rest of the state. */
export interface DerivedState {
  /** N0CALL while the configured callsign isn't one. */
  readonly identity: Callsign;
  /** The station has a callsign and a link. */
  readonly configured: boolean;
  readonly backgroundRunning: boolean;
  /** The device that is on the air as the station, when that is another one. */
  readonly leaseHolder: string | null;
  readonly registry: ServiceRegistry;
  readonly packet: PacketTerminalApi;
}

export interface SendError {
  readonly text: string;
  /** The message that it is about, and its conversation; null for what is about none. */
  readonly messageId: string | null;
  readonly threadId: string | null;
  /** The links or the path refused it; it wasn't tried. */
  readonly blocked: boolean;
}

export interface RetryOffer {
  readonly messageId: string;
  readonly threadId: string;
  readonly peer: string;
  /** Of the message; of a long one, its first part that failed. */
  readonly text: string;
}

interface ReplayState {
  readonly label: string;
  readonly total: number;
  readonly speed: number;
  readonly startedAt: number;
}

interface PacketTerminalState {
  readonly sessions: readonly PacketSession[];
  readonly calls: readonly PacketCall[];
  readonly radios: readonly { readonly id: string; readonly connected: boolean }[];
  readonly transcripts: readonly PacketTranscript[];
}

export interface PacketTerminalApi extends PacketTerminalState, PacketTerminalOperations {}

/** How the packet terminal's operations are called on the terminal itself; the station knows them by longer names. */
export interface PacketTerminalOperations {
  connect(options: PacketConnectOptions): Promise<PacketConnectResult>;
  /** False when the session is unknown or ending. */
  send(sessionId: number, text: string): Promise<boolean>;
  disconnect(sessionId: number): Promise<void>;
  close(sessionId: number): Promise<void>;
  answer(callId: number): Promise<{ readonly threadId: string } | null>;
  decline(callId: number): Promise<void>;
  deleteTranscript(id: string): Promise<void>;
}

// The operations, by subject. All of them answer later, since the station may live elsewhere.

export interface EngineOperations
  extends ProviderOperations,
    SendingOperations,
    RelayOperations,
    ThreadOperations,
    QueryOperations,
    CaptureOperations,
    BackupOperations,
    BeaconingOperations,
    AccountOperations,
    LinkOperations {}

export interface ProviderOperations {
  /** Asks for the views to be read again. */
  refresh(): Promise<void>;
  /** The headers that name this install to the back-end, or null when it can't register. */
  installAuth(): Promise<AuthHeaders | null>;
  setViewFilter(filter: ViewFilter): Promise<void>;
  setThreadKinds(kinds: ReadonlySet<ThreadKind>): Promise<void>;
  /** Asks the APRS-IS servers for what these stations send, for two hours. */
  watchStations(callsigns: readonly string[], kind: BuddyKind, group?: string): Promise<void>;
  unwatchNetGroup(group: string): Promise<void>;
  readStoredJson<T>(key: string, fallback: T): Promise<T>;
  writeStoredJson(key: string, value: unknown): Promise<void>;
  /** Null when the message now waits for its station. */
  retryWhenHeard(messageId: string): Promise<'not-found' | 'cannot' | null>;
  stopWaitingForHeard(messageId: string): Promise<void>;
  answerRetryOffer(accept: boolean): Promise<void>;
  syncIssPassAlerts(): Promise<void>;
  syncNetReminder(): Promise<void>;
  sendComposedPacket(packet: PacketDraft): Promise<ComposedSendResult>;
  flushFeedback(): Promise<void>;
  noteAccount(answer: AccountAnswer): Promise<void>;
}

export interface SendOptions {
  /** False sends the message without a number: nobody acknowledges it and it isn't retried. */
  readonly requestAck?: boolean;
  /** The identity to send as, when it isn't the station's callsign. */
  readonly as?: string;
  /** It is written in the room of a group, also where that is no longer in the operator's list. */
  readonly toGroup?: boolean;
  /** The net that it checks in to, and the only kind of link that this net counts. */
  readonly held?: { readonly heldTo?: HeldTo | null; readonly slug?: string | null };
}

export interface SendingOperations {
  /** Fails with a text when the callsign or the message is none. */
  send(to: string, text: string, options?: SendOptions): Promise<void>;
  longMessagesTo(to: string): Promise<LongMessageDecision | null>;
  sendBulletin(group: string | null, text: string): Promise<void>;
  /** Sends one message that no conversation keeps. */
  sendTransient(to: string, text: string): Promise<TransientOutcome>;
  transientDelivery(id: string): Promise<{ readonly state: DeliveryState; readonly via: DeliveryVia | null } | null>;
  retry(messageId: string): Promise<void>;
  stopSending(messageId: string): Promise<StopOutcome | null>;
  joinNet(net: string): Promise<void>;
}

export interface RelayOperations {
  takeOverStation(): Promise<boolean>;
  requestHolderBeacon(): Promise<'asked' | 'holder-no-radio' | 'nobody'>;
  refreshLease(): Promise<void>;
  /** Those of the messages that the account's other devices don't know of yet. */
  relayPending(messageIds: readonly string[]): Promise<ReadonlySet<string>>;
  resendRelay(messageId: string): Promise<void>;
}

export interface AppMailAttachment {
  readonly name: string;
  readonly kind: string;
  readonly text: string;
}

export type EmailRecord = Omit<EmailRow, 'own'> & { readonly direction: 'in' | 'out' };

export interface ThreadOperations {
  /** The newest 200, or all that came since then when they are more; the oldest of them first. */
  messagesFor(threadId: string, since?: number): Promise<readonly Message[]>;
  messagesWithin(threadId: string, stretch: Stretch): Promise<ConversationPart>;
  /** The oldest of so many messages that were received last; null when there are fewer. */
  oldestReceived(threadId: string, ofLast: number): Promise<Message | null>;
  messageById(id: string): Promise<Message | null>;
  searchMessages(query: string): Promise<readonly Message[]>;
  searchGrouped(query: string): Promise<readonly SearchHit[]>;
  archivedThreads(): Promise<readonly Thread[]>;
  /** Of the inbox, also what is too long ago for the view. */
  listThreads(query: ThreadQuery): Promise<readonly Thread[]>;
  threadById(id: string): Promise<Thread | null>;
  setArchived(threadId: string, archived: boolean): Promise<void>;
  deleteMessage(id: string): Promise<void>;
  deleteThread(threadId: string): Promise<void>;
  block(callsign: string, reason?: string | null): Promise<void>;
  unblock(callsign: string): Promise<void>;
  setPinned(callsign: string, pinned: boolean): Promise<void>;
  markRead(threadId: string): Promise<void>;
  markMessagesRead(ids: readonly string[]): Promise<void>;
  /** The threads on this window's screen. */
  setActiveThread(threads: string | readonly string[] | null): Promise<void>;
  /** The threads that this window reads from without showing them. */
  followThreads(threads: readonly string[]): Promise<void>;
  setThreadName(threadId: string, name: string | null): Promise<void>;
  setMuted(threadId: string, muted: boolean): Promise<void>;
  /** True when the mail is new. */
  recordEmail(mail: EmailRecord): Promise<boolean>;
  setEmailState(messageId: string, state: DeliveryState, at: number): Promise<void>;
  /** Answers how many there were. */
  failUnfinishedEmail(): Promise<number>;
  sendAppMail(thread: string, text: string, attachment?: AppMailAttachment | null): Promise<void>;
  syncAppMail(reason: AppMailSyncReason): Promise<void>;
  /** Answers the thread's id. */
  openAppThread(thread: string): Promise<string>;
}

export interface DeliveryDetail {
  readonly attempts: number;
  readonly maxAttempts: number;
  readonly lastSentAt: number | null;
  readonly nextRetryAt: number | null;
}

export interface OutboundActivity {
  readonly outbound: 'queued' | 'awaiting-ack' | null;
  readonly beaconSending: boolean;
  /** A packet session, a file or a picture is on its way, or awaited. */
  readonly onTheAir: boolean;
}

export interface QueryOperations {
  packetFor(id: number): Promise<StoredPacket | null>;
  /** The same station's packets before and after. */
  adjacentPackets(id: number): Promise<{ readonly older: number | null; readonly newer: number | null }>;
  /** The thread of the message that a packet brought or carried. */
  threadIdForPacket(packet: {
    readonly packetId: number;
    readonly peer: string;
    readonly wireId: string | null;
  }): Promise<string | null>;
  listPackets(query?: PacketListOptions): Promise<readonly StoredPacket[]>;
  copiesOf(id: number): Promise<readonly PacketCopy[]>;
  copiesFor(ids: readonly number[]): Promise<ReadonlyMap<number, readonly PacketCopy[]>>;
  heardDirectSince(time: number): Promise<readonly HeardDirect[]>;
  listReceptionGaps(window?: { readonly since?: number; readonly until?: number }): Promise<readonly ReceptionGap[]>;
  telemetryChannels(callsign: string): Promise<TelemetryDefinitionSet | null>;
  clearPacketLog(): Promise<number>;
  deliveryDetail(messageId: string): Promise<DeliveryDetail | null>;
  outboundActivity(): Promise<OutboundActivity>;
  stationTrack(callsign: string): Promise<readonly TrackPoint[]>;
  stationTrackFull(callsign: string, since?: number): Promise<readonly TrackPoint[]>;
  stationSsids(callsign: string): Promise<readonly Station[]>;
  stationTracks(
    callsigns: readonly string[],
    since: number,
    origin?: TrackOrigin,
  ): Promise<ReadonlyMap<string, readonly TrackPoint[]>>;
  stationPositions(
    callsigns: readonly string[],
    origin: TrackOrigin,
    since: number,
  ): Promise<ReadonlyMap<string, TrackPoint>>;
  coverageCells(query?: CoverageQuery): Promise<readonly CoverageCell[]>;
  /** Null, or what went wrong. */
  updateDeviceIds(): Promise<string | null>;
  importServices(services: readonly ServiceManifest[]): Promise<void>;
  resetServices(): Promise<void>;
}

export interface CaptureImport {
  readonly imported: number;
  readonly unusable: number;
  readonly stopped: boolean;
  readonly error: string | null;
}

/** Whoever is asked may live in another window, so the answer may come later. */
export type StopQuestion = () => boolean | Promise<boolean>;

export interface CaptureOperations {
  importCapture(
    entries: readonly PacketLogEntry[],
    options?: {
      readonly shouldStop?: StopQuestion;
      readonly onProgress?: (done: number, total: number) => void | Promise<void>;
    },
  ): Promise<CaptureImport>;
  /** Null, or why it couldn't start. */
  startReplay(
    entries: readonly PacketLogEntry[],
    options: { readonly speed: number; readonly label: string },
  ): Promise<string | null>;
  stopReplay(): Promise<void>;
  exportPacketLog(
    write: (chunk: string) => void | Promise<void>,
    options?: PacketLogRange & { readonly shouldStop?: StopQuestion },
  ): Promise<PacketLogExportResult>;
  packetLogStats(range?: PacketLogRange): Promise<PacketLogStats>;
}

export interface BackupOperations {
  exportBackup(sections?: BackupSections): Promise<BackupFile>;
  applyBackup(
    backup: BackupFile,
    options: {
      readonly mode: 'restore' | 'merge';
      readonly sections?: BackupSections;
      readonly includeDevice?: boolean;
    },
  ): Promise<BackupImportResult>;
}

/** Each answers null or a problem text, unless it says something else. */
export interface BeaconingOperations {
  /** Whether beacons are being sent now. */
  startBeaconing(): Promise<boolean>;
  stopBeaconing(): Promise<void>;
  beaconNow(options?: BeaconNowOptions): Promise<string | null>;
  activateEmergency(text: string): Promise<string | null>;
  deactivateEmergency(): Promise<void>;
  setBackgroundRunning(on: boolean): Promise<string | null>;
}

export type HistoryState = 'pending' | 'skip' | 'done' | 'declined';

export interface AccountOperations {
  syncSettingsNow(): Promise<SyncStatus>;
  historyState(): Promise<HistoryState | null>;
  setHistoryWanted(wanted: boolean): Promise<HistoryState | null>;
  rearmHistory(): Promise<void>;
  setDeviceName(name: string | null): Promise<void>;
  syncChoices(): Promise<SyncChoices>;
  setSyncChoice(category: string, choice: SyncChoice): Promise<void>;
  syncHistoryDays(): Promise<number | null>;
  setSyncHistoryDays(days: number | null): Promise<void>;
  refreshAccount(): Promise<AccountAnswer>;
}

export interface LinkOperations {
  /** Dials one link again, or builds all of them anew. */
  reconnect(transportId?: string): Promise<void>;
}

/** What a window does by itself, from what it holds already. */
export interface WindowOperations {
  /**
   * Resolves when the links follow the change; the new configuration holds at once. While the window has lost its station, a
   * patch waits for it, and a function fails: give one for what deletes, which must not happen when nobody expects it.
   */
  updateConfig(change: ConfigChange): Promise<void>;
  /** Whether a message could go out from this device now. */
  canCarry(peer: string, text: string): boolean;
  lookupDevice(tocall: string | null): DeviceInfo | null;
  lookupMicEDevice(comment: string | null): MicEDeviceMatch | null;
  /** Null before the store is open; so with the statistics. */
  worldCache(): WorldCacheApi | null;
  statistics(): StatisticsApi | null;
}

type OnlyAnswers<T, Names extends keyof T> = { readonly [Name in Names]: T[Name] };

export type WorldCacheApi = OnlyAnswers<
  WorldCache,
  | 'tiles'
  | 'putTile'
  | 'touchTile'
  | 'latestPoints'
  | 'pointsIn'
  | 'recentPoints'
  | 'detail'
  | 'putDetail'
  | 'touchDetail'
  | 'putWeather'
  | 'touchWeather'
  | 'prune'
  | 'dropTile'
  | 'clear'
>;

export type StatisticsApi = OnlyAnswers<
  StatsStore,
  'totals' | 'series' | 'roster' | 'farthest' | 'hasOtherDevices' | 'firstDay'
>;

// The views. They are read anew together, a moment after anything has changed.

export interface ThreadsView {
  /** At most 100, none of them archived, the latest activity first. */
  readonly threads: readonly Thread[];
  readonly unread: number;
  readonly servicesUnread: number;
  readonly archivedCount: number;
  /** When something was last found changed in the conversations on screen; null before the list was read. */
  readonly changedAt: number | null;
}

/** Positions stand at the centre of the area that they were given for. */
export interface StationsView {
  /** At most 10,000, the last heard first; so with the objects. */
  readonly stations: readonly Station[];
  readonly objects: readonly AprsObject[];
}

export interface PacketsView {
  /** The newest 150, the newest first. */
  readonly packets: readonly StoredPacket[];
  readonly packetsLastTenMinutes: number;
}

export interface LinkStatusView {
  readonly transports: readonly LinkStatusRow[];
  readonly hasRfPath: boolean;
}

export interface BlockedView {
  readonly blocked: readonly BlockedStation[];
}

/** A link as it was when the views were last read. What a kind of link doesn't count is 0 or null. */
export interface LinkStatusRow {
  readonly id: string;
  readonly kind: TransportKind;
  readonly state: TransportState;
  readonly error: string | null;
  readonly errorCode: string | null;
  /** Since the last frame. */
  readonly silenceMs: number | null;
  /** Since the last line of an APRS-IS server, comments included. */
  readonly lineSilenceMs: number | null;
  readonly isLocalRF: boolean;
  readonly framesReceived: number;
  readonly framesSent: number;
  readonly framesOnOtherPorts: number;
  /** The KISS port that most of those came from. */
  readonly otherKissPort: number | null;
  readonly framesUndecoded: number;
  readonly bytesReceived: number;
  readonly bytesNotKiss: number;
  readonly lastDecodeError: string | null;
  readonly batteryMv: number | null;
  readonly batteryAt: number | null;
  /** What the APRS-IS server said of the login. */
  readonly verified: boolean | null;
  readonly duplicateLogin: boolean;
  /** Another program is logged in to the server under the station's callsign. */
  readonly callsignTaken: boolean;
  readonly loginName: string | null;
  readonly serverName: string | null;
  readonly canTransmit: boolean;
}
