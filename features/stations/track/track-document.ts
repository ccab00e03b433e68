/*
 * Turns a station's reports into the text, name and type of a GPX or KML file. The points are
 * summarised for the description and cut into segments for the body, then one of two builders
 * returns the lines, which are joined at the end. Text from outside is escaped once, before it
 * reaches a builder, so the builders insert the name and description as they are. The small
 * formatters at the bottom give both formats the same times, coordinates and rounding.
 */
import type { FileKind } from '../../../foundation/file-kinds';
import { t } from '../../../foundation/locale/language';
import { segmentTrack, type TrackPoint } from '../../../storage';
import { summariseTrack, type TrackSummary } from './track-summary';

/** Tracks as files that maps, sports watches and Google Earth open. */

export type TrackFormat = 'gpx' | 'kml';

/**
 * Spread into the finished document as well, so the type given there and the one used for saving
 * or sharing can't differ.
 */
export const TRACK_KINDS: Readonly<Record<TrackFormat, FileKind>> = {
  gpx: { mimeType: 'application/gpx+xml', uti: 'com.topografix.gpx' },
  kml: { mimeType: 'application/vnd.google-earth.kml+xml', uti: 'com.google.earth.kml' },
};

export interface TrackRequest {
  readonly callsign: string;
  /** The oldest first. */
  readonly points: readonly TrackPoint[];
  /**
   * Milliseconds since 1970. It dates the file name in both formats, and the metadata in GPX.
   */
  readonly generatedAt: number;
}

export interface TrackDocument extends FileKind {
  readonly text: string;
  readonly fileName: string;
  readonly pointCount: number;
  readonly segmentCount: number;
}

/**
 * The summary and the segments come from the same points, so the counts returned here agree with
 * the stretches written in the text.
 */
export function buildTrackDocument(format: TrackFormat, request: TrackRequest): TrackDocument {
  const { callsign, points, generatedAt } = request;
  const summary = summariseTrack(points);
  const track: Track = {
    name: xmlText(callsign),
    description: xmlText(describe(callsign, summary)),
    points,
    segments: segmentTrack(points),
    generatedAt,
  };
  const lines = format === 'gpx' ? buildGpx(track) : buildKml(track);
  return {
    text: `${lines.join('\n')}\n`,
    fileName: trackFileName(format, generatedAt, callsign),
    ...TRACK_KINDS[format],
    pointCount: summary.pointCount,
    segmentCount: summary.segmentCount,
  };
}

/**
 * Letters, digits and hyphens are all that survive of the callsign, so no slash or dot from it can
 * shape a path: 'a/../x' becomes 'ax'. The day is the UTC one, which may differ from the
 * operator's own date.
 */
export function trackFileName(format: TrackFormat, time: number, callsign: string): string {
  const call = callsign.replace(/[^A-Za-z0-9-]/g, '');
  const day = new Date(time).toISOString().slice(0, 10);
  return `quilvane-track-${call === '' ? '' : `${call}-`}${day}.${format}`;
}

interface Track {
  /** Both ready for XML. */
  readonly name: string;
  readonly description: string;
  /**
   * Kept beside the segments because the bounds and the choice of altitude mode look at the whole
   * track, not at one stretch.
   */
  readonly points: readonly TrackPoint[];
  readonly segments: readonly (readonly TrackPoint[])[];
  readonly generatedAt: number;
}

/** In English whatever the app speaks: files travel. */
function describe(callsign: string, { pointCount, segmentCount, firstAt, lastAt }: TrackSummary): string {
  // Both are null just when there are no points. The check also narrows the types for stamp below.
  if (firstAt === null || lastAt === null) return t('trackExport.noPositionReports', { callsign });
  const reports = `${pointCount} APRS position report${pointCount === 1 ? '' : 's'} from ${callsign}`;
  const pieces =
    segmentCount > 1
      ? ` The trail is in ${segmentCount} pieces: it is broken wherever getting from one report to the next would have been faster than the station has ever reported travelling. Every report is still present.`
      : '';
  return `${reports} between ${stamp(firstAt)} and ${stamp(lastAt)}, recorded by Quilvane. Times are when each report reached the receiving station, not the sending station's own clock.${pieces}`;
}

