import { type Callsign, callsignEquals, type Frame, formatCallsign, type Packet, parseCallsign } from '../core';
import { DAY_MS } from '../foundation/time/durations';
import { timeOfDay } from '../foundation/time/timing';
import { type BackupContext, exportBackup, importBackup } from './backups/backup';
import type { BackupFile } from './backups/backup-file';
import type { BackupExportOptions, BackupImportOptions, BackupImportResult } from './backups/backup-options';
import { BlockStore } from './block-store';
import { CoverageStore } from './heard/coverage-store';
import { pruneHeard } from './heard/heard-retention';
import { fetchKeptLog, forgetKeptPackets } from './heard/kept-log';
import { ObjectStore } from './heard/object-store';
import { type CopyMeta, type HandledMark, PacketLog } from './heard/packet-log';
import {
  exportPacketLog,
  type PacketLogExportOptions,
  type PacketLogExportResult,
  type PacketLogRange,
  type PacketLogStats,
  packetLogStats,
} from './heard/packet-log-file';
import { ReceptionLog } from './heard/reception-log';
import { StationStore } from './heard/station-store';
import { TelemetryStore } from './heard/telemetry-store';
import { WorldCache } from './heard/world-cache';
import { AppMailStore } from './messages/app-mail-store';
import { EmailStore } from './messages/email-store';
import { type InboundFiling, InboundMessages } from './messages/message-inbound';
import { OutboundMessages } from './messages/message-outbound';
import {
  type IdentityPattern,
  type ListeningGroup,
  type MessageRecipient,
  recipientOf,
  type StationNames,
  threadingOf,
} from './messages/message-recipient';
import { deviceLabelOf } from './messages/message-rows';
import { MessageStore } from './messages/message-store';
import { PacketSessionStore } from './messages/packet-session-store';
import { readMeta, writeMeta } from './meta';
import { keepNewerDatabase } from './newer-database';
import { PinStore } from './pin-store';
import { RoomForNews } from './room-for-news';
import { type MigrationProgress, type MigrationResult, migrate } from './schema';
import { SettingsStore } from './settings-store';
import { type DatabaseLease, NEWER_KEPT_KEY, type SqlDatabase } from './sql';
import { queryOne } from './sql-values';
import { backfillStats, type StatsBackfillOptions } from './statistics/stats-backfill';
import { countEcho } from './statistics/stats-echoes';
import { STATS_PATHS_STARTED_KEY, STATS_STARTED_KEY, StatsStore } from './statistics/stats-store';
import { RecordSync } from './sync/record-sync';
import { pruneStrangers } from './threads/stranger-threads';
import { ThreadFiling } from './threads/thread-filing';
import { ThreadRepairs } from './threads/thread-repairs';
import { ThreadStore } from './threads/thread-store';
import { rebuildThreadCounters } from './threads/thread-summary';

/** The meta entries that carry the coverage backfill over a restart. */
const COVERAGE_BACKFILLED = 'coverage_backfilled';
const COVERAGE_BACKFILL_CUTOFF = 'coverage_backfill_cutoff';
const COVERAGE_BACKFILL_AFTER = 'coverage_backfill_after';

interface AprsStoreOptions {
  readonly identities: readonly Callsign[];
  readonly extraIdentities?: readonly IdentityPattern[];
}

export interface HeardPacket {
  readonly packet: Packet;
  readonly meta: CopyMeta;
  /** It has just been heard, and is newer than all that is stored, whatever the clock says. */
  readonly live?: boolean;
}

export interface IngestResult {
  readonly packetId: number;
  /** The station that this packet moved into an emergency. */
  readonly emergency?: { readonly callsign: string };
  /** The message that it brought; not new when it repeats one filed before. */
  readonly inbound?: InboundFiling;
}

/** How many days each kind of record is kept; null keeps it for good. */
export interface RetentionPolicy {
  readonly now: number;
  readonly packetLogDays: number | null;
  readonly trackDays: number | null;
  readonly coverageDays?: number | null;
}

export interface RetentionResult {
  readonly packetsPruned: number;
  readonly trackPointsPruned: number;
  readonly coverageCellsPruned: number;
  readonly threadsPruned: number;
  readonly stationsPruned: number;
  readonly objectsPruned: number;
  readonly telemetryDefinitionsPruned: number;
}

/** What the back-end knows about the fate of a message in its history. */
export interface HistoryAck {
  readonly acked: boolean;
  readonly ackedAt?: number;
}

