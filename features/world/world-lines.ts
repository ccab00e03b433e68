/*
 * Turns raw lines of the world feed into the shapes that the app uses for what it receives itself:
 * a track with a few facts about a station, or a single stored packet. Both ways rely on the
 * parsers of the core, and a line that these can't read is skipped in the first and gives null in
 * the second.
 */
import { formatCallsign, type Packet, parseLine, parsePacket, parseTnc2, wasDigipeated } from '../../core';
import type { StoredPacket, TrackPoint } from '../../storage';
import type { WorldLine } from './world-answers';

/** What the lines that the back-end keeps of a station tell about it. */
export interface WorldFacts {
  /** The oldest first. */
  readonly track: readonly TrackPoint[];
  /**
   * One such packet among the lines is enough, wherever it stands; telemetry is judged the same
   * way.
   */
  readonly isWeather: boolean;
  readonly isTelemetry: boolean;
  /** These four are from the last position. */
  readonly course: number | null;
  readonly speed: number | null;
  readonly altitude: number | null;
  readonly ambiguity: number | null;
}

/**
 * Sorts a copy by time first, since both the order of the track and the choice of the last
 * position depend on it.
 */
export function worldFacts(raw: readonly WorldLine[]): WorldFacts {
  const packets = raw
    .toSorted((a, b) => a.at - b.at)
    .flatMap(({ at, line }) => {
      const packet = parseLine(line, at);
      return packet ? [{ at, packet }] : [];
    });
  const track = packets.flatMap(({ at, packet }) => trackPointOf(packet, at) ?? []);
  // Nothing is carried over from earlier points: if the last position came without a speed, the
  // speed is null even when the one before had it. Without any position all four are null.
  const { course = null, speed = null, altitude = null, ambiguity = null } = track.at(-1) ?? {};
  return {
    track,
    isWeather: packets.some(({ packet }) => packet.weather),
    isTelemetry: packets.some(({ packet }) => packet.telemetry),
    course,
    speed,
    altitude,
    ambiguity,
  };
}

function trackPointOf({ position, courseSpeed, timestamp }: Packet, at: number): TrackPoint | null {
  if (!position) return null;
  const { latitude, longitude, ambiguity } = position;
  const { course = null, speed = null, altitude = null } = courseSpeed ?? {};
  // `at` is the time of the line, `reportedAt` the packet's own timestamp if it has one.
  return { at, latitude, longitude, course, speed, altitude, ambiguity, reportedAt: timestamp ?? null, packetId: null };
}

/** No packet of the log has it. */
const WORLD_PACKET_ID = -1;

/** A line of the feed as a packet of the log would be; null when it is none. */
export function worldPacket(line: string, receivedAt: number): StoredPacket | null {
  const parsed = parseTnc2(line);
  if (!parsed.ok) return null;
  const { frame, routing } = parsed.value;
  // A packet with errors is still returned, with its errors listed; only a line whose frame can't
  // be read gives null.
  const packet = parsePacket(frame, receivedAt);
  return {
    id: WORLD_PACKET_ID,
    receivedAt,
    raw: frame.raw,
    source: formatCallsign(frame.source),
    destination: formatCallsign(frame.destination),
    path: frame.path.map((hop) => formatCallsign(hop, true)).join(','),
    type: packet.type,
    dataTypeId: packet.dataTypeId,
    transportId: 'APRS-IS',
    isLocalRF: false,
    onInternet: true,
    digipeated: wasDigipeated(frame),
    qConstruct: routing.qConstruct ?? null,
    igate: routing.igate ?? null,
    forwardedBy: packet.forwardedBy ? formatCallsign(packet.forwardedBy) : null,
    errors: packet.errors,
    sentByUs: false,
    handled: [],
  };
}
