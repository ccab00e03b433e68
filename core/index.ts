// APRS and AX.25 formats. Pure functions that need nothing but the language: received bytes in, records out, and back.
export {
  ax25ToFrame,
  ax25ToLinkFrame,
  describeLinkFrame,
  frameToAx25,
  type LinkFrameType,
  MAX_DIGIPEATERS,
  type RawLinkFrame,
  readAddressField,
  writeAddressField,
} from './ax25';
export {
  AX25_MAX_SSID,
  type Callsign,
  callsignEquals,
  formatAddressee,
  formatCallsign,
  isAx25Address,
  isOfCall,
  parseCallsign,
  parseRfCallsign,
  sameBaseCallsign,
} from './callsign';
export { parseLine, parsePacket } from './decode-packet';
export {
  type DeviceIdDatabase,
  type DeviceInfo,
  describeDevice,
  looksLikeTocall,
  lookupMicEDevice,
  lookupTocall,
  parseDeviceIdDatabase,
} from './device-id';
export { isDigiAlias } from './digi-alias';
export { digipeatersUsed, type Frame, type ParseFailure, type ParseResult, wasDigipeated } from './frame';
export {
  frameViaIss,
  ISS_DIGI_CALLS,
  ISS_FREQUENCY_MHZ,
  ISS_PATH,
  type IssHeardStation,
  isIssAlias,
  isIssHop,
  isIssPath,
  summarizeIssHeard,
  viaIss,
} from './iss';
export {
  batteryMillivolts,
  KissCommand,
  KissDeframer,
  type KissFrame,
  kissEncode,
  kissHardwareRequest,
  TncHardware,
} from './kiss';
export {
  BULLETIN_SLOTS,
  type BulletinAddressee,
  encodeAck,
  encodeBulletin,
  encodeMessage,
  encodeRej,
  isAnswerText,
  MAX_LONG_MESSAGE_TEXT,
  MAX_MESSAGE_ID,
  MAX_MESSAGE_TEXT,
  nextMessageId,
  parseBulletinAddressee,
  sanitizeMessageText,
  splitMessageInfo,
  splitMessageText,
} from './message';
export { encodeMicE } from './mic-e';
export { nmeaChecksum, nmeaSentence, readNmeaPoint } from './nmea';
export { readDecimalWithExponent } from './numbers';
export {
  type CourseSpeed,
  type MapSymbol,
  MIC_E_STATUSES,
  type MicEStatus,
  PACKET_TYPES,
  type Packet,
  type PacketMessage,
  type Phg,
  type Position,
  type StandardMicEStatus,
  type TelemetryDefinition,
  type TelemetryEquation,
  type TelemetryReport,
  type Weather,
} from './packet';
export {
  frameBlocksInternet,
  hopIsStation,
  isInternetBlocker,
  isInternetCall,
  isOtherNetwork,
  type PathHop,
  pathBlocksInternet,
  pathHops,
} from './path';
export {
  encodeLatitude,
  encodeLongitude,
  encodeObjectReport,
  encodePositionReport,
  isWithoutFix,
  METRES_PER_FOOT,
} from './position';
export {
  aprsIsCallsignProblem,
  type CallsignCommit,
  type CallsignProblem,
  isPlaceholderCallsign,
  isStationCallsign,
  looksLikeCallsign,
  PLACEHOLDER_CALLS,
  placeholderBaseCall,
  stationCallsignCommit,
  stationCallsignProblem,
  stationCallsignProblemKey,
} from './station-callsign';
export { ANALOG_CHANNELS, applyEquation, DIGITAL_CHANNELS, IDENTITY_EQUATION } from './telemetry';
export { formatTnc2, isServerComment, parseTnc2, type Tnc2Line, type Tnc2Routing, toTnc2Line } from './tnc2';
export { MPH_PER_KNOT } from './weather';
export {
  bytesToLatin1,
  decodeWireText,
  latin1ToBytes,
  trimWireText,
  truncateUtf8,
  utf8Decode,
  utf8Encode,
  utf8Length,
} from './wire-text';
