/*
 * Chooses the sheet that fits the selection in the map's state and wires its buttons back to that
 * state. Sheets don't keep the selection themselves: closing one or picking a point sends a change
 * upwards, and the next state decides what is rendered. For a place pressed on the map it also
 * starts the work that was picked, which is setting the own position or adding a beacon and going
 * to its editor.
 */
import { type Href, useRouter } from 'expo-router';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { AprsObject, Station } from '../../../storage';
import { newBeaconProfileAt } from '../../beacon/beacon-profile';
import { useSetPosition } from '../../location/set-position';
import type { LngLat } from '../../map-drawing/map-geometry';
import { type MapChange, type MapState, select, selectPoint, setSheet } from '../map-selection';
import type { StationCoverage } from '../overlays/use-coverage-focus';
import type { DigiPaths } from '../overlays/use-digi-paths';
import { ObjectSheet } from './object-sheet';
import { PlaceSheet } from './place-sheet';
import { StationSheet } from './station-sheet';
import { WorldSheet } from './world-sheet';

interface MapSheetsProps {
  readonly state: MapState;
  readonly change: (change: MapChange) => void;
  /** The selected station or object as it was last heard. */
  readonly station: Station | null;
  readonly object: AprsObject | null;
  readonly routes: Pick<DigiPaths, 'gap' | 'longestKm'>;
  readonly coverage: Pick<StationCoverage, 'actionFor' | 'press'>;
}

/** The sheet of what is selected on the map, if anything is. */
export function MapSheets({ state, change, station, object, routes, coverage }: MapSheetsProps) {
  const t = useT();
  const createAt = useCreateAt();
  const setPosition = useSetPosition();
  const { selection, sheet, showPoint } = state;
  // Shared by the sheets of a station, an object and a world point. Closing is nothing but
  // selecting null, after which no sheet is rendered.
  const controls = {
    height: sheet,
    onHeightChange: (height: typeof sheet) => change(setSheet(height)),
    onClose: () => change(select(null)),
  };
  // The selection alone isn't enough: until the station's record is there too, this falls through
  // to the end and no sheet is shown. The same holds for an object.
  if (selection?.kind === 'station' && station) {
    return (
      <StationSheet
        key={station.callsign}
        {...controls}
        station={station}
        selectedPoint={selection.point}
        onSelectPoint={(point) => change(selectPoint(point))}
        showPoint={showPoint}
        routeNote={routes.gap && routeNote(t, routes.gap)}
        longestRouteKm={routes.longestKm}
        coverageAction={coverage.actionFor(station.callsign)}
        onShowCoverage={coverage.press}
      />
    );
  }
  if (selection?.kind === 'object' && object) return <ObjectSheet key={object.name} {...controls} object={object} />;
  if (selection?.kind === 'world') {
    return <WorldSheet key={selection.point.id} {...controls} point={selection.point} />;
  }
  if (selection?.kind !== 'place') return null;
  // Read out before the sheet is closed, so the place is still at hand for the work that goes on
  // after the selection is gone.
  const { at } = selection;
  return (
    <PlaceSheet
      at={at}
      onPick={(kind) => {
        change(select(null));
        // The place has its longitude first, so index 1 is the latitude. Both kinds of work run on
        // after the handler has returned.
        if (kind === 'station') detached('place.set', setPosition({ latitude: at[1], longitude: at[0] }));
        else detached('map.addBeacon', createAt(at, kind));
      }}
      onClose={controls.onClose}
    />
  );
}

/**
 * Each kind of gap has a text of its own under one common prefix. Only "unplaced" has a name to
 * put in, that of the digi without a place; the others get an empty one.
 */
function routeNote(t: ReturnType<typeof useT>, gap: NonNullable<DigiPaths['gap']>): string {
  return t(`map.point.route.${gap.kind}`, { name: gap.kind === 'unplaced' ? gap.digi : '' });
}

/** Adds a beacon for a place, switched off, and opens its editor. */
function useCreateAt() {
  const router = useRouter();
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  return async ([longitude, latitude]: LngLat, kind: 'position' | 'object') => {
    // Filled in by the callback below, which makes the profile from the beacons it is handed
    // rather than from a list read earlier. The update is awaited first, so the editor opens on a
    // beacon that has been added and with its id known.
    let id = '';
    await updateConfig(({ beacons }) => {
      const profile = newBeaconProfileAt(beacons, { latitude, longitude }, kind);
      id = profile.id;
      return { beacons: [...beacons, profile] };
    });
    router.push(`/radio/beacon/${id}` as Href);
  };
}
