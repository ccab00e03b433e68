/*
 * Checks the rules behind the map: where it begins, what it shows, where its controls and panels
 * stand, how trails are drawn and what openings and presses of back do to the selection. Most
 * tests call plain functions on stations and points made by two small builders. The tests of
 * followed trails hand in their own callbacks and move a faked clock on, so that timers and
 * promises get their turn. That clock starts at NOW for every test in the file.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DEFAULT_VIEW_FILTER } from '../../engine/view-filter';
import type { FeatureCollection } from '../../native/map-view/api';
import { featureChanges } from '../../native/map-view/feature-changes';
import type { AprsObject, Station, StoredPacket, TrackPoint } from '../../storage';
import { knownPlace } from '../location/use-own-location';
import type { SettledView } from '../map-drawing/map-camera';
import { buildTrailFeatures, followTrails, type StationTrails, TRAIL_REFRESH_MS } from '../map-drawing/trails';
import { objectPackets } from '../stations/page/object-path';
import { controlColumns } from './controls/control-columns';
import { initialView } from './initial-view';
import { NOTHING_SELECTED, selectStation, setSheet, stepBack, takeTrack } from './map-selection';
import { carryOut, type MapParameters, mapOpenings } from './route-parameters';
import { clampPanelOffset } from './sheets/panel-offset';
import { shownOnMap } from './shown-stations';

const NOW = Date.UTC(2026, 0, 1);

/**
 * Without coordinates a station stands at 48, 16. Passing null for the latitude gives one without
 * a place, since a default only replaces undefined. The cast allows for the fields that are left
 * out.
 */
function station(callsign: string, latitude: number | null = 48, longitude: number | null = 16): Station {
  return {
    callsign,
    latitude,
    longitude,
    symbol: null,
    ambiguity: null,
    lastHeardAt: NOW,
    heardRF: true,
    heardInternet: true,
    heardOn: [],
    speed: null,
    isWeather: false,
    pinned: false,
  } as unknown as Station;
}

/**
 * The time is given in minutes after NOW. The packet id matters to the tests that look for a
 * packet's point in a track.
 */
function point(minutes: number, latitude: number, longitude = 16, packetId: number | null = null): TrackPoint {
  const unknown = { course: null, speed: null, altitude: null, ambiguity: null, reportedAt: null };
  return { ...unknown, at: NOW + minutes * 60_000, latitude, longitude, packetId };
}

test('a station that drove on while nobody looked at the map is not where it was seen last', () => {
  const position = { latitude: 48, longitude: 16, timestamp: NOW, accuracy: 5, course: 90, speedKnots: 40 };
  const measured = (seconds: number) => ({ latitude: 49, longitude: 16, timestamp: NOW + seconds * 1000, fresh: true });
  // Five seconds on, the known position is kept as the very same object, although the measured one
  // lies a whole degree further north. After ten minutes the measured one wins.
  expect(knownPlace({ position, measured: measured(5), home: null })).toBe(position);
  expect(knownPlace({ position, measured: measured(600), home: null })).toEqual(measured(600));
});

test('controls stand in one column where it fits, and else in several, the right ones full', () => {
  expect(controlColumns(7, 500)).toEqual({ sizes: [7], right: 12, bottom: 48, width: 42 });
  // Too low for seven in a column: the right one takes five and the left one the remaining two.
  // The width of 92 covers both columns of 42 and the gap between them.
  expect(controlColumns(7, 300)).toEqual({ sizes: [2, 5], right: 40, bottom: 12, width: 92 });
  // Even where not one control fits, a column still takes one, so the split comes to an end.
  expect(controlColumns(3, 20).sizes).toEqual([1, 1, 1]);
});

test('a dragged panel stays on the map', () => {
  const panel = { panelWidth: 380, inset: 16 };
  const clamp = (x: number, y: number, width: number, height: number) =>
    clampPanelOffset({ x, y }, { ...panel, width, height });
  // Offsets run to the left and downwards from the starting corner. The furthest x is 1000 less
  // the panel's 380 and an inset of 16 on both sides, which is 588.
  expect(clamp(-9999, 9999, 1000, 800)).toEqual({ x: -588, y: 688 });
  expect(clamp(9, -9, 1000, 800)).toEqual({ x: 0, y: 0 });
  // A map smaller than the panel leaves no room to move, so the offset falls back to zero instead
  // of turning round.
  expect(clamp(-50, 50, 300, 100)).toEqual({ x: 0, y: 0 });
  // A map of no size has not been measured, and the offset is left as it was.
  expect(clamp(-50, 50, 0, 0)).toEqual({ x: -50, y: 50 });
});