export interface AprsStoreStats {
  readonly packets: number;
  readonly stations: number;
  readonly threads: number;
  readonly unread: number;
  readonly coverageCells: number;
}

/** The stores that take part in filing a packet, bound to one transaction. */
interface StoresWithin {
  readonly packets: PacketLog;
  readonly stations: StationStore;
  readonly objects: ObjectStore;
  readonly telemetry: TelemetryStore;
  readonly inbound: InboundMessages;
  readonly outbound: OutboundMessages;
  readonly coverage: CoverageStore;
}

/**
 * Everything the station remembers, behind one connection: it files what is heard and sent, and holds one of every
 * store. Whatever belongs to one packet is written in one transaction, so a packet is filed whole or not at all.
 */
export class AprsStore {
  readonly db: DatabaseLease;
  readonly packets: PacketLog;
  readonly stations: StationStore;
  readonly threads: ThreadStore;
  readonly messages: MessageStore;
  /** Into which conversation a message goes. */
  readonly filing: ThreadFiling;
  readonly inbound: InboundMessages;
  readonly outbound: OutboundMessages;
  readonly appMail: AppMailStore;
  readonly email: EmailStore;
  readonly packetSessions: PacketSessionStore;
  readonly repairs: ThreadRepairs;
  readonly settings: SettingsStore;
  readonly blocks: BlockStore;
  readonly pins: PinStore;
  readonly objects: ObjectStore;
  readonly reception: ReceptionLog;
  readonly telemetry: TelemetryStore;
  readonly coverage: CoverageStore;
  readonly world: WorldCache;
  readonly statistics: StatsStore;
  readonly sync: RecordSync;
  readonly room: RoomForNews;

  private names: StationNames;
  private knownInstallId: string | null = null;
  private deviceLabel: string | null = null;

  constructor(db: DatabaseLease, options: AprsStoreOptions) {
    this.db = db;
    this.packets = new PacketLog(db);
    this.stations = new StationStore(db);
    this.threads = new ThreadStore(db);
    this.messages = new MessageStore(db);
    this.filing = new ThreadFiling(db);
    this.inbound = new InboundMessages(this.filing);
    this.outbound = new OutboundMessages(this.filing);
    this.appMail = new AppMailStore(db, this.messages, () => this.filing.installId);
    this.email = new EmailStore(db);
    this.packetSessions = new PacketSessionStore(db);
    this.repairs = new ThreadRepairs(this.filing);
    this.settings = new SettingsStore(db);
    this.blocks = new BlockStore(db);
    this.pins = new PinStore(db);
    this.objects = new ObjectStore(db);
    this.reception = new ReceptionLog(db);
    this.telemetry = new TelemetryStore(db);
    this.coverage = new CoverageStore(db);
    this.world = new WorldCache(db);
    this.statistics = new StatsStore(db, () => this.installId);
    this.sync = new RecordSync({
      db,
      pins: this.pins,
      blocks: this.blocks,
      settings: this.settings,
      installId: () => this.installId,
      deviceLabel: () => this.deviceLabel,
    });
    this.room = new RoomForNews(db);
    this.names = { identities: options.identities, extraIdentities: options.extraIdentities ?? [], groups: [] };
    this.filing.setIdentityThreading((callsign) => this.threadingFor(callsign));
  }

  /** Brings the file to the newest schema and makes the stores ready. Nothing may be filed before it has finished. */
  async open(onProgress?: (progress: MigrationProgress) => void): Promise<MigrationResult> {
    const migration = await migrate(this.db, onProgress);
    const { from, to } = migration;
    const newerKeptAs = from > to ? await keepNewerDatabase(this.db, from) : null;
    if (newerKeptAs !== null) await this.settings.setJson(NEWER_KEPT_KEY, newerKeptAs, timeOfDay());
    this.knownInstallId = migration.installId;
    this.filing.setInstallId(migration.installId);
    await this.blocks.load();
    // The days before these times are counted from the log, the days after them as things happen.
    for (const key of [STATS_STARTED_KEY, STATS_PATHS_STARTED_KEY]) {
      if ((await this.meta(key)) === null) await this.setMeta(key, String(timeOfDay()));
    }
    await this.statistics.open();
    return migration;
  }

  get installId(): string {
    if (this.knownInstallId === null) throw new Error('AprsStore.installId read before open()');
    return this.knownInstallId;
  }

