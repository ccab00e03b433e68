import type { AppConfig, ConfigPatch } from '../../config/app-config';
import type { Clocks, Timing } from '../../foundation/time/timing';
import type { AwaitingAck, HistoryEntry, MissedMessage, ServerAck } from '../../messaging/messaging-types';
import type {
  HeardElsewhere,
  Message,
  RecordRoundOptions,
  RecordTransport,
  SettingsStore,
  SyncRoundResult,
  Thread,
} from '../../storage';
import type { PushTokens } from '../notifications/api';

/** The headers that name this install to the back-end; null when it isn't registered. */
export type AuthHeaders = Readonly<Record<string, string>>;
export type AuthSource = () => Promise<AuthHeaders | null>;

/** The install's own credentials at the back-end. */
export interface InstallIdentity {
  load(): Promise<void>;
  readonly installId: string | null;
  readonly registered: boolean;
  /** Registers once; null when that failed. */
  ensure(facts: InstallFacts): Promise<{ readonly installId: string } | null>;
  authHeaders(): AuthHeaders;
  /** False only when the back-end couldn't be asked. */
  verify(): Promise<boolean>;
}

export interface InstallFacts {
  readonly platform?: string;
  readonly appVersion?: string;
  readonly osVersion?: string;
  readonly buildNumber?: string;
  readonly distribution?: string;
  readonly testEnvironment?: string;
}

export interface Account {
  readonly id: string;
  readonly email: string;
  readonly hasPassword: boolean;
  readonly twoFactor: boolean;
  readonly createdAt: string;
}

export interface AccountDevice {
  readonly id: string;
  readonly name: string | null;
  readonly platform: string;
  readonly appVersion: string | null;
  readonly lastSeenAt: number | null;
  readonly current: boolean;
}

export type AccountState =
  | {
      readonly status: 'signed-in';
      readonly account: Account;
      /** This install's sign-in was confirmed lately enough for changes to what protects the account. */
      readonly recentAuth: boolean;
      readonly devices: readonly AccountDevice[];
    }
  | { readonly status: 'signed-out' };

export interface AccountFailure {
  readonly status: 'error';
  /** For the user, in their language. */
  readonly message: string;
}

export type AccountAnswer = AccountState | AccountFailure;

export type SyncStatus =
  | { readonly kind: 'idle' }
  | { readonly kind: 'syncing' }
  | { readonly kind: 'ok'; readonly at: number }
  | { readonly kind: 'error'; readonly at: number }
  | { readonly kind: 'signed-out' };

export interface SyncChoice {
  readonly send: boolean;
  readonly receive: boolean;
}

/** By the id of a sync category. */
export type SyncChoices = Readonly<Record<string, SyncChoice>>;

/** Keeps the settings equal on all devices of an account. */
export interface SettingsSyncer {
  syncNow(): Promise<SyncStatus>;
  noteChange(previous: AppConfig, next: AppConfig): Promise<void>;
  choices(): Promise<SyncChoices>;
  setChoice(category: string, choice: SyncChoice): Promise<void>;
  historyDays(): Promise<number | null>;
  setHistoryDays(days: number | null): Promise<void>;
}

interface SettingsSyncerDeps {
  readonly baseUrl: string;
  readonly auth: AuthSource;
  /** The stored state as JSON text. */
  readonly loadState: () => Promise<string | null>;
  readonly saveState: (state: string) => Promise<void>;
  readonly getConfig: () => AppConfig;
  readonly applyPatch: (patch: ConfigPatch) => Promise<void>;
  readonly readStored: (keys: readonly string[]) => Promise<Readonly<Record<string, string | null>>>;
  readonly writeStored: (values: Readonly<Record<string, string | null>>) => Promise<void>;
  readonly now: () => number;
  readonly onStatus: (status: SyncStatus) => void;
  readonly note: (text: string) => void;
}

/** Keeps messages, threads and the rest equal on all devices of an account. */
export interface RecordSyncer {
  syncNow(): Promise<'ok' | 'error' | 'signed-out'>;
  sendSoon(): void;
}

export interface RecordSyncerDeps {
  readonly round: (options: RecordRoundOptions) => Promise<SyncRoundResult>;
  readonly choices: () => Promise<SyncChoices>;
  readonly historyDays: () => Promise<number | null>;
  readonly timing: Clocks;
  readonly onApplied: (arrived: readonly string[]) => void;
  readonly onHeardElsewhere: (heard: readonly HeardElsewhere[]) => void;
  readonly onStats: (count: number) => void;
  readonly onReadElsewhere: (threadIds: readonly string[]) => void;
  readonly onRelayed: (relayed: readonly { readonly request: string; readonly sentAs: string }[]) => void;
  readonly onSynced: (receives: { readonly messages: boolean }) => void;
}

export interface ListeningPlan {
  readonly refreshMs: number;
  readonly lifeSeconds: number;
}

export interface MissedMessages {
  register(calls: readonly string[], quiet: readonly string[]): Promise<boolean>;
  catchUp(options?: { readonly force?: boolean; readonly announce?: boolean }): Promise<number>;
  catchUpIfStale(ms: number): Promise<number>;
  history(): Promise<readonly HistoryEntry[] | null>;
  setListening(listening: boolean, plan: ListeningPlan): Promise<void>;
  /** Null when they can't be had now. */
  acksFor(awaited: readonly AwaitingAck[]): Promise<readonly ServerAck[] | null>;
  noteHave(message: Pick<Message, 'peer' | 'own' | 'wireId' | 'text'>): void;
}