const GPX = 'http://www.topografix.com/GPX/1/1';
const XML_SCHEMA_INSTANCE = 'http://www.w3.org/2001/XMLSchema-instance';
/** Readers know the extensions by it, so it stays as it is. */
const APRS_TRACK = 'https://quilvane.org/xmlschemas/AprsTrack/v1';

/**
 * The name and description must already be escaped. Each segment becomes a trkseg of its own, so a
 * reader draws no line across a break.
 */
function buildGpx({ name, description, points, segments, generatedAt }: Track): readonly string[] {
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    '<gpx version="1.1" creator="Quilvane"',
    `     xmlns="${GPX}"`,
    `     xmlns:xsi="${XML_SCHEMA_INSTANCE}"`,
    `     xmlns:aprs="${APRS_TRACK}"`,
    `     xsi:schemaLocation="${GPX} ${GPX}/gpx.xsd">`,
    '  <metadata>',
    `    <name>${name}</name>`,
    `    <desc>${description}</desc>`,
    `    <time>${stamp(generatedAt)}</time>`,
    ...gpxBounds(points),
    '  </metadata>',
    '  <trk>',
    `    <name>${name}</name>`,
    `    <desc>${description}</desc>`,
    '    <src>APRS</src>',
    ...segments.flatMap((segment) => ['    <trkseg>', ...segment.flatMap(gpxPoint), '    </trkseg>']),
    '  </trk>',
    '</gpx>',
  ];
}

function gpxBounds(points: readonly TrackPoint[]): readonly string[] {
  // Without points the starting values below would be written out as bounds that are inside out.
  if (points.length === 0) return [];
  // Each side starts at the far end of its range, so the first point replaces all four.
  let [south, west, north, east] = [90, 180, -90, -180];
  for (const { latitude, longitude } of points) {
    south = Math.min(south, latitude);
    north = Math.max(north, latitude);
    west = Math.min(west, longitude);
    east = Math.max(east, longitude);
  }
  const [minlat, minlon, maxlat, maxlon] = [south, west, north, east].map(coordinate);
  return [`    <bounds minlat="${minlat}" minlon="${minlon}" maxlat="${maxlat}" maxlon="${maxlon}"/>`];
}

/**
 * The order of the children is fixed by the GPX schema: ele, then time, then extensions.
 */
function gpxPoint({ latitude, longitude, altitude, at, speed, course, ambiguity }: TrackPoint): readonly string[] {
  // A speed or course of 0 is a real value and is written. An ambiguity of 0 is left out like an
  // unknown one, and with nothing to hold the extensions element goes too.
  const extensions = [
    ...(isKnown(speed) ? [`          <aprs:speedKnots>${number(speed)}</aprs:speedKnots>`] : []),
    ...(isKnown(course) ? [`          <aprs:courseDegrees>${number(course)}</aprs:courseDegrees>`] : []),
    ...(isKnown(ambiguity) && ambiguity > 0 ? [`          <aprs:ambiguity>${number(ambiguity)}</aprs:ambiguity>`] : []),
  ];
  return [
    `      <trkpt lat="${coordinate(latitude)}" lon="${coordinate(longitude)}">`,
    ...(isKnown(altitude) ? [`        <ele>${number(altitude)}</ele>`] : []),
    `        <time>${stamp(at)}</time>`,
    ...(extensions.length > 0 ? ['        <extensions>', ...extensions, '        </extensions>'] : []),
    '      </trkpt>',
  ];
}

const KML = 'http://www.opengis.net/kml/2.2';
const GOOGLE_EXTENSIONS = 'http://www.google.com/kml/ext/2.2';