  close(): Promise<void> {
    return this.db.close();
  }

  setIdentities(identities: readonly Callsign[]): void {
    this.names = { ...this.names, identities };
  }

  setExtraIdentities(extraIdentities: readonly IdentityPattern[]): void {
    this.names = { ...this.names, extraIdentities };
  }

  /** All configured groups by name, and those that the station listens to. */
  setMessageGroups(names: readonly string[], listening: readonly ListeningGroup[]): void {
    this.filing.setMessageGroups(names);
    const groups = listening.map(({ name, receiveVia }) => ({ name: name.toUpperCase(), receiveVia }));
    this.names = { ...this.names, groups };
  }

  setDeviceLabel(label: string | null): void {
    this.deviceLabel = deviceLabelOf(label);
  }

  /** Files one packet that was heard or sent, with all that follows from it. */
  ingest(packet: Packet, meta: CopyMeta): Promise<IngestResult> {
    return this.db.transaction((transaction) => this.file(this.within(transaction), packet, meta));
  }

  /**
   * Files packets that came in together, all of them or none. Every commit writes a dozen pages, mostly the same ones, so
   * this costs a busy station half as much time and half the writing or less.
   */
  ingestAll(heard: readonly HeardPacket[]): Promise<readonly IngestResult[]> {
    const fileAll = async (transaction: SqlDatabase) => {
      const stores = this.within(transaction);
      const filed: IngestResult[] = [];
      for (const { packet, meta, live } of heard) filed.push(await this.file(stores, packet, meta, live));
      return filed;
    };
    return this.room.take(() => this.db.transaction(fileAll));
  }

  /** Logs a packet that the station sent for somebody else: it says nothing about where this station is heard. */
  ingestHandled(packet: Packet, meta: CopyMeta, marks: readonly HandledMark[]): Promise<number> {
    return this.packets.append(packet, meta, marks);
  }

  /** Notes on a logged packet what the station did with it, and answers the packet's id. */
  noteHandled(frame: Frame, mark: HandledMark, since: number): Promise<number | null> {
    return this.packets.markHandled(frame, mark, since);
  }

  /** Files a message that the back-end kept while the station was away. */
  async fileFromServer(packet: Packet, meta: CopyMeta): Promise<InboundFiling | null> {
    const recipient = this.messageRecipient(packet);
    const kind = packet.message?.kind;
    if (!recipient || kind === 'bulletin' || kind === 'announcement') return null;
    if (this.blocks.isBlocked(packet.frame.source)) return null;
    return this.db.transaction((transaction) =>
      this.within(transaction).inbound.recordInbound(packet, meta, recipient.identity, null, {
        separateThread: recipient.extra,
        via: 'server',
      }),
    );
  }

  /** Files one message of the back-end's history, sent or received, and tells whether it was new here. */
  async fileHistory(packet: Packet, meta: CopyMeta, ack: HistoryAck): Promise<boolean> {
    const { message, frame } = packet;
    if (message?.kind !== 'message' && message?.kind !== 'query') return false;
    const wireId = message.messageId ?? null;

    if (this.names.identities.some((own) => callsignEquals(own, frame.source))) {
      const to = parseCallsign(message.addressee);
      if (!to) return false;
      const stored = await this.db.transaction((transaction) =>
        this.within(transaction).outbound.recordHistoryOutbound({
          to,
          from: frame.source,
          text: message.text,
          wireId,
          createdAt: meta.receivedAt,
          ackedAt: ack.acked ? (ack.ackedAt ?? meta.receivedAt) : null,
        }),
      );
      return stored !== null;
    }

    const recipient = this.messageRecipient(packet);
    if (!recipient || this.blocks.isBlocked(frame.source)) return false;
    // A numbered message that nobody acknowledged has not been seen on any device yet.
    const unseen = wireId !== null && !ack.acked;
    const filing = await this.db.transaction((transaction) =>
      this.within(transaction).inbound.recordInbound(packet, meta, recipient.identity, null, {
        separateThread: recipient.extra,
        via: 'server',
        readAt: unseen ? undefined : meta.receivedAt,
      }),
    );
    return filing?.isNew ?? false;
  }

  /** Notes that a frame of the station's own went out on one more link. */
  addSentVia(frame: Frame, meta: CopyMeta, since: number): Promise<boolean> {
    return this.db.transaction(async (transaction) => {
      const packetId = await this.packets.bound(transaction).addSentVia(frame, meta, since);
      if (packetId === null) return false;
      await this.stations.bound(transaction).addPositionProvenance(packetId, meta);
      return true;
    });
  }