export interface MissedMessagesDeps {
  readonly baseUrl: string;
  readonly auth: AuthSource;
  /** The time of the back-end's clock up to which its messages are here; null before the first ones. */
  readonly loadCursor: () => Promise<number | null>;
  readonly saveCursor: (cursor: number | null) => Promise<void>;
  /** Answers how many were new. */
  readonly file: (messages: readonly MissedMessage[], options: { readonly announce: boolean }) => Promise<number>;
  readonly enabled: () => boolean;
  readonly note: (text: string) => void;
  readonly timing: Timing;
}

export type LiveLineEvent =
  { readonly kind: 'ready' } | { readonly kind: 'refused'; readonly reason: string } | { readonly kind: 'dropped' };

/** The line on which the back-end says that something of the account has changed. */
export interface LiveSync {
  start(): void;
  stop(): void;
  restart(): void;
}

export interface LiveSyncDeps {
  readonly timing: Timing;
  readonly baseUrl: string;
  readonly token: () => Promise<string | null>;
  /** Null when the change doesn't say what it is, and whenever the line has become ready. */
  readonly onChanged: (collection: string | null) => void;
  /** There is a newer version of the program. */
  readonly onNewVersion: () => void;
  readonly onLine: (event: LiveLineEvent) => void;
}

export type PushWakeKind = 'mail' | 'lease' | 'missed' | 'records';

interface PushRegistration {
  update(messages: boolean | null): Promise<void>;
  stop(): void;
}

/** Which device of the account is on the air as the station. */
export type LeaseStatus =
  | { readonly kind: 'free' }
  | { readonly kind: 'here'; readonly station: string }
  | {
      readonly kind: 'elsewhere';
      readonly station: string;
      readonly holderName: string;
      readonly confirmedAt: number;
      readonly seenAt: number | null;
      readonly holderHasRf: boolean;
      readonly report: StationReport | null;
    };

/** How the device that holds the station is doing, for the others. */
export interface StationReport {
  readonly at: number;
  readonly background: boolean;
  readonly takesRequests: boolean;
  readonly links: readonly ReportLink[];
  readonly beacon: {
    readonly at: number;
    readonly rf: boolean;
    readonly internet: boolean;
    readonly repeated: boolean;
  } | null;
  readonly asked: { readonly at: number; readonly problem: string | null } | null;
  readonly held: readonly HeldRelay[];
}

export interface ReportLink {
  readonly name: string;
  readonly rf: boolean;
  readonly up: boolean;
  readonly rx: number;
  readonly tx: number;
}

/** A message of another device that this one can't send now. */
export interface HeldRelay {
  readonly id: string;
  readonly reason: string;
}

export interface StationLease {
  readonly current: LeaseStatus;
  refresh(): Promise<void>;
  refreshIfDue(): Promise<void>;
  report(): Promise<void>;
  takeOver(): Promise<boolean>;
  requestBeacon(): Promise<'asked' | 'holder-no-radio' | 'nobody'>;
  release(station: string): Promise<void>;
  emergency(): void;
}

export interface StationLeaseDeps {
  readonly baseUrl: string;
  readonly auth: AuthSource;
  /** Told of every answer, to log changes: what was asked for, "get" or the action that was posted, and its status. */
  readonly onAnswer: (action: string, status: string) => void;
  readonly station: () => string | null;
  readonly canTransmit: () => boolean;
  readonly hasRf: () => boolean;
  readonly emergency: () => boolean;
  readonly setSlot: (slot: number | null) => Promise<void>;
  readonly timing: Clocks;
  readonly onStatus: (status: LeaseStatus) => void;
  readonly onBeaconRequested: () => void;
  readonly report: () => StationReport | null;
}

/** Everything that speaks to the back-end about the user's other devices. */
export interface CloudFeature {
  installIdentity(settings: SettingsStore, baseUrl: string, note: (text: string) => void): InstallIdentity;
  loadAccount(options: { readonly baseUrl: string; readonly auth: AuthSource }): Promise<AccountAnswer>;
  /** Null for a device without a name, on a platform that has none either. */
  deviceLabelFor(name: string | null, platform: string, appVersion: string | null): string | null;

  settingsSyncer(deps: SettingsSyncerDeps): SettingsSyncer;
  recordTransport(options: { readonly baseUrl: string; readonly auth: AuthSource }): RecordTransport;
  recordSyncer(deps: RecordSyncerDeps): RecordSyncer;
  sendsCollection(choices: SyncChoices, collection: string): boolean;
  /** Remembers that a conversation was read here, so that the other devices hear of it. */
  noteReadHere(threadId: string): void;

  missedMessages(deps: MissedMessagesDeps): MissedMessages;
  watchedCalls(config: AppConfig): readonly string[];
  quietList(threads: readonly Thread[], blocked: readonly string[]): readonly string[];

  liveSync(deps: LiveSyncDeps): LiveSync;
  pushRegistration(options: {
    readonly baseUrl: string;
    readonly auth: AuthSource;
    readonly push: PushTokens;
  }): PushRegistration;
  setPushWakeHandler(handler: ((kind: PushWakeKind) => Promise<void>) | null): void;
  stationLease(deps: StationLeaseDeps): StationLease;
  /** Changes when something in the report has that others should know; time and counters don't. */
  reportKey(report: StationReport): string;
}