test('the map begins around the station, further out where its neighbours are', () => {
  const self = { call: 'N1CALL', ssid: 0 };
  // Its SSID differs from that of the identity, yet it counts as the user's own, because only the
  // call is compared.
  const own = station('N1CALL-9', 50, 8);
  const nowhere = { own: null, identity: self, country: { center: [10, 51], zoom: 5 } } as const;
  const start = (...others: readonly Station[]) => initialView({ ...nowhere, stations: [...others, own] });
  expect(start()).toMatchObject({ centre: [8, 50], zoom: 11 });
  // A neighbour 0.03 degrees north is some 3.3 km away, within the 5 km that count as close, so
  // the zoom stays at 11. One such neighbour is enough, wherever the others are. At 0.3 degrees,
  // some 33 km, nobody is close and the zoom drops to 9.
  expect(start(station('NEAR', 50.03, 8), station('FAR'))).toMatchObject({ centre: [8, 50], zoom: 11 });
  expect(start(station('FAR', 50.3, 8))).toMatchObject({ centre: [8, 50], zoom: 9 });

  // Without it, where most stations are, and not where a ship is.
  const heard = [station('SHIP', -40, -30), station('NEAR', 50.2, 8.2), station('NEXT', 50.4, 8.4)];
  const crowd = initialView({ ...nowhere, stations: heard });
  expect(crowd.centre.map((degrees) => degrees.toFixed(1))).toEqual(['8.3', '50.3']);
  // The ship alone is no crowd, as that takes two, so the country's view is used.
  expect(initialView({ ...nowhere, stations: heard.slice(0, 1) })).toMatchObject({ centre: [10, 51], zoom: 5 });
});

test('while only the radio counts, stations stand where they are, with a line from where the radio heard them', () => {
  const heard = {
    stations: [station('NEAR'), station('FAR'), station('UNHEARD'), station('NOWHERE', null)],
    objects: [],
  };
  const filter = { viewFilter: { ...DEFAULT_VIEW_FILTER, origin: 'rf' as const }, viaIssStations: new Set<string>() };
  // Dividing metres by 110 540 gives degrees of latitude: the radio heard NEAR 59 m from where it
  // stands now and FAR 61 m, to either side of the distance from which a line is drawn. UNHEARD
  // has no origin and NOWHERE no present place, so neither is shown.
  const origins = new Map([
    ['NEAR', point(0, 48 + 59 / 110_540)],
    ['FAR', point(0, 48 + 61 / 110_540)],
    ['NOWHERE', point(0, 48)],
  ]);
  const shown = shownOnMap(heard, filter, origins, NOW);
  expect(shown.stations.map(({ callsign }) => callsign)).toEqual(['NEAR', 'FAR']);
  expect(shown.originLinks.map(({ callsign }) => callsign)).toEqual(['FAR']);
});

test('a trail breaks where nobody can have gone, and shows the reports all the same', () => {
  // MOVES covers almost four degrees, some 440 km, between minutes 10 and 11, so its line breaks
  // into two segments. JUMPS has nothing left to join after such a break and keeps its dots alone.
  // STANDS has a single point and gets no feature.
  const trails: StationTrails = new Map([
    ['MOVES', [point(0, 48), point(10, 48.01), point(11, 52), point(20, 52.01)]],
    ['JUMPS', [point(0, 48), point(1, 52)]],
    ['STANDS', [point(0, 48)]],
  ]);
  const { geojson, paths } = buildTrailFeatures(trails, new Map([['MOVES', 0.5]]))!;
  expect(geojson.features.map(({ geometry, properties }) => [geometry.type, properties])).toEqual([
    ['MultiLineString', { callsign: 'MOVES', o: 0.5 }],
    ['MultiPoint', { callsign: 'MOVES', o: 0.5 }],
    ['MultiPoint', { callsign: 'JUMPS' }],
  ]);
  expect(paths.map(({ callsign, segments }) => [callsign, segments.length])).toEqual([['MOVES', 2]]);
  // With nothing to draw the result is null, not an empty collection.
  expect(buildTrailFeatures(new Map([['STANDS', [point(0, 48)]]]))).toBeNull();
});

test('an object is looked for as its senders write it', async () => {
  const asked: string[] = [];
  const found = [{ path: 'WIDE1-1' }] as unknown as readonly StoredPacket[];
  const listPackets = async ({ rawContains = '' } = {}) => {
    asked.push(rawContains);
    return rawContains === ')Zürich' ? found : [];
  };
  expect(await objectPackets(listPackets, { name: 'Zürich', owner: 'N1CALL' }, 1)).toBe(found);
  // The name is tried first with its UTF-8 bytes read as single characters, then as it is written.
  // Both times the object form comes before the item form; object names are padded to nine
  // characters, item names are not. The search ends with the first query that finds something,
  // here the fourth.
  expect(asked).toEqual([';ZÃ¼rich  ', ')ZÃ¼rich', ';Zürich   ', ')Zürich']);
});

