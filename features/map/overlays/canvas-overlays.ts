/*
 * Gathers what the map draws over its ground into one ordered list of overlays, each with an id,
 * data and style layers. Content and prepared marks go through one hook per overlay, which yields
 * an overlay or null; the results are collected under their names and DRAW_ORDER then decides the
 * stacking. Data and layers are memoised apart, so that a change of theme does not rebuild
 * geometry and new data does not rebuild styles. What is switched off is passed on as null or
 * false, while its hook is still called, since React needs the same hooks in each render.
 */
import { useEffect, useMemo, useState } from 'react';
import { useEngineValue } from '../../../engine/use-engine';
import { RADAR_TILES_URL } from '../../../foundation/build-settings';
import { timeOfDay } from '../../../foundation/time/timing';
import type { Feature, FeatureCollection, MapOverlay, StyleLayer } from '../../../native/map-view/api';
import type { TrackPoint } from '../../../storage';
import type { Theme } from '../../../ui/theme';
import { collection, feature, NO_FEATURES } from '../../map-drawing/geojson';
import type { CanvasSize, CanvasView } from '../../map-drawing/map-camera';
import { type LngLat, unwrapLongitudes } from '../../map-drawing/map-geometry';
import {
  LABEL_MIN_ZOOM,
  layersOf,
  type MarkerFeatureSet,
  type MarkerSizing,
  markerLayers,
  OVERLAY_SOURCES,
  ownPositionLayers,
  roomAt,
  trailLayers,
} from '../../map-drawing/markers';
import { accuracyArea, ownPoint } from '../../map-drawing/own-place';
import { pointPlace, type TrailFeatureSet, trackLines } from '../../map-drawing/trails';
import { otaFeatures, otaLayers } from '../../ota/people/people-overlay';
import { buildWorldDotFeatures } from '../../world/world-features';
import { WORLD_DOTS_SOURCE, WORLD_SOURCE, worldDotLayers, worldLayers } from '../../world/world-layers';
import type { MapContent, OriginLink } from '../canvas/map-content';
import { type IssOverlay, useIssOverlay } from './iss-overlay';
import { MAP_GRID_SOURCE, mapGridData, mapGridLayers } from './map-grid';
import { RF_RANGE_SOURCE, rfRangeLayers } from './rf-range';
import { useCoverage } from './use-coverage';
import { useDigiPathOverlay, usePulseOverlay } from './use-moving-overlays';

/** Everything that the map draws over its ground, the lowest first. */
const DRAW_ORDER = [
  'radar',
  MAP_GRID_SOURCE,
  'origin-links',
  RF_RANGE_SOURCE,
  'coverage',
  'ambiguity',
  'trails',
  'track',
  'digi-paths',
  'track-selected',
  'own-accuracy',
  'own-position',
  'packet-pulses',
  WORLD_DOTS_SOURCE,
  WORLD_SOURCE,
  'ota-estimates',
  'markers',
  'iss',
  'room',
] as const;

/**
 * Names are limited to those in DRAW_ORDER, because the final list is read from there. A name that
 * is absent or null is simply not drawn.
 */
type Overlays = Partial<Readonly<Record<(typeof DRAW_ORDER)[number], MapOverlay | null>>>;

interface Drawn {
  /** The theme of the map, which may differ from the app's. */
  readonly theme: Theme;
  readonly sizing: MarkerSizing;
  readonly markers: MarkerFeatureSet;
  readonly world: MarkerFeatureSet;
  /**
   * Null draws no trails at all.
   */
  readonly trails: TrailFeatureSet | null;
  readonly view: CanvasView;
  readonly size: CanvasSize | null;
  /** Whether anybody looks at the map: what moves stands still until then. */
  readonly looking: boolean;
}

interface CanvasOverlays {
  readonly overlays: readonly MapOverlay[];
  /** Where the space station is drawn. */
  readonly iss: IssOverlay['position'];
  readonly isCoverageMissing: boolean;
}

