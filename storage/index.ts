// The station's memory. What other folders use of it stands here, apart from the database connection itself (./database).

export {
  AprsStore,
  type AprsStoreStats,
  type HeardPacket,
  type HistoryAck,
  type IngestResult,
  type RetentionPolicy,
  type RetentionResult,
} from './aprs-store';
export { exportBackup, importBackup } from './backups/backup';
export {
  BACKUP_APP_ID,
  BACKUP_FORMAT_VERSION,
  type BackupFile,
  type BackupIssue,
  LEGACY_BACKUP_APP_ID,
  serializeBackup,
} from './backups/backup-file';
export type { BackupImportOptions, BackupImportResult, BackupSections } from './backups/backup-options';
export { type BackupReadResult, type BackupSummary, readBackup } from './backups/backup-reader';
export { CACHE_SETTING_KEYS, CREDENTIAL_SETTING_KEYS, DEVICE_SETTING_KEYS } from './backups/backup-settings';
export { type BlockedStation, BlockStore } from './block-store';
export {
  COVERAGE_CELLS_PER_DEGREE,
  type CoverageCell,
  type CoverageQuery,
  CoverageStore,
  coverageCellCentre,
  coverageCellIndex,
} from './heard/coverage-store';
export {
  HEARD_LIMITS,
  KILLED_OBJECT_KEEP_MS,
} from './heard/heard-retention';
export { type AprsObject, ObjectStore } from './heard/object-store';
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
} from './heard/packet-log';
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
} from './heard/packet-log-file';
export { repeatingDigi, wasRepeatedOnAir } from './heard/path-rules';
export { type ReceptionGap, type ReceptionGapReason, ReceptionLog } from './heard/reception-log';
export { splitCallsign } from './heard/station-key';
export {
  type Station,
  StationStore,
  stationProvenance,
  type TrackOrigin,
  type TrackPoint,
} from './heard/station-store';
export { backfillDefinitions, type TelemetryDefinitionSet, TelemetryStore } from './heard/telemetry-store';
export { hasMoved, segmentTrack } from './heard/track-geometry';
export {
  WORLD_LIMITS,
  type WorldBounds,
  WorldCache,
  type WorldCluster,
  type WorldDetailEntry,
  type WorldPoint,
  type WorldTile,
  type WorldTileAddress,
} from './heard/world-cache';
export { ensureInstallId } from './install-id';
export type { AppMailStore } from './messages/app-mail-store';
export {
  type DeliveryEvidence,
  type DeliveryState,
  type DeliveryVia,
  deliverySentVia,
} from './messages/delivery-states';
export type { EmailRow } from './messages/email-store';
export type { InboundFiling } from './messages/message-inbound';
export type { DeliveryUpdate } from './messages/message-outbound';
export type { IdentityPattern, ListeningGroup, MessageRecipient } from './messages/message-recipient';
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
} from './messages/message-rows';
export type { ConversationPart, MessageStore, SearchHit, Stretch } from './messages/message-store';
export type { PacketLine } from './messages/packet-session-store';
export { type PinnedStation, PinStore } from './pin-store';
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
export { type BeaconFix, beaconLegMeters, haversineMeters, MAX_BEACON_SPEED_KMH } from './statistics/distances';
export { addDays, dayStart, localDay } from './statistics/local-days';
export { carriersOfCopy, MAX_REACH_LEG_M, measureEcho, ORIGIN_MAX_AGE_MS } from './statistics/stats-echoes';
export { STAT_METRICS, type StatMetric, type TotalMetric } from './statistics/stats-metrics';
export {
  type StatsScope,
  StatsStore,
} from './statistics/stats-store';
export type { HeardElsewhere } from './sync/record-apply';
export { DEVICE_COLLECTIONS, RECORD_COLLECTIONS, type SyncRecord } from './sync/record-ledger';
export {
  type RecordRoundOptions,
  RecordSync,
  type RecordTransport,
  type SyncRoundResult,
} from './sync/record-sync';
export { RECORD_SYNC_STATE_KEY } from './sync/record-sync-state';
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
} from './threads/thread-ids';
export type { Thread } from './threads/thread-rows';
export type { ThreadQuery } from './threads/thread-store';
export { rebuildThreadCounters } from './threads/thread-summary';
