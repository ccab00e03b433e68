/*
 * Puts the operator's map together: what was heard passes the filter, is joined with the world
 * beyond, and goes to the canvas with the overlays drawn over it. The selection lives in one
 * state, which taps, lists, sheets and openings from an address change through the same `change`;
 * the selected station or object is looked up anew from what was heard. Hooks are told whether the
 * screen is being looked at, so that their work can rest while it is not. When the camera settles,
 * the view goes back both to the choice of the starting place and to the world layer, whose view
 * in turn drives the trails.
 */
import { useCallback, useEffect, useMemo, useState } from 'react';
import { type LayoutChangeEvent, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { formatCallsign } from '../../core';
import type { StationsView } from '../../engine/app-engine';
import { useEngineValue, useStationsWhile } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import type { LatLon } from '../../foundation/great-circle';
import { MINUTE_MS } from '../../foundation/time/durations';
import { timeOfDay } from '../../foundation/time/timing';
import { useSnapshot } from '../../seam/use-snapshot';
import type { Station } from '../../storage';
import { makeStyles, useFullBleed, useNow, useScreenFocused, useSplitLayout } from '../../ui';
import { ambiguityBox } from '../beacon/ambiguity';
import { useIssTle } from '../iss/use-iss-tle';
import { knownPlace, useOwnLocation } from '../location/use-own-location';
import { useCountryView } from '../map-drawing/country-view';
import type { SettledView } from '../map-drawing/map-camera';
import { TRAIL_FALLBACK_WINDOW_MS } from '../map-drawing/trails';
import { type MapArea, MapAreaContext } from './canvas/map-area';
import { MapCanvas } from './canvas/map-canvas';
import { CONTROL_GAP, CONTROL_SIZE } from './controls/control-columns';
import { PeopleChip } from './controls/people-chip';
import { PlaceUnknownBar } from './controls/place-unknown-bar';
import { initialView, isBetterView } from './initial-view';
import { MapHeader } from './map-header';
import {
  type MapChange,
  type MapState,
  NOTHING_SELECTED,
  selectedNow,
  selectStation,
  selectTapped,
  takeTrack,
} from './map-selection';
import { selfOnMap } from './overlays/digi-path';
import { useCoverageFocus } from './overlays/use-coverage-focus';
import { useDigiPaths } from './overlays/use-digi-paths';
import { useRangeLines } from './overlays/use-range-lines';
import { useStationTrails } from './overlays/use-station-trails';
import { MapSheets } from './sheets/map-sheets';
import { PANEL_INSET, PANEL_WIDTH } from './sheets/panel-offset';
import { StationList } from './sheets/station-list';
import { lngLatOf, shownOnMap } from './shown-stations';
import { useMapOpenings } from './use-map-openings';
import { useMapLayers } from './use-map-settings';
import { useOriginPositions } from './use-origin-positions';
import { usePeopleFocus } from './use-people-focus';
import { useWorldOnMap } from './use-world-on-map';

/**
 * One array for all renders: a fresh `[]` each time would look like a change to whatever compares
 * by identity.
 */
const NO_OBJECTS: readonly never[] = [];

/** The station's world on a map. */
export function MapScreen({ standalone = false }: { readonly standalone?: boolean }) {
  useFullBleed();
  const styles = useStyles();
  const insets = useSafeAreaInsets();
  const looking = useScreenFocused();
  const wide = useSplitLayout();
  const { layers } = useMapLayers();
  const filter = useEngineValue(({ viewFilter }) => viewFilter);
  const followsBeacon = useEngineValue(({ config }) => config.mapFollowSource === 'beacon');

  // Not filtered yet. The index, the selection and the starting view below use this list, while
  // the drawing uses `shown`.
  const heard = useStationsWhile(looking, drawingPause);
  const passing = useShown(heard, looking);
  const own = useOwnLocation(looking);
  const [following, setFollowing] = useState(false);
  const sent = useLastSent();
  // Follows either the place last transmitted or the device's own position, and is null while the
  // chosen one is unknown. The memo keeps the same coordinates until one of its inputs changes.
  const followTarget = useMemo(
    () => (followsBeacon ? sent && lngLatOf(sent) : own.position && lngLatOf(own.position)),
    [followsBeacon, sent, own.position],
  );

  // `change` is the plain state setter, so the functions from map-selection can be handed to it
  // directly.
  const [state, change] = useState(NOTHING_SELECTED);
  const { view, keepView, onViewSettled } = useInitialView(heard.stations);
  const people = usePeopleFocus(heard.stations, change, keepView);
  // A focus on people replaces the filter: their stations are shown even if the filter would hide
  // them, and objects and origin links are left out.
  const shown = people ? { stations: people.stations, objects: NO_OBJECTS, originLinks: null } : passing;
  const { selection } = state;
  const world = useWorldOnMap({ shown, selection, looking, layers, isForPeople: people !== null });
  // Made from everything heard and not from `shown`, so that a station hidden by the filter can
  // still be opened, for instance from an address.
  const stationIndex = useMemo(() => new Map(heard.stations.map((one) => [one.callsign, one])), [heard.stations]);
  // The state names what is selected; the record itself is fetched here on each render, so an open
  // sheet follows new packets.
  const { station, object, track, point } = selectedNow(selection, stationIndex, heard.objects);
  useSelectedTrack(state, station, change);
  // Null while no callsign has been set, so that an empty one is never formatted or searched for.
  const ownCallsign = useEngineValue(({ identity }) => (identity.call === '' ? null : formatCallsign(identity)));
  const selfCallsign = useMemo(() => selfOnMap(heard.stations, ownCallsign), [heard.stations, ownCallsign]);
  const routes = useDigiPaths({
    isOn: layers.digiPaths,
    looking,
    station,
    point,
    object,
    stationIndex,
    self: selfCallsign,
  });
  // The orbit is wanted only while the layer is on and somebody looks.
  const { tle: issOrbit } = useIssTle(looking && layers.iss);
  const coverage = useCoverageFocus(layers.coverage);
  // Without a position from the device, the one last transmitted serves as the operator's end of
  // the lines.
  const rangeLines = useRangeLines({
    isOn: layers.rfRange,
    looking,
    own: own.position ?? sent,
    stations: shown.stations,
  });
  // A station goes before an object; with neither, `NOWHERE` supplies nulls so that the call needs
  // no branch.
  const ambiguityArea = useMemo(() => ambiguityBox(station ?? object ?? NOWHERE), [station, object]);

  const ready = useEngineValue((engine) => engine.ready);
  // Stations come unfiltered but objects filtered. A null content holds an opening back, and
  // `keepView` stops the starting view from pulling the camera away from what was opened.
  useMapOpenings({
    // Until somebody looks, the map has what was heard when it was last seen.
    content: ready && looking ? { stations: heard.stations, shownObjects: shown.objects } : null,
    state,
    change,
    onOpening: keepView,
  });

  // The trails reach as far back as the filter does: a `maxAgeMin` of 60 gives an hour. A filter
  // without an age limit falls back to a fixed window, since null times a minute would be 0.
  const trails = useStationTrails({
    enabled: layers.trails,
    active: looking,
    stations: shown.stations,
    view: world.view,
    stationTracks: useEngineValue((engine) => engine.stationTracks),
    windowMs: filter.maxAgeMin === null ? TRAIL_FALLBACK_WINDOW_MS : filter.maxAgeMin * MINUTE_MS,
    origin: filter.origin,
  });

  const [area, onLayout] = useArea(wide, selection !== null);
  // Made once and placed in one of two spots below: inside the map's view as a panel on a wide
  // layout, after it on a narrow one.
  const sheets = (
    <MapSheets state={state} change={change} station={station} object={object} routes={routes} coverage={coverage} />
  );
  return (
    <MapAreaContext value={area}>
      <View style={[styles.screen, { paddingTop: insets.top }]}>
        <MapHeader
          standalone={standalone}
          shown={shown.stations.length + shown.objects.length}
          following={following}
          source={own.source}
        />
        {people ? <PeopleChip focus={people} /> : <PlaceUnknownBar />}
        <View style={styles.map} onLayout={onLayout}>
          <MapCanvas
            content={{
              layers,
              stations: world.stations,
              objects: world.objects,
              world: world.data,
              worldRings: world.rings,
              worldAsOf: world.asOf,
              stationIndex,
              selfCallsign,
              showUserLocation: own.allowed && (own.position !== null || followsBeacon),
              userPosition: own.position,
              trails,
              originLinks: shown.originLinks,
              originFilter: filter.origin,
              rangeLines,
              coverageFocus: coverage.focus,
              issOrbit,
              otaEstimates: people?.estimates,
              track,
              selectedPoint: point,
              ambiguityArea,
              digiPaths: routes.paths,
              digiPathsSource: station?.callsign,
              pin: selection?.kind === 'place' ? selection.at : null,
            }}
            camera={{
              centre: view.centre,
              zoom: view.zoom,
              focusRequest: state.focus,
              cameraRequest: state.camera,
              following,
              followTarget: following ? followTarget : null,
              sheetExpanded: !wide && state.sheet !== 'peek',
              // Both need to know: the first decides whether the operator has moved the map, the
              // second learns which part of the world is in view.
              onViewSettled(settled) {
                onViewSettled(settled);
                world.onViewSettled(settled);
              },
            }}
            onTap={(tapped) => change(selectTapped(tapped, stationIndex))}
            onFollowingChange={setFollowing}
            onCoverageFocusChange={coverage.setFocus}
            fallback={<StationList onSelect={(picked) => change(selectStation(picked))} />}
          />
          {wide && sheets}
        </View>
        {!wide && sheets}
      </View>
    </MapAreaContext>
  );
}

/** The map places all symbols anew when one of them has moved: thousands get some rest in between. */
function drawingPause({ stations, objects }: StationsView): number {
  // Grows with the number of symbols: 2,000 stations and 500 objects give 1,000, an empty map
  // gives 0.
  return (stations.length + objects.length) * 0.4;
}

/**
 * Has the three fields that `ambiguityBox` is given from a station or object, all of them unknown.
 */
const NOWHERE = { latitude: null, longitude: null, ambiguity: null };

/** What the filter lets onto the map. Those that have been quiet for too long leave it also while nothing comes in. */
function useShown(heard: StationsView, looking: boolean) {
  const viewFilter = useEngineValue((engine) => engine.viewFilter);
  const viaIssStations = useEngineValue((engine) => engine.viaIssStations);
  const stationPositions = useEngineValue((engine) => engine.stationPositions);
  const origins = useOriginPositions({ looking, stations: heard.stations, stationPositions, filter: viewFilter });
  // A number that changes once a minute. As a dependency it makes the memo run again, so ages are
  // judged afresh even if no packet arrives; the raw time would undo the memo on each tick.
  const minute = Math.floor(useNow(looking) / MINUTE_MS);
  // biome-ignore lint/correctness/useExhaustiveDependencies: time passes
  return useMemo(
    () => shownOnMap(heard, { viewFilter, viaIssStations }, origins, timeOfDay()),
    [heard, viewFilter, viaIssStations, origins, minute],
  );
}

/** Where the station was when it last transmitted its position. */
function useLastSent(): LatLon | null {
  // Null unless the beacon is running and has sent both coordinates. The comparison is with null
  // because 0 is a valid latitude and longitude.
  return useEngineValue(({ beacon }) => {
    if (beacon.kind !== 'running') return null;
    const { lastSentLatitude: latitude, lastSentLongitude: longitude } = beacon;
    return latitude === null || longitude === null ? null : { latitude, longitude };
  });
}

/** Where the selected station has been, asked for again whenever it has moved. */
function useSelectedTrack({ selections }: MapState, station: Station | null, change: (change: MapChange) => void) {
  const stationTrack = useEngineValue((engine) => engine.stationTrack);
  const maxAgeMin = useEngineValue(({ viewFilter }) => viewFilter.maxAgeMin);
  // Without a station both become null, and the effect below then asks for nothing.
  const { callsign = null, lastPositionAt = null } = station ?? {};
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of these may bring another track
  useEffect(() => {
    if (callsign === null) return;
    // Belongs to this run of the effect. When the selection changes or the screen goes away, the
    // cleanup clears it, and an answer that comes late is dropped instead of being put beside
    // another station.
    let isWanted = true;
    async function load(of: string) {
      const track = await stationTrack(of);
      if (isWanted) change(takeTrack(of, track));
    }
    // An effect cannot be async itself, so the loading runs on its own and the cleanup is returned
    // right away.
    detached('map.track', load(callsign));
    return () => {
      isWanted = false;
    };
  }, [callsign, selections, maxAgeMin, lastPositionAt, stationTrack]);
}

/** Where the map starts. As long as nobody has moved it, it goes to a better place once one is known. */
function useInitialView(stations: readonly Station[]) {
  const { location } = useStation();
  const place = useSnapshot(location.place);
  const identity = useEngineValue((engine) => engine.identity);
  const country = useCountryView();
  // Passed to `useState` as a function, so the first view is computed once, at mounting; later
  // candidates come from the memo below.
  const start = () => initialView({ own: knownPlace(place), stations, identity, country });
  const [view, setView] = useState(start);
  const [isKept, setKept] = useState(false);
  // Two things end the search for a better start: the map was moved or claimed through `keepView`,
  // or the view already rests on the operator's own place. `isKept` never goes back to false.
  const isFinal = isKept || view.rank === 'own';
  // biome-ignore lint/correctness/useExhaustiveDependencies: they are all that it is made of
  const now = useMemo(() => (isFinal ? null : start()), [isFinal, place, stations, identity, country]);
  // Setting state while rendering makes React render again before anything is drawn, so the worse
  // view does not flash up. It ends because a view must not count as better than itself; if
  // `isBetterView` allowed that, this would loop.
  if (now && isBetterView(now, view)) setView(now);
  const keepView = useCallback(() => setKept(true), []);
  const onViewSettled = useCallback(
    ({ center: [longitude, latitude] }: SettledView) => {
      // The larger of the two differences in degrees. Sent to [16, 48] and at rest at [16.0004,
      // 48], the map moved by 0.0004 and may still jump to a better start; at rest at [16.2, 48]
      // it has been moved by hand and stays.
      const moved = Math.max(Math.abs(longitude - view.centre[0]), Math.abs(latitude - view.centre[1]));
      if (moved > STARTING_DEGREES) setKept(true);
    },
    [view],
  );
  return { view, keepView, onViewSettled };
}

/** The camera comes to rest a rounding error beside where it was sent. */
const STARTING_DEGREES = 0.001;

/**
 * The sheet is reckoned with this height on a narrow layout even when it is drawn up further.
 */
const CLOSED_SHEET_HEIGHT = 104;

/**
 * Measures the map and works out how much of it a sheet hides: the bottom on a narrow layout, the
 * right side on a wide one, nothing without a selection. Until the first layout event the size is
 * 0 by 0.
 */
function useArea(wide: boolean, hasSheet: boolean): [MapArea, (event: LayoutChangeEvent) => void] {
  const [size, setSize] = useState({ width: 0, height: 0 });
  const area = useMemo(
    () => ({
      ...size,
      wide,
      controls: wide ? CONTROL_SIZE + CONTROL_GAP : 0,
      covered: {
        bottom: hasSheet && !wide ? CLOSED_SHEET_HEIGHT : 0,
        right: hasSheet && wide ? PANEL_WIDTH + PANEL_INSET : 0,
      },
    }),
    [size, wide, hasSheet],
  );
  const onLayout = useCallback(({ nativeEvent: { layout } }: LayoutChangeEvent) => {
    const { width, height } = layout;
    // Returning the former object for an unchanged size lets React skip the update, and keeps
    // `area` the same for those who read it from the context.
    setSize((before) => (before.width === width && before.height === height ? before : { width, height }));
  }, []);
  return [area, onLayout];
}

const useStyles = makeStyles(({ colors }) => ({
  screen: { flex: 1, backgroundColor: colors.bg },
  map: { flex: 1, overflow: 'hidden' },
}));
