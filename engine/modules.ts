import type { AppConfig, ConfigChange, ConfigPatch } from '../config/app-config';
import type { MessageGroup } from '../config/message-settings';
import type { Callsign, Packet } from '../core';
import type { BeaconSent } from '../features/beacon/beacon-controller';
import type { DigipeaterRuntime } from '../features/digipeater/digipeater';
import type { IgateRuntime } from '../features/igate/igate';
import type { KissServerRuntime } from '../features/kiss-server/kiss-server';
import type { PacketTranscript } from '../features/packet-sessions/packet-session';
import type { PacketTerminal } from '../features/packet-sessions/packet-terminal-runtime';
import type { ApplyQueue } from '../foundation/apply-queue';
import type { AprsIsTransport } from '../links/aprs-is/aprs-is-transport';
import type { Transport, TransportState } from '../links/transport';
import type { AppMailSyncResult } from '../messaging/app-mail-client';
import type { Buddy } from '../messaging/buddies';
import type { HeldTo } from '../messaging/delivery-tracker';
import type { CarryProblem } from '../messaging/messaging-types';
import type { HeardWatch } from '../messaging/watches';
import type { AprsStore, Message } from '../storage';
import type {
  AccountOperations,
  BackupOperations,
  BeaconingOperations,
  CaptureOperations,
  LinkOperations,
  PacketTerminalOperations,
  ProviderOperations,
  QueryOperations,
  RelayOperations,
  SendingOperations,
  ThreadOperations,
} from './app-engine';
import type { InstallIdentity } from './features/cloud';
import type { LocationFix } from './features/location';
import type { RadioFilesRuntime } from './features/radio-files';

/**
 * The engine's modules, one per subject, each a class in a file of its own that is given the shared holdings. They reach
 * each other through `engine.modules`, never by importing one another. What screens may call stands in the operations
 * that a module extends; the rest is between the modules.
 */
export interface EngineModules {
  readonly views: ViewsModule;
  readonly housekeeping: HousekeepingModule;
  readonly configuration: ConfigurationModule;
  readonly serverFilter: ServerFilterModule;
  readonly heardWatches: HeardWatchesModule;
  readonly issPasses: IssPassesModule;
  readonly installAccount: InstallAccountModule;
  readonly preferences: PreferencesModule;
  readonly composer: ComposerModule;
  readonly eventRouting: EventRoutingModule;
  readonly receiveHealth: ReceiveHealthModule;
  readonly messagingTick: MessagingTickModule;
  readonly cloudWiring: CloudWiringModule;
  readonly appState: AppStateModule;
  readonly runtimes: RuntimesModule;
  readonly leaseWiring: LeaseWiringModule;
  readonly sending: SendingModule;
  readonly relays: RelaysModule;
  readonly threads: ThreadsModule;
  readonly queries: QueriesModule;
  readonly packetSessions: PacketSessionsModule;
  readonly captures: CapturesModule;
  readonly backups: BackupsModule;
  readonly beaconing: BeaconingModule;
  readonly account: AccountModule;
  readonly linkUpkeep: LinkUpkeepModule;
}

/** A module that has timers, or follows the state. */
interface EngineModule {
  /**
   * Called once, when the station has just become ready. What it begins through the holdings (`every`, `after`,
   * `follow`) ends by itself when the engine stops; anything else ends on `engine.stopped`.
   */
  start?(): void;
}

/** heard/views.ts */
export interface ViewsModule extends EngineModule {
  /** Asks for the views to be read again. Any number of calls within a moment cost one reading. */
  refresh(): void;
  /** The same when a conversation or a message, of any age, may have changed. */
  threadsChanged(): void;
  readNow(): Promise<void>;
  /** The same after old packets were filed or deleted: only what was heard lately is read again otherwise. */
  refreshAll(): void;
}

