import { APP_TOCALL, QUILVANE_MICE_SUFFIX } from '../../config/app-tocall';
import {
  type Callsign,
  encodeMicE,
  encodeObjectReport,
  encodePositionReport,
  type Frame,
  formatTnc2,
  parseCallsign,
  parseRfCallsign,
} from '../../core';
import { ambiguityOf } from './ambiguity';
import type { BeaconPoint } from './beacon-gps';
import { type BeaconProfile, beaconAmbiguity, beaconCommentText, frequencyCommentPrefix } from './beacon-profile';

/** The course, where one counts: a parked receiver turns its heading about at random. */
export function courseAt({ speedKnots, heading }: BeaconPoint, { smart }: BeaconProfile): number | null {
  return speedKnots > smart.lowSpeedKnots ? heading : null;
}

export function beaconFrame(profile: BeaconProfile, station: Callsign, point: BeaconPoint, now: number): Frame {
  const source = parseRfCallsign(profile.callsign) ?? station;
  const { payload, destination } = beaconPayload(profile, point, now);
  return frameOf(source, profile.path, payload, destination);
}

interface Payload {
  readonly payload: string;
  /** Mic-E writes half of the position there. */
  readonly destination?: string;
}

function beaconPayload(profile: BeaconProfile, point: BeaconPoint, now: number): Payload {
  const { latitude, longitude } = point;
  const ambiguity = beaconAmbiguity(profile);
  const course = courseAt(point, profile);
  const moves = profile.includeCourseSpeed && profile.source === 'gps' && course !== null;
  const motion = moves ? { course, speed: Math.round(point.speedKnots) } : null;
  // The altitude would tell more of the place than the station wants to.
  const altitude = ambiguity === 0 ? point.altitude : null;
  const place = { latitude, longitude, ambiguity, symbol: symbolOf(profile) };
  const comment = beaconCommentText(profile);

  if (profile.kind === 'position' && profile.format === 'mice') {
    const encoded = encodeMicE({
      ...place,
      status: profile.micEStatus,
      ...(motion && { course: motion.course, speedKnots: motion.speed }),
      ...(altitude !== null && frequencyCommentPrefix(profile) === '' && { altitudeMetres: altitude }),
      comment: comment + QUILVANE_MICE_SUFFIX,
    });
    if (encoded) return encoded;
  }
  const report = {
    ...place,
    ...((motion || altitude !== null) && { courseSpeed: { ...motion, ...(altitude !== null && { altitude }) } }),
    ...(profile.phg !== '' && { phg: profile.phg }),
    comment,
  };
  if (profile.kind === 'position') return { payload: encodePositionReport(report) };
  return { payload: encodeObjectReport({ ...report, name: profile.objectName.trim(), at: now }) };
}

/** What an emergency beacon and its all-clear are made of, besides the point. */
export interface EmergencySender {
  readonly station: Callsign;
  readonly path: readonly string[];
  /** The station's own beacon, whose symbol they bear. */
  readonly beacon: BeaconProfile | undefined;
}

/** Null for a place outside the world. */
export function emergencyFrame(sender: EmergencySender, point: BeaconPoint, text: string): Frame | null {
  const { latitude, longitude, speedKnots, heading, altitude, withinMetres } = point;
  const encoded = encodeMicE({
    latitude,
    longitude,
    ambiguity: ambiguityOf(withinMetres),
    status: 'Emergency',
    symbol: symbolOf(sender.beacon),
    ...(speedKnots > 0 && { speedKnots }),
    ...(heading !== null && { course: heading }),
    ...(altitude !== null && { altitudeMetres: altitude }),
    comment: `EMERGENCY ${emergencyWords(text, withinMetres !== undefined)}`.trimEnd() + QUILVANE_MICE_SUFFIX,
  });
  return encoded && frameOf(sender.station, sender.path, encoded.payload, encoded.destination);
}

/** What a call for help says besides the word itself, in the language of the air. */
export function emergencyWords(text: string, isGuessed: boolean): string {
  return [text.trim(), isGuessed ? 'position approximate' : ''].filter((part) => part !== '').join(', ');
}

export function allClearFrame(sender: EmergencySender, { latitude, longitude, withinMetres }: BeaconPoint): Frame {
  const symbol = symbolOf(sender.beacon);
  const ambiguity = ambiguityOf(withinMetres);
  const payload = encodePositionReport({ latitude, longitude, ambiguity, symbol, comment: 'EMERGENCY CANCELLED' });
  return frameOf(sender.station, sender.path, payload);
}

function symbolOf(profile: BeaconProfile | undefined) {
  return { table: profile?.symbolTable ?? '/', code: profile?.symbolCode ?? '-' };
}

function frameOf(source: Callsign, hops: readonly string[], payload: string, destination = APP_TOCALL): Frame {
  const frame = {
    source: { call: source.call, ssid: source.ssid },
    destination: parseCallsign(destination) ?? { call: destination, ssid: 0 },
    path: hops.flatMap((hop) => {
      const read = parseRfCallsign(hop);
      // A hop that was copied from a packet may be marked as used; nobody has repeated this one yet.
      return read ? [{ call: read.call, ssid: read.ssid }] : [];
    }),
    payload,
  };
  return { ...frame, raw: formatTnc2(frame) };
}
