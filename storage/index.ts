// The station's memory. What other folders use of it stands here, apart from the database connection itself (./database).
export { AprsStore, type HeardPacket, type IngestResult } from './aprs-store';
export type { BackupImportResult, BackupSections } from './backup';
export { type BackupFile, type BackupIssue, serializeBackup } from './backup-file';
export { type BackupReadResult, type BackupSummary, readBackup } from './backup-reader';
export type { BlockedStation } from './block-store';
export { COVERAGE_CELLS_PER_DEGREE, type CoverageCell, type CoverageQuery } from './coverage-store';
export {
  type DeliveryEvidence,
  type DeliveryState,
  type DeliveryVia,
  deliverySentVia,
} from './delivery-states';
export { addDays, localDay } from './local-days';
export type { IdentityPattern, ListeningGroup } from './message-recipient';
export {
  isRestoredUnsent,
  type Message,
  type MessageAttachment,
  type MessageDirection,
  messagePreview,
  type Thread,
} from './message-rows';
export { type EmailRow, type FoundMessage, MessageStore, type PacketLine } from './message-store';
export type { AprsObject } from './object-store';
export {
  type CopyMeta,
  type HandledMark,
  type HeardDirect,
  type PacketCopy,
  type PacketListOptions,
  packetProvenance,
  type StoredPacket,
} from './packet-log';
export {
  type PacketLogEntry,
  type PacketLogExportResult,
  type PacketLogRange,
  type PacketLogReadResult,
  type PacketLogStats,
  readPacketLog,
  serializePacketLog,
  toReplayEntries,
} from './packet-log-file';
export type { ReceptionGap, ReceptionGapReason } from './reception-log';
export type { HeardElsewhere, RecordRoundOptions, RecordTransport, SyncRoundResult } from './record-sync';
export { SettingsStore } from './settings-store';
export type { DatabaseLease, SqlDatabase } from './sql';
export { splitCallsign } from './station-key';
export { type Station, StationStore, stationProvenance, type TrackOrigin, type TrackPoint } from './station-store';
export { type StatMetric, type StatsScope, StatsStore, type TotalMetric } from './stats-store';
export type { TelemetryDefinitionSet } from './telemetry-store';
export {
  APP_THREAD_PREFIX,
  appMailServerId,
  appMailThread,
  appThreadId,
  directThreadId,
  GROUP_THREAD_PREFIX,
  groupThreadId,
  isServiceCallsign,
  netThreadGroup,
  netThreadId,
  packetThreadId,
  parseThreadId,
  registerServiceAliases,
  registerServiceCallsigns,
  serviceThreadName,
  smsThreadId,
  smsThreadIdFor,
  smsThreadWho,
  THREAD_KINDS,
  type ThreadKind,
  threadOwn,
  utf8ByteLength,
  wireTextFor,
} from './thread-ids';
export { hasMoved, segmentTrack } from './track-geometry';
export { WorldCache } from './world-cache';