/** timers/housekeeping.ts */
export interface HousekeepingModule extends EngineModule {
  /** Does what is due by now. Called after each reading of the views: while nothing happens, nothing is due. */
  keepHouse(store: AprsStore): Promise<void>;
  /** Deletes what is too old; boot asks for it once, and from then on it is due every hour. */
  prune(store: AprsStore): void;
}

/** Where a change of the configuration comes from. */
export interface ChangeOrigin {
  /** It needn't be told of it, and nobody here may be asked for anything. */
  readonly fromOtherDevice?: boolean;
}

/** operations/configuration.ts */
export interface ConfigurationModule extends EngineModule {
  updateConfig(change: ConfigChange, origin?: ChangeOrigin): Promise<void>;
  /** For a window, which made its patch from the configuration of that version; see `EngineService`. */
  patchConfig(patch: ConfigPatch, madeFrom: number | null): Promise<boolean>;
  /** Runs what replaces the stored configuration. What changes meanwhile holds at once, and is saved when that is over. */
  saveAfter<T>(replace: () => Promise<T>): Promise<T>;
  /** Resolves when the links follow, or when a newer request has taken this one's place. */
  rebuildLinks(options?: { readonly force?: boolean }): Promise<void>;
  /** What else is done to the links takes its turn here: `linkQueue.exclusive(task)`. */
  readonly linkQueue: Pick<ApplyQueue<never, void>, 'exclusive'>;
  applyConsents(config: AppConfig, previous: AppConfig | null): void;
  /** Tells the store who the station is and which groups it listens to. */
  primeStore(store: AprsStore, config: AppConfig): void;
  /** Moves conversations to where they belong now that the station has other names. */
  refileDirectThreads(store: AprsStore): void;
  openGroupRooms(store: AprsStore): void;
}

/** links/server-filter.ts: what the APRS-IS servers send us, and under which name we ask. */
export interface ServerFilterModule
  extends EngineModule,
    Pick<ProviderOperations, 'watchStations' | 'unwatchNetGroup'> {
  /** Drops the buddies whose time is over, and tells every APRS-IS link whom and which groups to ask for. */
  keepBuddies(next?: readonly Buddy[]): void;
  /** Tells the APRS-IS links where the station is, for the range of their filter. */
  applyOwnRange(): void;
  /** Reads the suffix that this install has picked before; boot does that once. */
  restoreLogin(store: AprsStore): Promise<void>;
  /** The names that this install's links log in to APRS-IS with: a server drops the older one of two with the same. */
  loginNames(callsign: string, count: number): Promise<readonly string[]>;
  /** Takes another name when the server keeps ending sessions under this one. */
  repickLoginName(used: string): Promise<void>;
  /** A bridge between here and APRS-IS takes only numbers after the callsign. False when it was known. */
  numberLogins(): boolean;
}

/** messages/heard-watches.ts: failed messages that wait until their station is heard. */
export interface HeardWatchesModule
  extends EngineModule,
    Pick<ProviderOperations, 'retryWhenHeard' | 'stopWaitingForHeard' | 'answerRetryOffer'> {
  /** Takes a new list of watches, or only drops those whose time is over. */
  keep(next?: readonly HeardWatch[]): void;
  arm(message: Message, cause: WatchCause): void;
  armOnRequest(messageId: string, cause: WatchCause): Promise<'not-found' | 'cannot' | null>;
  /** The QRX service holds the message and will deliver it. */
  caughtByQrx(message: Message): Promise<boolean>;
  /** A message has used up its attempts: it waits, or the operator hears of it. */
  deliveryFailed(messageId: string): Promise<void>;
  /** A tracked message was answered: its watch has done its work. */
  delivered(messageId: string): void;
}

export type WatchCause = 'auto' | 'manual' | 'asked' | 'notification';

/** timers/iss-passes.ts */
export interface IssPassesModule extends EngineModule, Pick<ProviderOperations, 'syncIssPassAlerts'> {
  /** Its digipeater was heard by radio. */
  heard(): void;
  checkOverhead(): void;
}