export function useCanvasOverlays(
  content: MapContent,
  { theme, sizing, markers, world, trails, view, size, looking }: Drawn,
): CanvasOverlays {
  // Both palettes in one object, the state colours winning where a name occurs twice. It is
  // memoised because several layer lists below depend on its identity.
  const colors = useMemo(() => ({ ...theme.colors, ...theme.stateColors }), [theme]);
  const ownLayers = useMemo(() => ownPositionLayers(colors), [colors]);
  // Null unless the position is both wanted and known. The accuracy area, the dot and the room
  // around it all hang on this one value, so they come and go together, save that the area may be
  // missing by itself.
  const own = (content.showUserLocation && content.userPosition) || null;
  const ownPlace = useMemo(() => ownPoint(own), [own]);
  const iss = useIssOverlay((looking && content.layers.iss && content.issOrbit) || null, theme.colors, sizing);
  const loadCoverage = useEngineValue((engine) => engine.coverageCells);
  // Without a loader, that is while nobody looks or the layer is off, there is nothing to load
  // with. The view is joined with the canvas size and stays null until that size is known.
  const coverage = useCoverage({
    load: looking && content.layers.coverage ? loadCoverage : null,
    scope: useEngineValue(({ config }) => config.mapCoverageScope),
    digi: content.coverageFocus?.digi ?? null,
    view: useMemo(() => size && { ...view, ...size }, [view, size]),
    scheme: theme.scheme,
  });
  // The order of the keys has no effect on the drawing, but each hook has to be called on every
  // render. A condition belongs in a hook's arguments, not around its call.
  const overlays: Overlays = {
    radar: useRadar(content.layers.radar),
    [MAP_GRID_SOURCE]: useGrid(content.layers.grid, view, size, theme),
    'origin-links': useOriginLinks(content, theme),
    [RF_RANGE_SOURCE]: useOverlay(
      RF_RANGE_SOURCE,
      content.rangeLines ?? null,
      useMemo(() => rfRangeLayers(theme.provColors.rf, theme.colors.mapHalo), [theme]),
    ),
    coverage: coverage.overlay,
    ambiguity: useAmbiguity(content.ambiguityArea ?? null),
    trails: useOverlay(
      OVERLAY_SOURCES.trails,
      trails?.geojson ?? null,
      useMemo(() => trailLayers(theme.scheme, colors, sizing), [theme, colors, sizing]),
    ),
    track: useTrack(content.track, theme),
    'digi-paths': useDigiPathOverlay(content, { theme, looking, view, size }),
    'track-selected': useSelectedPoint(content.selectedPoint ?? null, theme),
    'own-accuracy': useOverlay(
      OVERLAY_SOURCES.ownAccuracy,
      useMemo(() => accuracyArea(own), [own]),
      useMemo(() => layersOf(ownLayers, OVERLAY_SOURCES.ownAccuracy), [ownLayers]),
    ),
    'own-position': useOverlay(
      OVERLAY_SOURCES.ownPosition,
      ownPlace,
      useMemo(() => layersOf(ownLayers, OVERLAY_SOURCES.ownPosition), [ownLayers]),
    ),
    'packet-pulses': usePulseOverlay(content, { theme, looking, view, size }),
    ...useWorldOverlays(content, world, theme, sizing),
    'ota-estimates': usePeople(content.otaEstimates, theme),
    markers: useOverlay(
      OVERLAY_SOURCES.markers,
      markers.geojson,
      useMemo(() => markerLayers(colors, sizing), [colors, sizing]),
    ),
    iss: iss.overlay,
    room: useMemo(() => ownPlace && roomAt(ownPlace), [ownPlace]),
  };
  // The overlays are picked in drawing order, the lowest first; null and absent ones become an
  // empty list, which flatMap drops.
  return {
    overlays: DRAW_ORDER.flatMap((name) => overlays[name] ?? []),
    iss: iss.position,
    isCoverageMissing: coverage.isMissing,
  };
}

/**
 * Keeps the same overlay object until id, data or layers change identity. Callers therefore have
 * to memoise what they pass, or each render would yield a new overlay. The layers must name this
 * id as their source.
 */
function useOverlay(id: string, data: MapOverlay['data'] | null, layers: readonly StyleLayer[]): MapOverlay | null {
  return useMemo(() => data && { id, data, layers }, [id, data, layers]);
}

/** The dots lie below the symbols. They are thousands, and change less often than these. */
function useWorldOverlays(
  { layers, world: data }: MapContent,
  { geojson }: MarkerFeatureSet,
  { scheme, colors }: Theme,
  sizing: MarkerSizing,
): Overlays {
  // The switch for the world layer is applied here to the dots alone; the symbols arrive as
  // finished marks and are left out when their set is empty.
  const dots = layers.world ? data?.dots : undefined;
  const dimmed = data?.dimmed ?? false;
  return {
    [WORLD_DOTS_SOURCE]: useOverlay(
      WORLD_DOTS_SOURCE,
      useMemo(() => (dots?.length ? buildWorldDotFeatures(dots) : null), [dots]),
      useMemo(() => worldDotLayers(scheme, colors, dimmed), [scheme, colors, dimmed]),
    ),
    [WORLD_SOURCE]: useOverlay(
      WORLD_SOURCE,
      geojson === NO_FEATURES ? null : geojson,
      useMemo(() => worldLayers(scheme, colors, dimmed, sizing), [scheme, colors, dimmed, sizing]),
    ),
  };
}