  /** Files a later copy of a packet under the packet that it repeats; null when that one isn't in the log. */
  addProvenance(packet: Packet, meta: CopyMeta, since: number): Promise<IngestResult | null> {
    return this.db.transaction(async (transaction) => {
      const stores = this.within(transaction);
      const { packetId, earlierPaths, ownSentAt } = await stores.packets.addProvenance(packet, meta, since);
      if (packetId === null) return null;
      const isObject = packet.type === 'object' || packet.type === 'item';
      const { source } = packet.frame;
      if (ownSentAt !== null && ownSentAt >= this.statistics.startedAt) {
        const copies = await stores.packets.copiesOf(packetId);
        const origin = { call: source.call, ssid: source.ssid, at: ownSentAt, position: packet.position, isObject };
        await countEcho(transaction, this.statistics, origin, copies);
      }
      await stores.stations.addPositionProvenance(packetId, meta, isObject ? undefined : packet);
      await stores.coverage.applyCopy(packet, meta, this.names.identities, earlierPaths);
      if (isObject) await stores.objects.addProvenance(packet, meta);
      else await stores.stations.addProvenance(source, meta);
      // The first copy may have come over a link on which the station doesn't listen to the group.
      const isForGroup = ownSentAt === null && this.messageRecipient(packet, meta)?.group !== undefined;
      return isForGroup ? this.fileMessage(stores, packet, meta, packetId, true) : { packetId };
    });
  }

  messageRecipient(packet: Packet, meta?: CopyMeta): MessageRecipient | null {
    return recipientOf(packet, this.names, meta);
  }

  threadingFor(callsign: Callsign): 'separate' | 'merged' | null {
    return threadingOf(callsign, this.names);
  }

  /** The stores that may be used inside a transaction. */
  within(transaction: SqlDatabase): StoresWithin {
    const filing = this.filing.bound(transaction);
    return {
      packets: this.packets.bound(transaction),
      stations: this.stations.bound(transaction),
      objects: this.objects.bound(transaction),
      telemetry: this.telemetry.bound(transaction),
      inbound: new InboundMessages(filing),
      outbound: new OutboundMessages(filing),
      coverage: this.coverage.bound(transaction),
    };
  }

  /** The calls, without SSID, of everybody this station is. */
  ownCalls(): string[] {
    const { identities, extraIdentities } = this.names;
    return [...new Set([...identities, ...extraIdentities].map(({ call }) => call.toUpperCase()))];
  }

  async applyRetention(policy: RetentionPolicy): Promise<RetentionResult> {
    const { now, trackDays, packetLogDays } = policy;
    const coverageDays = policy.coverageDays ?? null;
    const trackPointsPruned = trackDays === null ? 0 : await this.stations.pruneTracks(now - trackDays * DAY_MS);

    const cutoff = packetLogDays === null ? null : now - packetLogDays * DAY_MS;
    const packetsPruned = cutoff === null ? 0 : await this.packets.prune(cutoff);
    if (cutoff !== null) await this.reception.prune(cutoff);

    const coverageCellsPruned = coverageDays === null ? 0 : await this.coverage.prune(now - coverageDays * DAY_MS);
    // Their stations are kept for as long as they are.
    const threadsPruned = await pruneStrangers(this.db);
    const heard = await pruneHeard(this.db, { now, cutoff, ownCalls: this.ownCalls() });
    return { packetsPruned, trackPointsPruned, coverageCellsPruned, threadsPruned, ...heard };
  }

  /** Deletes every packet, also what a clock that was ahead has dated later, and answers how many. */
  async clearPacketLog(): Promise<number> {
    await forgetKeptPackets(this.db);
    return this.packets.prune(Number.MAX_SAFE_INTEGER);
  }

  /** Fetches the log that a damaged database still holds, and answers how many rows came. */
  fetchKeptLog(): Promise<number> {
    return fetchKeptLog(this.db);
  }