// Openings and the selection

const OBJECT = { name: 'Rest 3', latitude: 48, longitude: 16 } as AprsObject;
const HEARD = { stations: [station('N1CALL-9'), station('N2CALL', null)], shownObjects: [OBJECT] };

/**
 * Carries the openings out in turn on a state in which BEFORE is selected. An opening that yields
 * no change leaves the state alone, so a case that still expects BEFORE shows that nothing was
 * done.
 */
function opened(parameters: MapParameters) {
  const changes = mapOpenings(parameters).map((opening) => carryOut(opening, HEARD));
  return changes.reduce(
    (state, change) => change?.(state) ?? state,
    selectStation(station('BEFORE'))(NOTHING_SELECTED),
  );
}

// What follows the at sign in a packet has to match the opening's own "at": 7@5 belongs to 5, and
// with 6 it leads nowhere. A call in small letters finds its station all the same.
test.each<[string, MapParameters, object]>([
  [
    'a station',
    { focus: 'n1call-9', at: '5' },
    { selection: { kind: 'station' }, focus: { station: HEARD.stations[0] } },
  ],
  [
    'a station without a place',
    { focus: 'N2CALL', at: '5' },
    { selection: { station: { callsign: 'BEFORE' } }, focus: null },
  ],
  [
    'a packet of a station that is forgotten',
    { focus: 'GONE', at: '5', packet: '7@5', lat: '48', lon: '16' },
    { selection: null, camera: { center: [16, 48], zoom: 14 } },
  ],
  [
    'an object',
    { object: 'Rest 3', at: '5', packet: '7@5' },
    { selection: { object: OBJECT }, focus: { object: OBJECT } },
  ],
  [
    'an object with a packet of an earlier opening',
    { object: 'Rest 3', at: '6', packet: '7@5' },
    { selection: { station: { callsign: 'BEFORE' } } },
  ],
  [
    'the space station',
    { issLat: '-10.5', issLon: '170', issAt: '5' },
    { selection: null, camera: { center: [170, -10.5], zoom: 2.6 } },
  ],
  [
    'no place at all',
    { issLat: 'x', issLon: '170', issAt: '5' },
    { selection: { station: { callsign: 'BEFORE' } }, camera: null },
  ],
  [
    'a place outside the world',
    { issLat: '91', issLon: '170', issAt: '5' },
    { selection: { station: { callsign: 'BEFORE' } }, camera: null },
  ],
])('opens on %s', (_, parameters, expected) => {
  // Compares only the parts that a case names; the rest of the state may be anything.
  expect(opened(parameters)).toMatchObject(expected);
});

test('a packet leads to its own point of the track, and each press of back to the step before', () => {
  const track = [point(0, 48, 16, 6), point(1, 48.1, 16, 7)];
  // The place given lies slightly beside the track's point, 48.1001 against 48.1, so that the test
  // can tell which of the two the focus ends up with.
  const asked = opened({ focus: 'N1CALL-9', at: '5', packet: '7@5', lat: '48.1001', lon: '16' });
  // The track of another station must give back the same state object, not merely an equal one.
  expect(takeTrack('N2CALL', track)(asked)).toBe(asked);

  const shown = takeTrack('N1CALL-9', track)(asked);
  expect(shown).toMatchObject({ selection: { point: track[1] }, showPoint: 1, focus: { at: [16, 48.1], token: 2 } });
  // A track that has grown must not move the selection away from the point that was asked for.
  const longer = takeTrack('N1CALL-9', [...track, point(2, 48.2)])(shown);
  expect(longer).toMatchObject({ selection: { point: track[1] }, showPoint: 1 });

  // The first step back drops the point but keeps the station and the full sheet. The second drops
  // the station and lowers the sheet, and after that null says that there is no step left.
  const withoutPoint = stepBack(setSheet('full')(longer))!;
  expect(withoutPoint).toMatchObject({ selection: { station: { callsign: 'N1CALL-9' }, point: null }, sheet: 'full' });
  const closed = stepBack(withoutPoint)!;
  expect([closed.selection, closed.sheet, stepBack(closed)]).toEqual([null, 'peek', null]);
});

// Trails that are followed

beforeEach(() => void vi.useFakeTimers({ now: NOW }));
afterEach(() => void vi.useRealTimers());

