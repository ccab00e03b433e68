import type { Callsign } from './callsign';
import type { Frame } from './frame';

export const PACKET_TYPES = [
  'position',
  'message',
  'status',
  'object',
  'item',
  'weather',
  'telemetry',
  'capabilities',
  'query',
  'user-defined',
  'third-party',
  'unknown',
] as const;

type PacketType = (typeof PACKET_TYPES)[number];

/** What one frame says. Fields that the frame doesn't have are absent. */
export interface Packet {
  readonly type: PacketType;
  /** For a packet forwarded inside another station's packet, the inner frame. */
  readonly frame: Frame;
  /** The payload's first character; empty for an empty payload. */
  readonly dataTypeId: string;
  /** Problems met, in English, shown to users as they stand. */
  readonly errors: readonly string[];
  readonly position?: Position;
  readonly courseSpeed?: CourseSpeed;
  readonly phg?: Phg;
  /** When the sender says the packet was made, in milliseconds since the epoch. */
  readonly timestamp?: number;
  readonly weather?: Weather;
  /** Objects and items. */
  readonly name?: string;
  /** False when the sender takes the object or item off the map. */
  readonly live?: boolean;
  readonly comment?: string;
  readonly status?: string;
  readonly micEStatus?: MicEStatus;
  readonly message?: PacketMessage;
  readonly telemetryDefinition?: TelemetryDefinition;
  /** Also of positions that carry some in their comment. */
  readonly telemetry?: TelemetryReport;
  /** The station that put this packet inside one of its own; with several layers, the outermost. */
  readonly forwardedBy?: Callsign;
}

export interface Position {
  /** Degrees, north positive. */
  readonly latitude: number;
  /** Degrees, east positive. */
  readonly longitude: number;
  /** How many trailing digits of the latitude the sender left blank, 0 to 4. */
  readonly ambiguity: number;
  readonly symbol: MapSymbol;
}

export interface MapSymbol {
  /** "/", "\" or an overlay character. */
  readonly table: string;
  readonly code: string;
}

export interface CourseSpeed {
  /** Degrees from 1 to 360; an unknown course is absent. */
  readonly course?: number;
  /** Knots. */
  readonly speed?: number;
  /** Metres. */
  readonly altitude?: number;
}

export interface Phg {
  /** Watts, or the strength from 0 to 9 in a direction-finding report. */
  readonly power: number;
  /** Feet above average terrain. */
  readonly height: number;
  /** Decibels. */
  readonly gain: number;
  /** Degrees; null for an omnidirectional antenna. */
  readonly directivity: number | null;
}

export interface Weather {
  /** Degrees. */
  readonly windDirection?: number;
  /** Miles per hour. */
  readonly windSpeed?: number;
  /** Miles per hour. */
  readonly windGust?: number;
  /** Degrees Fahrenheit. */
  readonly temperature?: number;
  /** Hundredths of an inch, like the other two. */
  readonly rainLastHour?: number;
  readonly rainLast24Hours?: number;
  readonly rainSinceMidnight?: number;
  /** Percent. */
  readonly humidity?: number;
  /** Tenths of a hectopascal. */
  readonly pressure?: number;
  /** Watts per square metre. */
  readonly luminosity?: number;
  /** Inches. */
  readonly snowfall?: number;
}

/** The statuses a Mic-E sender can choose from, by the number its three message bits form. */
export const MIC_E_STATUSES = [
  'Emergency',
  'Priority',
  'Special',
  'Committed',
  'Returning',
  'In Service',
  'En Route',
  'Off Duty',
] as const;

export type StandardMicEStatus = (typeof MIC_E_STATUSES)[number];

export type MicEStatus =
  StandardMicEStatus | 'Custom-0' | 'Custom-1' | 'Custom-2' | 'Custom-3' | 'Custom-4' | 'Custom-5' | 'Custom-6';

export interface PacketMessage {
  readonly kind: 'message' | 'ack' | 'rej' | 'bulletin' | 'announcement' | 'telemetry' | 'query';
  /** Trimmed and in upper case. */
  readonly addressee: string;
  /** Empty for acks and rejs. */
  readonly text: string;
  /** For acks and rejs the id they answer. */
  readonly messageId?: string;
  /** The id that the sender acknowledges inside this message. */
  readonly replyAck?: string;
  /** The sender has shown that it understands such acknowledgements. */
  readonly supportsReplyAck?: boolean;
  /** 0 to 9. */
  readonly bulletinId?: number;
  readonly bulletinGroup?: string;
}

export type TelemetryDefinition =
  /** Five analogue channels, then eight bits; null for one without a name. */
  | { readonly kind: 'PARM'; readonly names: readonly (string | null)[] }
  | { readonly kind: 'UNIT'; readonly units: readonly (string | null)[] }
  | { readonly kind: 'EQNS'; readonly equations: readonly TelemetryEquation[] }
  | { readonly kind: 'BITS'; readonly bitSense: readonly boolean[]; readonly projectTitle?: string };

/** Turns a raw reading v into a·v² + b·v + c. */
export interface TelemetryEquation {
  readonly a: number;
  readonly b: number;
  readonly c: number;
}

export interface TelemetryReport {
  /** -1 when the sender gave no number. */
  readonly sequence: number;
  /** Up to five readings; null for a field that is not a number. */
  readonly analog: readonly (number | null)[];
  /** Up to eight bits. */
  readonly digital: readonly boolean[];
}