  /** Makes stations, tracks, objects and telemetry definitions anew from the packet log. */
  async rebuildProjections(): Promise<{ packetsReplayed: number }> {
    await this.stations.clear();
    await this.objects.clear();
    await this.telemetry.clear();
    const packetsReplayed = await this.packets.replay((packet, meta, packetId) =>
      this.db.transaction(async (transaction) => {
        const { stations, objects, telemetry } = this.within(transaction);
        await stations.apply(packet, meta, packetId);
        await objects.apply(packet, meta);
        await telemetry.apply(packet, meta);
      }),
    );
    await rebuildThreadCounters(this.db);
    return { packetsReplayed };
  }

  /** Counts, once, the coverage of what was heard before coverage was counted. Goes on where it was interrupted. */
  async backfillCoverage(): Promise<number | null> {
    if ((await this.meta(COVERAGE_BACKFILLED)) !== null) return null;
    const cutoff = Number((await this.meta(COVERAGE_BACKFILL_CUTOFF)) ?? (await this.startedRecordingAt()));
    await this.setMeta(COVERAGE_BACKFILL_CUTOFF, String(cutoff));
    const counted = await this.coverage.backfill({
      identities: this.names.identities,
      cutoff,
      after: Number((await this.meta(COVERAGE_BACKFILL_AFTER)) ?? -1),
      onProgress: (after, transaction) => writeMeta(transaction, COVERAGE_BACKFILL_AFTER, String(after)),
    });
    await this.setMeta(COVERAGE_BACKFILLED, String(timeOfDay()));
    return counted;
  }

  backfillStats(options: StatsBackfillOptions = {}): Promise<number | null> {
    return backfillStats(this.db, this.statistics, options);
  }

  /** When the first coverage still in the file was counted. */
  async startedRecordingAt(): Promise<number> {
    const row = await queryOne(this.db, 'SELECT min(first_at) AS at FROM coverage');
    return typeof row?.at === 'number' ? row.at : timeOfDay();
  }

  meta(key: string): Promise<string | null> {
    return readMeta(this.db, key);
  }

  setMeta(key: string, value: string): Promise<void> {
    return writeMeta(this.db, key, value);
  }

  async stats(): Promise<AprsStoreStats> {
    return {
      packets: await this.packets.count(),
      stations: await this.stations.count(),
      threads: (await this.threads.listThreads({ limit: 10_000 })).length,
      unread: await this.threads.totalUnread(),
      coverageCells: await this.coverage.count(),
    };
  }

  backupContext(): BackupContext {
    return { db: this.db, settings: this.settings, blocks: this.blocks, coverage: this.coverage };
  }

  exportBackup(options: BackupExportOptions): Promise<BackupFile> {
    return exportBackup(this.backupContext(), options);
  }

  importBackup(file: BackupFile, options: BackupImportOptions): Promise<BackupImportResult> {
    // What was exchanged with the user's other devices says nothing about the records that come from the file.
    const onImported = (transaction: SqlDatabase) => this.sync.reset(transaction);
    return importBackup({ ...this.backupContext(), onImported }, file, options);
  }

  packetLogStats(range?: PacketLogRange): Promise<PacketLogStats> {
    return packetLogStats(this.db, range);
  }

  exportPacketLog(
    write: (text: string) => Promise<void>,
    options: PacketLogExportOptions,
  ): Promise<PacketLogExportResult> {
    return exportPacketLog(this.db, write, options);
  }

  private async file(stores: StoresWithin, packet: Packet, meta: CopyMeta, live = false): Promise<IngestResult> {
    const packetId = await stores.packets.append(packet, meta);
    const { emergencyTransition } = await stores.stations.apply(packet, meta, packetId);
    await stores.objects.apply(packet, meta);
    await stores.telemetry.apply(packet, meta);
    await stores.coverage.apply(packet, meta, this.names.identities);
    const filed = await this.fileMessage(stores, packet, meta, packetId, live);
    return emergencyTransition ? { ...filed, emergency: { callsign: formatCallsign(packet.frame.source) } } : filed;
  }

  private async fileMessage(
    stores: StoresWithin,
    packet: Packet,
    meta: CopyMeta,
    packetId: number,
    live: boolean,
  ): Promise<IngestResult> {
    const recipient = this.messageRecipient(packet, meta);
    // A blocked station stays in the log and on the map; only its messages are refused.
    if (!recipient || this.blocks.isBlocked(packet.frame.source)) return { packetId };
    const inbound = await stores.inbound.recordInbound(packet, meta, recipient.identity, packetId, {
      separateThread: recipient.extra,
      group: recipient.group,
      live,
    });
    return inbound ? { packetId, inbound } : { packetId };
  }
}