function buildKml({ name, description, points, segments }: Track): readonly string[] {
  // A single report without an altitude would pull the line down to the sea.
  const isHigh = points.length > 0 && points.every(({ altitude }) => isKnown(altitude));
  // One mode serves the whole file. The length check above is needed because every() is true for
  // an empty list.
  const mode = `<altitudeMode>${isHigh ? 'absolute' : 'clampToGround'}</altitudeMode>`;
  // The ids aprsTrack and aprsTrackData are referred to further down, by styleUrl here and by
  // schemaUrl in kmlTrack, so they have to change together. KML writes colours as alpha, blue,
  // green, red.
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    `<kml xmlns="${KML}" xmlns:gx="${GOOGLE_EXTENSIONS}">`,
    '  <Document>',
    `    <name>${name}</name>`,
    `    <description>${description}</description>`,
    '    <Style id="aprsTrack">',
    '      <LineStyle><color>ff2b7ce0</color><width>4</width></LineStyle>',
    '    </Style>',
    '    <Schema id="aprsTrackData" name="aprsTrackData">',
    '      <gx:SimpleArrayField name="speedKnots" type="float"><displayName>Speed (knots)</displayName></gx:SimpleArrayField>',
    '      <gx:SimpleArrayField name="courseDegrees" type="float"><displayName>Course (true)</displayName></gx:SimpleArrayField>',
    '    </Schema>',
    '    <Placemark>',
    `      <name>${name}</name>`,
    `      <description>${description}</description>`,
    '      <styleUrl>#aprsTrack</styleUrl>',
    '      <gx:MultiTrack>',
    `        ${mode}`,
    '        <gx:interpolate>0</gx:interpolate>',
    ...segments.flatMap((segment) => kmlTrack(segment, mode)),
    '      </gx:MultiTrack>',
    '    </Placemark>',
    '  </Document>',
    '</kml>',
  ];
}

/**
 * All the times come first, then all the places, then the angles. A reader pairs them by position,
 * so each list runs over the segment in the same order.
 */
function kmlTrack(segment: readonly TrackPoint[], mode: string): readonly string[] {
  // Dropping the unknown courses shows by the length whether any were missing. With 1 of 2 known,
  // no angles are written at all, though the known one still appears under courseDegrees.
  const courses = segment.map(({ course }) => course).filter(isKnown);
  // Readers match the angles to the places by counting.
  const angles = courses.length === segment.length ? courses : [];
  return [
    '        <gx:Track>',
    `          ${mode}`,
    ...segment.map(({ at }) => `          <when>${stamp(at)}</when>`),
    ...segment.map(({ latitude, longitude, altitude }) => {
      // The 0 is a filler. One unknown altitude anywhere in the track has already set the mode to
      // clampToGround, which ignores heights.
      const height = number(isKnown(altitude) ? altitude : 0);
      return `          <gx:coord>${coordinate(longitude)} ${coordinate(latitude)} ${height}</gx:coord>`;
    }),
    ...angles.map((course) => `          <gx:angles>${number(course)} 0 0</gx:angles>`),
    '          <ExtendedData>',
    '            <SchemaData schemaUrl="#aprsTrackData">',
    kmlValues(
      'speedKnots',
      segment.map(({ speed }) => speed),
    ),
    kmlValues(
      'courseDegrees',
      segment.map(({ course }) => course),
    ),
    '            </SchemaData>',
    '          </ExtendedData>',
    '        </gx:Track>',
  ];
}

/**
 * An unknown value becomes an empty element instead of being skipped, so the third value still
 * belongs to the third report.
 */
function kmlValues(name: string, values: readonly (number | null)[]): string {
  const list = values.map((value) => `<gx:value>${isKnown(value) ? number(value) : ''}</gx:value>`).join('');
  return `              <gx:SimpleArrayData name="${name}">${list}</gx:SimpleArrayData>`;
}

/**
 * NaN and the infinities count as unknown too, so they never reach the file as text.
 */
function isKnown(value: number | null): value is number {
  return value !== null && Number.isFinite(value);
}

/**
 * Cuts the milliseconds and the Z, five characters, and puts the Z back: 14:03:07.999Z becomes
 * 14:03:07Z. An invalid time makes toISOString throw.
 */
function stamp(time: number): string {
  return `${new Date(time).toISOString().slice(0, -5)}Z`;
}

/**
 * Six decimals are about a tenth of a metre. toFixed also keeps tiny values out of exponent
 * notation.
 */
function coordinate(degrees: number): string {
  return degrees.toFixed(6);
}

/**
 * At most two decimals and no trailing zeros: 38 stays 38, and 12.125 becomes 12.13.
 */
function number(value: number): string {
  return String(Math.round(value * 100) / 100);
}

const ENTITIES: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

/** A callsign may hold whatever was on the air. XML has no way to write most control characters. */
function xmlText(text: string): string {
  // Characters that XML can't hold go first, then the markup is escaped in a single pass, so the &
  // of a fresh &lt; isn't escaped again. Surrogates lie inside the kept range, so emoji survive.
  return text.replace(/[^\t\n\r -\uFFFD]/g, '').replace(/[&<>"]/g, (character) => ENTITIES[character]!);
}