/** cloud/install-account.ts: who this install is to the back-end. */
export interface InstallAccountModule
  extends EngineModule,
    Pick<ProviderOperations, 'installAuth' | 'noteAccount' | 'flushFeedback'> {
  restoreAccount(store: AprsStore): Promise<void>;
  /** Lets features and the forum speak as this install, registered now if need be. False when that failed. */
  register(install: InstallIdentity): Promise<boolean>;
  readonly account: {
    readonly signedIn: boolean;
    /** 0 when it never was. */
    readonly checkedAt: number;
  };
}

/** operations/preferences.ts */
export interface PreferencesModule
  extends EngineModule,
    Pick<ProviderOperations, 'setViewFilter' | 'setThreadKinds' | 'readStoredJson' | 'writeStoredJson'> {}

/** operations/composer.ts */
export interface ComposerModule extends EngineModule, Pick<ProviderOperations, 'sendComposedPacket'> {}

/** heard/event-routing.ts */
export interface EventRoutingModule {
  /** Called once at boot, when hub and messaging service stand. */
  subscribe(): void;
  beaconSent(sent: BeaconSent): void;
  /** A fix that came in behind the screen. */
  backgroundFix(fix: LocationFix): Promise<void>;
}

/** links/receive-health.ts */
export interface ReceiveHealthModule {
  /** The session with an APRS-IS server has begun, ended or failed. */
  reportLink(id: string, link: AprsIsTransport, state: TransportState, error: Error | null): void;
  check(): void;
  /** The station hears. */
  noteHeard(): void;
  /** The station stood still until now: what its links bring came meanwhile, and says nothing of this moment. */
  readonly readsLate: boolean;
  /** Called at boot: files the time that the station was off, and notes that it lives. */
  resume(): Promise<void>;
  /** Called when the station stops: its next start tells from it how long nobody listened. */
  noteEnd(): Promise<void>;
  /** The next gap came about behind the screen. */
  noteBehind(): void;
}

/** timers/messaging-tick.ts */
export interface MessagingTickModule extends EngineModule, Pick<ProviderOperations, 'syncNetReminder'> {
  /** The next tick may ask for the position again. */
  linksRebuilt(): void;
}

/** cloud/cloud-wiring.ts */
export interface CloudWiringModule extends EngineModule {
  registerMissedMessages(): Promise<void>;
  /** Asks the other devices for settings and records, and gives them ours. */
  syncNow(): void;
  /** Opens the live line anew, if this device is to have one now. */
  restartLine(): void;
  appMailArrived(result: AppMailSyncResult | null): void;
  /** Whether this device receives messages from the account. */
  readonly takesRequests: boolean;
}

/** background/app-state.ts */
export interface AppStateModule extends EngineModule {
  /** States again why the phone's service has to run, while the app is in front. */
  serviceReasonsInFront(): Promise<void>;
}

/** operations/runtimes.ts */
export interface RuntimesModule extends EngineModule {
  readonly igate: IgateRuntime | null;
  readonly digipeater: DigipeaterRuntime | null;
  readonly kissServer: KissServerRuntime | null;
  readonly terminal: PacketTerminal | null;
  readonly radioFiles: RadioFilesRuntime | null;
}

/** cloud/lease-wiring.ts */
export interface LeaseWiringModule extends EngineModule {
  /** Sends the other devices a report when something in it has changed: soon, or now. */
  scheduleReport(now?: boolean): void;
  ownBeaconSent(sent: BeaconSent): void;
}

/** What a station has sent that a failed message waits for; a gate may have passed it on. */
export interface HeardFromPeer {
  readonly packet: Packet;
  readonly isLocalRF: boolean;
}

