// The station's memory. What other folders use of it stands here, apart from the database connection itself (./database).
export { type BlockedStation, BlockStore } from './block-store';
export {
  type DeliveryEvidence,
  type DeliveryState,
  type DeliveryVia,
  deliverySentVia,
} from './delivery-states';
export {
  HEARD_LIMITS,
  KILLED_OBJECT_KEEP_MS,
} from './heard-retention';
export { ensureInstallId } from './install-id';
export {
  deviceLabelOf,
  type FailureReason,
  failureReasonOf,
  isRestoredUnsent,
  MAX_DEVICE_LABEL_CHARS,
  type Message,
  type MessageAttachment,
  type MessageDirection,
  type MessageOrigin,
  type MessageVia,
  messagePreview,
  messageViaOf,
  PICTURE_PREVIEW,
  type Thread,
} from './message-rows';
export {
  type AppMailEdit,
  type AppMailInbound,
  type AppMailOutbound,
  type DeliveryUpdate,
  type EmailRow,
  type FoundMessage,
  type HistoryOutbound,
  type IdentityThreading,
  type InboundFiling,
  type InboundOptions,
  MessageStore,
  type NetRefiling,
  type OutboundRecord,
  type OutboundRoute,
  type PacketLine,
} from './message-store';
export { type AprsObject, type ObjectListOptions, ObjectStore } from './object-store';
export {
  type CopyFiling,
  type CopyMeta,
  type HandledMark,
  type HeardDirect,
  onInternet,
  type PacketCopy,
  type PacketListOptions,
  PacketLog,
  type Provenance,
  packetProvenance,
  parseHandled,
  type StoredPacket,
} from './packet-log';
export { repeatingDigi, wasRepeatedOnAir } from './path-rules';
export { type PinnedStation, PinStore } from './pin-store';
export { type ReceptionGap, type ReceptionGapReason, ReceptionLog } from './reception-log';
export {
  getSchemaVersion,
  type MigrationProgress,
  type MigrationResult,
  migrate,
  PROJECTION_TABLES,
  SCHEMA_VERSION,
} from './schema';
export { type SettingRecord, SettingsStore } from './settings-store';
export type { DatabaseLease, ExecuteResult, SqlDatabase, SqlRow, SqlValue } from './sql';
export { fromSqlBool, numberOrNull, queryOne, textOrNull, toSqlBool } from './sql-values';
export { splitCallsign, stationKey } from './station-key';
export {
  type Station,
  type StationListOptions,
  StationStore,
  stationProvenance,
  type TrackOrigin,
  type TrackPoint,
} from './station-store';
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
  smsThreadIdFor,
  smsThreadWho,
  type ThreadKind,
  threadOwn,
  threadPeerCallsign,
  utf8ByteLength,
  wireTextFor,
} from './thread-ids';
export { hasMoved, type SegmentOptions, segmentTrack } from './track-geometry';
