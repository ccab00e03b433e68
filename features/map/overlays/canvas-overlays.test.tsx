/*
 * Runs the overlay hook once with small pieces of map content and checks which overlays come back,
 * in what order, and how the links between origins look. The helpers fill in whatever a test does
 * not mention, so each test names just the content it is about. The hook needs an engine from
 * context, which the wrapper supplies.
 */
import { renderHook } from '@testing-library/react';
import type { PropsWithChildren } from 'react';
import { expect, test } from 'vitest';
import { EngineContext } from '../../../engine/use-engine';
import type { FeatureCollection, MapOverlay } from '../../../native/map-view/api';
import type { TrackPoint } from '../../../storage';
import { stillEngine } from '../../../test/still-engine';
import { themeFor } from '../../../ui/theme';
import { DEFAULT_MAP_LAYERS } from '../../map-drawing/map-options';
import { NO_MARKERS, NORMAL_SIZING } from '../../map-drawing/markers';
import type { MapContent } from '../canvas/map-content';
import { useCanvasOverlays } from './canvas-overlays';

const ENGINE = stillEngine();
const MINUTE = 60_000;
const VIEW = { center: [8, 50], zoom: 9, bearing: 0 } as const;

function overlaysOf(map: Partial<MapContent>): readonly MapOverlay[] {
  // The given fields come last and so win over the defaults. The cast hides fields that are still
  // absent, so a field newly needed by the hook has to be added here by hand.
  const props = { layers: DEFAULT_MAP_LAYERS, stations: [], track: [], ...map } as MapContent;
  const drawn = {
    theme: themeFor('dark'),
    sizing: NORMAL_SIZING,
    markers: NO_MARKERS,
    world: NO_MARKERS,
    trails: null,
    view: VIEW,
    size: null,
  };
  const wrapper = ({ children }: PropsWithChildren) => <EngineContext value={ENGINE}>{children}</EngineContext>;
  // Props and drawn values are made outside the callback, so a second render sees the same objects
  // and the hook's memos hold.
  const { result } = renderHook(() => useCanvasOverlays(props, { ...drawn, looking: false }), { wrapper });
  return result.current.overlays;
}

const idsOf = (map: Partial<MapContent>) => overlaysOf(map).map(({ id }) => id);

/** A report every minute, that many degrees further east. */
function track(degrees: number): readonly TrackPoint[] {
  // Points one minute apart at 50° north, where a degree of longitude is about 71.5 km. Steps of
  // 0.01 degrees make some 43 km/h; steps of 5 make over 350 km in a minute.
  return [0, 1, 2].map(
    (step) => ({ at: step * MINUTE, longitude: step * degrees, latitude: 50, speed: 30 }) as unknown as TrackPoint,
  );
}

test('what there is to see lies in one order, with the stations on top', () => {
  const own = { latitude: 50, longitude: 8, accuracy: 20 };
  const ids = idsOf({
    originLinks: [{ callsign: 'Q1', from: [8, 50], to: [9, 50] }],
    ambiguityArea: [
      [8, 50],
      [9, 50],
      [9, 51],
      [8, 50],
    ],
    track: track(0.01),
    selectedPoint: track(0.01)[0]!,
    showUserLocation: true,
    userPosition: own,
  });
  const below = ['origin-links', 'ambiguity', 'track', 'track-selected', 'own-accuracy'];
  expect(ids).toEqual([...below, 'own-position', 'markers', 'room']);
  // A known position alone draws nothing; it also has to be switched on. The markers remain even
  // when empty, because their collection is there all the same.
  expect(idsOf({ userPosition: own })).toEqual(['markers']);
  // With an accuracy of 0 there is no area to draw, but the dot stays.
  const exact = { showUserLocation: true, userPosition: { ...own, accuracy: 0 } };
  expect(idsOf(exact)).toEqual(['own-position', 'markers', 'room']);
});

test('a track that nobody can have gone, and an area that is only a line, are not drawn', () => {
  // Three positions that go out and back, one short of the four that a closed ring needs.
  const ambiguityArea = [
    [8, 50],
    [9, 50],
    [8, 50],
  ] as const;
  expect(idsOf({ track: track(5), ambiguityArea })).toEqual(['markers']);
});

test('a link leads to where the other origin places the station, in the colour of that one', () => {
  const originLinks = [{ callsign: 'Q1', from: [8, 50], to: [9, 50] }] as const;
  // The links are the lowest overlay present here, hence the first, and their line is the first
  // layer.
  const colorFor = (originFilter: 'rf' | 'is') =>
    overlaysOf({ originLinks, originFilter })[0]!.layers[0]!.paint?.['line-color'];
  const { provColors } = themeFor('dark');
  expect([colorFor('rf'), colorFor('is')]).toEqual([provColors.internet, provColors.rf]);

  // The line comes first, then the point at the link's start, which the ring is drawn around.
  const { features } = overlaysOf({ originLinks })[0]!.data as FeatureCollection;
  expect(features.map(({ geometry }) => geometry.coordinates)).toEqual([
    [
      [8, 50],
      [9, 50],
    ],
    [8, 50],
  ]);
});