/**
 * No layer switch is asked: a list with people in it is drawn, an empty or absent one is not.
 */
function usePeople(
  people: MapContent['otaEstimates'],
  { colors, stateColors }: Pick<Theme, 'colors' | 'stateColors'>,
): MapOverlay | null {
  const layers = useMemo(() => {
    const roles = { host: colors.brand500, worked: stateColors.delivered, chasing: stateColors.sent };
    return otaLayers('ota-estimates', { ...roles, text: colors.text, halo: colors.mapHalo });
  }, [colors, stateColors]);
  return useOverlay(
    'ota-estimates',
    useMemo(() => (people?.length ? otaFeatures(people) : null), [people]),
    layers,
  );
}

function useGrid(isOn: boolean, view: CanvasView, size: CanvasSize | null, { colors }: Theme): MapOverlay | null {
  // Depends on view and size, so the grid is worked out again whenever the map moves, but its
  // layers are not.
  const data = useMemo(() => (isOn ? mapGridData(view, size) : null), [isOn, view, size]);
  return useOverlay(
    MAP_GRID_SOURCE,
    data,
    useMemo(() => mapGridLayers(colors), [colors]),
  );
}

const RADAR_PERIOD_MS = 300_000;
/**
 * The clock ticks once a minute although a period lasts five, so a new period is noticed about a
 * minute after its start at the latest, whenever the layer was switched on.
 */
const RADAR_CLOCK_MS = 60_000;

/** A new source for each period, so that its tiles are fetched anew. */
function useRadar(isOn: boolean): MapOverlay | null {
  const [epoch, setEpoch] = useState(radarEpoch);
  useEffect(() => {
    if (!isOn) return;
    // The stored period may be old if the radar was off for a while, so it is renewed at once and
    // not at the first tick. Setting the number it already has changes nothing.
    setEpoch(radarEpoch());
    const timer = setInterval(() => setEpoch(radarEpoch()), RADAR_CLOCK_MS);
    // Stops the clock when the radar is switched off or the map goes away.
    return () => clearInterval(timer);
  }, [isOn]);
  return useMemo(() => {
    if (!isOn || RADAR_TILES_URL === '') return null;
    // The period is part of the source id, the layer id and the tile address, so all three change
    // together. Within DRAW_ORDER the overlay is still found under the plain name 'radar'.
    const id = `radar-${epoch}`;
    const tiles = `${RADAR_TILES_URL}/cache/tile.py/1.0.0/nexrad-n0q-900913/{z}/{x}/{y}.png?ts=${epoch}`;
    return {
      id,
      data: { tiles: [tiles], tileSize: 256, maxzoom: 10, attribution: 'NEXRAD via Iowa Environmental Mesonet' },
      layers: [{ id: `${id}-raster`, type: 'raster', source: id, paint: { 'raster-opacity': 0.5 } }],
    };
  }, [isOn, epoch]);
}

/**
 * Numbers the five-minute periods: 720_000 and 899_999 both give 2, and 900_000 gives 3. Between
 * two borders the value is constant, which keeps the overlay's memo intact.
 */
function radarEpoch(): number {
  return Math.floor(timeOfDay() / RADAR_PERIOD_MS);
}

/** In the colour of the other origin: the map shows where one of them placed a station, the line leads to the other's. */
function useOriginLinks({ originLinks, originFilter }: MapContent, { colors, provColors }: Theme): MapOverlay | null {
  // With the filter on 'rf' the links take the internet colour; with 'is', or with no filter, they
  // take that of rf.
  const color = originFilter === 'rf' ? provColors.internet : provColors.rf;
  const data = useMemo(
    () => (originLinks?.length ? collection(...originLinks.flatMap(linkFeatures)) : null),
    [originLinks],
  );
  // Both features of a link carry the callsign, so the label layer is limited to lines, or the
  // name could be written at the point as well. The ring is limited to points, or circles would
  // also appear at the corners of the line.
  const layers = useMemo((): readonly StyleLayer[] => {
    const source = 'origin-links';
    return [
      {
        id: 'origin-links-line',
        type: 'line',
        source,
        layout: { 'line-cap': 'round' },
        paint: { 'line-color': color, 'line-width': 1.4, 'line-opacity': 0.75, 'line-dasharray': [2, 2.5] },
      },
      {
        id: 'origin-links-end',
        type: 'circle',
        source,
        filter: ['==', '$type', 'Point'],
        paint: {
          'circle-radius': 3.2,
          'circle-color': TRANSPARENT,
          'circle-stroke-width': 1.4,
          'circle-stroke-color': color,
          'circle-stroke-opacity': 0.85,
        },
      },
      {
        id: 'origin-links-label',
        type: 'symbol',
        source,
        filter: ['==', '$type', 'LineString'],
        minzoom: LABEL_MIN_ZOOM,
        layout: {
          'symbol-placement': 'line-center',
          'text-field': ['get', 'callsign'],
          'text-font': ['Noto Sans Regular'],
          'text-size': 9.5,
        },
        paint: { 'text-color': color, 'text-halo-color': colors.mapHalo, 'text-halo-width': 1.6 },
      },
    ];
  }, [color, colors]);
  return useOverlay('origin-links', data, layers);
}