/** messages/sending.ts */
export interface SendingModule extends EngineModule, SendingOperations {
  /** The service of this thread was asked something and may still answer. */
  expectsReply(threadId: string): boolean;
  /** Leaves to the device on the air what was written before that one was known, and has no way out of this one. */
  leaveWaiting(): Promise<void>;
  /** A station was heard that a failed message waits for. */
  resumeWatch(messageId: string, heard: HeardFromPeer): Promise<void>;
  /** Nothing more goes out under a callsign that is no longer the operator's. */
  stopFormerIdentities(): Promise<void>;
  /**
   * What waits for the channels of a group would go out on all others once the group, or the whole feature, is gone.
   * `listed` are the groups that there were until now.
   */
  stopFormerGroups(listed: readonly MessageGroup[]): Promise<void>;
  /**
   * What keeps this device from sending a message itself, while another of the user's devices is on the air as the station
   * and can do it; null when the message goes out from here.
   */
  holderReason(to: Callsign | string, text: string, heldTo?: HeldTo | null): CarryProblem | null;
  /** How long the parts of a message may be. The label is for the log. */
  longMessageOption(to: string, text: string, label: string): Promise<{ readonly maxText?: number }>;
}

/** cloud/relays.ts */
export interface RelaysModule extends EngineModule, RelayOperations {
  /** Sends what the other devices have handed over. */
  pass(): Promise<void>;
  /** Notes under which id a device has sent what another one had handed over. */
  noteSent(request: string, sentAs: string): void;
  /** Whether the user wrote a message on this device, whichever one has sent it. */
  isWrittenHere(message: Message): boolean;
  /** Acknowledges on the air what another device has received from the back-end. */
  acknowledgeForOthers(): Promise<void>;
  readonly held: readonly { readonly id: string; readonly reason: string }[];
  readonly sentCount: number;
  /** Since when this device holds the station. */
  holdingSince: number | null;
}

/** What one window has to do with conversations. */
export interface WindowThreads {
  /** Those that the operator looks at, and so reads. */
  readonly shown: readonly string[];
  /** Others that its screens take something from. */
  readonly read: readonly string[];
}

/** messages/threads.ts */
export interface ThreadsModule extends EngineModule, Omit<ThreadOperations, 'setActiveThread' | 'followThreads'> {
  /** By the signal that tells when the window has gone. */
  readonly screens: Map<AbortSignal, WindowThreads>;
  /** The threads that any window shows. */
  onScreen(): readonly string[];
  /** Those, and the ones that a screen only takes something from. */
  readFrom(): readonly string[];
  /** Whether the operator works in a window that shows the thread. */
  isWatched(threadId: string): boolean;
  /** What one window has on its screen; the signal tells when it has gone. */
  screenOf(gone: AbortSignal): Pick<ThreadOperations, 'setActiveThread' | 'followThreads'>;
}

/** operations/queries.ts */
export interface QueriesModule extends EngineModule, QueryOperations {}

/** operations/packet-sessions.ts */
export interface PacketSessionsModule extends EngineModule, PacketTerminalOperations {
  keepTranscript(transcript: PacketTranscript): void;
}

/** operations/captures.ts */
export interface CapturesModule extends CaptureOperations {
  /** The links were built anew: a replay that ran has ended with them. */
  linksClosed(): void;
}

/** operations/backups.ts */
export interface BackupsModule extends EngineModule, BackupOperations {}

/** operations/beaconing.ts */
export interface BeaconingModule extends EngineModule, BeaconingOperations {
  /** The configuration was read from the store: beacons go out, or end, as it says. Nobody is asked for anything. */
  resume(): void;
}

/** cloud/account.ts */
export interface AccountModule extends EngineModule, AccountOperations {
  syncSettingsSoon(): void;
  registerMissedSoon(): void;
  /** Takes up the device's name as it is stored now. */
  recallDeviceName(): Promise<void>;
}

/** links/link-upkeep.ts */
export interface LinkUpkeepModule extends EngineModule, LinkOperations {
  /** Keeps the links alive behind the screen, where their own timers may sleep. */
  pump(): void;
  /** How a dial ended; null when the link is up. */
  noteDial(transport: Transport, error: Error | null): void;
  /** Forgets the errors of links that are gone. */
  forgetGoneDials(): void;
}
