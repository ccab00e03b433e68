/*
 * Runs one track of three reports through the summary and both file formats, and compares the
 * numbers and the XML with values worked out by hand. The first two reports lie a degree of
 * latitude apart within ten seconds, so the track splits into two stretches, and most counts below
 * rest on that split. The last tests use a callsign full of markup with no reports, and a callsign
 * that leaves nothing for the file name.
 */
import { expect, test } from 'vitest';
import type { TrackPoint } from '../../../storage';
import { buildTrackDocument, trackFileName } from './track-document';
import { summariseTrack } from './track-summary';

/**
 * The 999 milliseconds show that times are cut and not rounded: the stamps expected below end in
 * 07Z, not 08Z.
 */
const START = Date.UTC(2024, 4, 1, 14, 3, 7, 999);
/**
 * Spread before the extras in point, so a test names just the fields it cares about.
 */
const UNKNOWN = { course: null, speed: null, altitude: null, ambiguity: null, reportedAt: null, packetId: null };

function point(seconds: number, latitude: number, extra: Partial<TrackPoint> = {}): TrackPoint {
  return { at: START + seconds * 1000, latitude, longitude: -122.4194155, ...UNKNOWN, ...extra };
}

/** The second one can't have come from the first: another station uses the callsign. */
const TRACK = [
  point(0, 37.5, { altitude: 12.125, speed: 38, course: 90, ambiguity: 1 }),
  point(10, 38.5, { altitude: -12.125 }),
  point(70, 38.501, { altitude: 0, course: 360 }),
];

const request = (callsign: string, points: readonly TrackPoint[]) => ({ callsign, points, generatedAt: START });

test('a track is as long as its stretches, without the leaps between them', () => {
  // The degree between the first two reports is left out. What counts is the 0.001 degree from
  // 38.5 to 38.501, about 111.32 metres.
  expect(summariseTrack(TRACK)).toEqual({
    pointCount: 3,
    segmentCount: 2,
    firstAt: START,
    lastAt: START + 70_000,
    metres: expect.closeTo(111.32),
  });
  expect(summariseTrack([])).toEqual({ pointCount: 0, segmentCount: 0, firstAt: null, lastAt: null, metres: 0 });
});

test('a GPX file holds every report with all that the station said', () => {
  const { text, fileName, mimeType } = buildTrackDocument('gpx', request('N0CALL-9', TRACK));
  expect([fileName, mimeType]).toEqual(['quilvane-track-N0CALL-9-2024-05-01.gpx', 'application/gpx+xml']);
  expect(text).toContain(
    '<desc>3 APRS position reports from N0CALL-9 between 2024-05-01T14:03:07Z and 2024-05-01T14:04:17Z, recorded by Quilvane.',
  );
  expect(text).toContain('<bounds minlat="37.500000" minlon="-122.419415" maxlat="38.501000" maxlon="-122.419415"/>');
  // The lazy match stops at the first closing tag, so this is the first stretch alone.
  expect(text.match(/ {4}<trkseg>[\s\S]*?<\/trkseg>/)?.[0]).toBe(`    <trkseg>
      <trkpt lat="37.500000" lon="-122.419415">
        <ele>12.13</ele>
        <time>2024-05-01T14:03:07Z</time>
        <extensions>
          <aprs:speedKnots>38</aprs:speedKnots>
          <aprs:courseDegrees>90</aprs:courseDegrees>
          <aprs:ambiguity>1</aprs:ambiguity>
        </extensions>
      </trkpt>
    </trkseg>`);
  expect(text.match(/<trkseg>/g)).toHaveLength(2);
  // Math.round takes halves upwards, so -1212.5 becomes -1212, while 1212.5 became 1213 above.
  expect(text).toContain('<ele>-12.12</ele>');
});

test('a KML file plays back, and hangs in the air only where every height is known', () => {
  const { text } = buildTrackDocument('kml', request('N0CALL-9', TRACK));
  // One mode for the MultiTrack and one for each of its two stretches.
  expect(text.match(/<altitudeMode>absolute/g)).toHaveLength(3);
  expect(text).toContain('<gx:coord>-122.419415 38.500000 -12.12</gx:coord>');
  // Of the second stretch one course is unknown, and readers match them by counting.
  expect(text.match(/<gx:angles>.*/g)).toEqual(['<gx:angles>90 0 0</gx:angles>']);
  expect(text).toContain(
    '              <gx:SimpleArrayData name="courseDegrees"><gx:value></gx:value><gx:value>360</gx:value></gx:SimpleArrayData>',
  );
  // One more report without an altitude brings the whole file down to the ground, the stretches
  // with known heights included.
  const low = buildTrackDocument('kml', request('N0CALL-9', [...TRACK, point(80, 38.501)]));
  expect(low.text).not.toContain('absolute');
});

test.each(['gpx', 'kml'] as const)('nothing that was on the air can break a %s file', (format) => {
  const { text, fileName } = buildTrackDocument(format, request('<a>&"b\u0000\uffff/../x', []));
  expect(text).toContain('<name>&lt;a&gt;&amp;&quot;b/../x</name>');
  expect(text).toMatch(/<(desc|description)>No position reports on file for &lt;a/);
  // The closing bracket in the pattern matters: an empty MultiTrack is still written.
  expect(text).not.toMatch(/<bounds|<trkseg|<gx:Track>/);
  expect(fileName).toBe(`quilvane-track-abx-2024-05-01.${format}`);
});

test('a callsign without a letter leaves no gap in the file name', () => {
  expect(trackFileName('kml', START, '***')).toBe('quilvane-track-2024-05-01.kml');
});