/**
 * Gives two features for each link: the line from one place to the other, and a point at its
 * start. The line's ends go through unwrapLongitudes, while the point takes the start as it is.
 */
function linkFeatures({ callsign, from, to }: OriginLink): readonly Feature[] {
  return [feature('LineString', unwrapLongitudes([from, to]), { callsign }), feature('Point', from, { callsign })];
}

/**
 * Leaves a circle's middle open, so that only its stroke shows as a ring. Hooks further up use
 * this constant too, which works because they read it when called, after the module has loaded.
 */
const TRANSPARENT = 'rgba(0,0,0,0)';
const AMBIGUITY_COLOR = '#e6007e';
/**
 * These colours do not depend on the theme, so one constant list serves every render and needs no
 * memo.
 */
const AMBIGUITY_LAYERS: readonly StyleLayer[] = [
  {
    id: 'ambiguity-fill',
    type: 'fill',
    source: 'ambiguity',
    paint: { 'fill-color': AMBIGUITY_COLOR, 'fill-opacity': 0.12 },
  },
  {
    id: 'ambiguity-outline',
    type: 'line',
    source: 'ambiguity',
    paint: { 'line-color': AMBIGUITY_COLOR, 'line-width': 2, 'line-opacity': 0.9 },
  },
];

/** A closed ring has at least four positions. */
function useAmbiguity(area: readonly LngLat[] | null): MapOverlay | null {
  // The first position is repeated as the last, so even a triangle takes four. Only the number is
  // checked here, not whether the ring is really closed. The area is wrapped in a list because a
  // polygon consists of rings, the outer one first.
  const data = useMemo(() => (area && area.length >= 4 ? collection(feature('Polygon', [area])) : null), [area]);
  return useOverlay('ambiguity', data, AMBIGUITY_LAYERS);
}

function useTrack(track: readonly TrackPoint[], { colors }: Theme): MapOverlay | null {
  const data = useMemo(() => trackFeatures(track), [track]);
  const layers = useMemo(
    (): readonly StyleLayer[] => [
      {
        id: 'track-line',
        type: 'line',
        source: 'track',
        filter: ['==', '$type', 'LineString'],
        layout: { 'line-cap': 'round', 'line-join': 'round' },
        paint: { 'line-color': colors.brand500, 'line-width': 4.5, 'line-opacity': 0.95 },
      },
      {
        id: 'track-points',
        type: 'circle',
        source: 'track',
        filter: ['==', '$type', 'Point'],
        paint: {
          'circle-radius': 5.5,
          'circle-color': colors.brand600,
          'circle-stroke-width': 1.5,
          'circle-stroke-color': colors.mapHalo,
        },
      },
    ],
    [colors],
  );
  return useOverlay('track', data, layers);
}

/**
 * When trackLines finds no line to draw, the points are left out too, and the track disappears as
 * a whole. Otherwise all points of the track are drawn, including those that no line may touch.
 * The layers' '$type' filters count a MultiLineString as a LineString and a MultiPoint as a Point.
 */
function trackFeatures(track: readonly TrackPoint[]): FeatureCollection | null {
  const lines = trackLines(track);
  if (lines.length === 0) return null;
  return collection(feature('MultiLineString', lines), feature('MultiPoint', track.map(pointPlace)));
}

/**
 * Depends on the point alone, so the ring can show even where the track itself is not drawn. Its
 * radius of 11 is twice that of a track point, and it leaves the dot beneath it visible.
 */
function useSelectedPoint(point: TrackPoint | null, { colors }: Theme): MapOverlay | null {
  const data = useMemo(() => point && collection(feature('Point', pointPlace(point))), [point]);
  const layers = useMemo(
    (): readonly StyleLayer[] => [
      {
        id: 'track-selected-ring',
        type: 'circle',
        source: 'track-selected',
        paint: {
          'circle-radius': 11,
          'circle-color': TRANSPARENT,
          'circle-stroke-width': 2.5,
          'circle-stroke-color': colors.brand500,
        },
      },
    ],
    [colors],
  );
  return useOverlay('track-selected', data, layers);
}
