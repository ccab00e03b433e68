// The station's memory. What other folders use of it stands here, apart from the database connection itself (./database).
export type { AppMailStore } from './app-mail-store';
export {
  AprsStore,
  type AprsStoreStats,
  type HeardPacket,
  type HistoryAck,
  type IngestResult,
  type RetentionPolicy,
  type RetentionResult,
} from './aprs-store';
export { exportBackup, importBackup } from './backup';
export {
  BACKUP_APP_ID,
  BACKUP_FORMAT_VERSION,
  type BackupFile,
  type BackupIssue,
  LEGACY_BACKUP_APP_ID,
  serializeBackup,
} from './backup-file';
export type { BackupImportOptions, BackupImportResult, BackupSections } from './backup-options';
export { type BackupReadResult, type BackupSummary, readBackup } from './backup-reader';
export { CACHE_SETTING_KEYS, CREDENTIAL_SETTING_KEYS, DEVICE_SETTING_KEYS } from './backup-settings';
export { type BlockedStation, BlockStore } from './block-store';
export {
  COVERAGE_CELLS_PER_DEGREE,
  type CoverageCell,
  type CoverageQuery,
  CoverageStore,
  coverageCellCentre,
  coverageCellIndex,
} from './coverage-store';
export {
  type DeliveryEvidence,
  type DeliveryState,
  type DeliveryVia,
  deliverySentVia,
} from './delivery-states';
export { type BeaconFix, beaconLegMeters, haversineMeters, MAX_BEACON_SPEED_KMH } from './distances';
export type { EmailRow } from './email-store';
export {
  HEARD_LIMITS,
  KILLED_OBJECT_KEEP_MS,
} from './heard-retention';
export { ensureInstallId } from './install-id';
export { addDays, dayStart, localDay } from './local-days';
export type { InboundFiling } from './message-inbound';
export type { DeliveryUpdate } from './message-outbound';
export type { IdentityPattern, ListeningGroup, MessageRecipient } from './message-recipient';
export {
  deviceLabelOf,
  failureReasonOf,
  isRestoredUnsent,
  MAX_DEVICE_LABEL_CHARS,
  type Message,
  type MessageAttachment,
  type MessageDirection,
  messagePreview,
  messageViaOf,
  PICTURE_PREVIEW,
} from './message-rows';
export type { ConversationPart, MessageStore, SearchHit, Stretch } from './message-store';
export { type AprsObject, ObjectStore } from './object-store';
export {
  type CopyMeta,
  type HandledMark,
  type HeardDirect,
  onInternet,
  type PacketCopy,
  type PacketListOptions,
  PacketLog,
  type ProvenanceSummary,
  packetProvenance,
  parseHandled,
  type StoredPacket,
} from './packet-log';
export {
  exportPacketLog,
  LEGACY_PACKET_LOG_APP_ID,
  PACKET_LOG_APP_ID,
  PACKET_LOG_FORMAT_VERSION,
  PACKET_LOG_KIND,
  type PacketLogEntry,
  type PacketLogExportResult,
  type PacketLogHeader,
  type PacketLogRange,
  type PacketLogReadResult,
  type PacketLogStats,
  packetLogStats,
  readPacketLog,
  serializePacketLog,
  toReplayEntries,
} from './packet-log-file';
export type { PacketLine } from './packet-session-store';
export { repeatingDigi, wasRepeatedOnAir } from './path-rules';
export { type PinnedStation, PinStore } from './pin-store';
export { type ReceptionGap, type ReceptionGapReason, ReceptionLog } from './reception-log';
export type { HeardElsewhere } from './record-apply';
export { DEVICE_COLLECTIONS, RECORD_COLLECTIONS, type SyncRecord } from './record-ledger';
export {
  type RecordRoundOptions,
  RecordSync,
  type RecordTransport,
  type SyncRoundResult,
} from './record-sync';
export { RECORD_SYNC_STATE_KEY } from './record-sync-state';
export {
  getSchemaVersion,
  type MigrationProgress,
  type MigrationResult,
  migrate,
  PROJECTION_TABLES,
  SCHEMA_VERSION,
} from './schema';
export { type SettingRecord, SettingsStore } from './settings-store';
export type { DatabaseLease, ExecuteResult, SqlDatabase } from './sql';
export {
  addHeardOn,
  addHeardOnParams,
  fromSqlBool,
  heardOnFrom,
  numberOrNull,
  queryOne,
  textOrNull,
  toSqlBool,
} from './sql-values';
export { splitCallsign } from './station-key';
export {
  type Station,
  StationStore,
  stationProvenance,
  type TrackOrigin,
  type TrackPoint,
} from './station-store';
export { carriersOfCopy, MAX_REACH_LEG_M, measureEcho, ORIGIN_MAX_AGE_MS } from './stats-echoes';
export { STAT_METRICS, type StatMetric, type TotalMetric } from './stats-metrics';
export {
  type StatsScope,
  StatsStore,
} from './stats-store';
export { backfillDefinitions, type TelemetryDefinitionSet, TelemetryStore } from './telemetry-store';
export {
  APP_THREAD_PREFIX,
  appMailServerId,
  appMailThread,
  appThreadId,
  directThreadId,
  emailThreadAddress,
  emailThreadId,
  GROUP_THREAD_PREFIX,
  groupThreadId,
  groupThreadName,
  isServiceCallsign,
  isServiceName,
  KNOWN_SERVICE_ALIASES,
  KNOWN_SERVICE_CALLSIGNS,
  netRouting,
  netThreadGroup,
  netThreadId,
  packetThreadId,
  packetThreadStation,
  parseNetRelay,
  parseNetSend,
  parseSmsBody,
  parseThreadId,
  registerServiceAliases,
  registerServiceCallsigns,
  serviceThreadName,
  smsRouting,
  smsThreadId,
  smsThreadIdFor,
  smsThreadWho,
  type ThreadKind,
  threadOwn,
  threadPeerCallsign,
  utf8ByteLength,
  wireTextFor,
} from './thread-ids';
export type { Thread } from './thread-rows';
export type { ThreadQuery } from './thread-store';
export { rebuildThreadCounters } from './thread-summary';
export { hasMoved, segmentTrack } from './track-geometry';
export {
  WORLD_LIMITS,
  type WorldBounds,
  WorldCache,
  type WorldCluster,
  type WorldDetailEntry,
  type WorldPoint,
  type WorldTile,
  type WorldTileAddress,
} from './world-cache';