test('trails are kept up, and nobody is asked about who has not moved or is out of sight', async () => {
  let shown: readonly Station[] = [];
  let view: SettledView | null = null;
  const moving = [point(0, 48), point(1, 48.1)];
  const asked: (readonly string[])[] = [];
  const told: StationTrails[] = [];
  const followed = followTrails({
    shownStations: () => shown,
    view: () => view,
    // Gives a new array at each call, so that an unchanged trail has to be recognised by its
    // contents. STANDS is asked about but gets no entry.
    async stationTracks(callsigns) {
      asked.push(callsigns);
      return new Map(callsigns.includes('MOVES') ? [['MOVES', [...moving]]] : []);
    },
    windowMs: 3_600_000,
    origin: 'all',
    onTrails: (trails) => void told.push(trails),
  });
  shown = [station('MOVES'), station('STANDS')];
  await vi.advanceTimersByTimeAsync(1500);
  await vi.advanceTimersByTimeAsync(TRAIL_REFRESH_MS);
  // MOVES now has the time of a new position and STANDS another latitude, which is why both are
  // asked about a second time.
  shown = [{ ...station('MOVES'), lastPositionAt: NOW }, station('STANDS', 48.5)];
  await vi.advanceTimersByTimeAsync(TRAIL_REFRESH_MS);
  view = { center: [8, 50], zoom: 12, width: 800, height: 600 };
  // MOVES has a newer position but is out of sight, and so is FAR, three degrees from the centre.
  // BESIDE, 0.3 degrees away, is still near enough to be asked about.
  shown = [{ ...station('MOVES'), lastPositionAt: NOW + 1 }, station('BESIDE', 50.3, 8.3), station('FAR', 53, 8)];
  followed.look();
  await vi.advanceTimersByTimeAsync(0);
  followed.stop();
  await vi.advanceTimersByTimeAsync(2 * TRAIL_REFRESH_MS);
  expect(asked).toEqual([['MOVES', 'STANDS'], ['MOVES', 'STANDS'], ['BESIDE']]);
  // However often the trails were told, it was the same map object, as no trail had changed.
  expect(new Set(told).size).toBe(1);
});

test('a trail goes on over the date line', async () => {
  // The points are 0.2 degrees apart, to either side of the date line. The second is expected at
  // 180.1 instead of -179.9, or the line would run back around the whole world.
  const across = [point(0, -17, 179.9), point(60, -17, -179.9)];
  let drawn: FeatureCollection | undefined;
  const followed = followTrails({
    shownStations: () => [station('BOAT', -17, -179.9)],
    // The centre is on the other side of the line from the boat. If the distance weren't taken
    // across it, the boat would be out of sight and nothing would be drawn.
    view: () => ({ center: [179.8, -17], zoom: 10, width: 800, height: 600 }),
    stationTracks: async (callsigns) => new Map(callsigns.map((callsign) => [callsign, across])),
    windowMs: 3_600_000,
    origin: 'rf',
    onTrails: (trails) => {
      drawn = buildTrailFeatures(trails)?.geojson;
    },
  });
  await vi.advanceTimersByTimeAsync(0);
  followed.stop();
  expect(drawn?.features[0]?.geometry.coordinates).toEqual([[[179.9, -17], [expect.closeTo(180.1), -17]]]); // biome-ignore format: points
});

test('of all trails, only those that have grown are drawn anew', async () => {
  // Grows during the test, so the callback hands out copies; otherwise the push would also
  // lengthen the trail that was handed over before. RESTS gets the first two points both times.
  const grows = [point(0, 48), point(1, 48.01)];
  const drawn: FeatureCollection[] = [];
  const followed = followTrails({
    // The faked clock moves on between the calls, so GROWS has a new position time at the refresh
    // while RESTS has none.
    shownStations: () => [station('RESTS'), { ...station('GROWS'), lastPositionAt: Date.now() }],
    view: () => null,
    stationTracks: async (callsigns) =>
      new Map(callsigns.map((callsign) => [callsign, callsign === 'GROWS' ? [...grows] : grows.slice(0, 2)])),
    windowMs: 3_600_000,
    origin: 'rf',
    onTrails: (trails) => void drawn.push(buildTrailFeatures(trails)!.geojson),
  });
  await vi.advanceTimersByTimeAsync(0);
  grows.push(point(2, 48.02));
  await vi.advanceTimersByTimeAsync(TRAIL_REFRESH_MS);
  followed.stop();
  const [before, after] = drawn as [FeatureCollection, FeatureCollection];
  // Compares by identity: the line and dots of RESTS must be the very objects of the first
  // drawing, those of GROWS new ones.
  expect(after.features.map((feature, index) => feature === before.features[index])).toEqual([
    true,
    true,
    false,
    false,
  ]);
  // A feature that changes under the same id is reported as added, without being removed first.
  const changed = ['GROWS line', 'GROWS dots'].map((id) => expect.objectContaining({ id }));
  expect(featureChanges(before, after)).toEqual({ remove: [], add: changed });
});
