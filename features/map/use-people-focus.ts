import { useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect, useMemo, useRef } from 'react';
import { useWindowDimensions } from 'react-native';
import type { Station } from '../../storage';
import { routeParam } from '../../ui';
import { viewForPoints } from '../map-drawing/fit-view';
import { clearOtaMapFocus, useOtaMapFocus } from '../ota/people/map-focus';
import { mergeOtaPeople, type OtaPlacedPerson, placeOtaPeople } from '../ota/people/placed-people';
import { type MapChange, moveCamera } from './map-selection';

/** The people of an op, whom another screen opened the map on. They are all that it shows. */
export interface PeopleFocus {
  readonly title: string;
  /** Those who were heard. */
  readonly stations: readonly Station[];
  /** The others, as far as anything tells where they are. */
  readonly estimates: readonly OtaPlacedPerson[];
  readonly unplaced: number;
  /** Back to everybody. */
  clear(): void;
}

/** What lies over the map, above and below it. */
const COVERED_HEIGHT = 180;
const LEAST_HEIGHT = 200;
const MARGIN = 56;

export function usePeopleFocus(
  stations: readonly Station[],
  change: (change: MapChange) => void,
  onOpening: () => void,
): PeopleFocus | null {
  const router = useRouter();
  const window = useWindowDimensions();
  const token = routeParam(useLocalSearchParams().ota);
  const focus = useOtaMapFocus(token);
  const found = useMemo(() => {
    if (!focus) return null;
    const heard = new Map(stations.map((station) => [station.callsign.toUpperCase(), station]));
    const placed = placeOtaPeople(
      focus.people,
      (callsign) => {
        const { latitude = null, longitude = null } = heard.get(callsign) ?? {};
        return latitude === null || longitude === null ? null : { latitude, longitude };
      },
      focus,
    );
    return {
      placed,
      stations: placed.flatMap(({ source, callsign }) => (source === 'heard' ? (heard.get(callsign) ?? []) : [])),
      estimates: placed.filter(({ source }) => source !== 'heard'),
    };
  }, [focus, stations]);

  const shownFor = useRef<string | null>(null);
  useEffect(() => {
    if (!found || found.placed.length === 0 || shownFor.current === token) return;
    shownFor.current = token;
    const height = Math.max(LEAST_HEIGHT, window.height - COVERED_HEIGHT);
    const view = viewForPoints(found.placed, { width: window.width, height, margin: MARGIN });
    onOpening();
    if (view) change(moveCamera(view.center, view.zoom));
  }, [found, token, window, change, onOpening]);

  if (!focus || !found) return null;
  return {
    title: focus.title,
    stations: found.stations,
    estimates: found.estimates,
    // Who was worked twice is one person on the map.
    unplaced: mergeOtaPeople(focus.people).length - found.placed.length,
    clear() {
      clearOtaMapFocus();
      router.setParams({ ota: undefined });
    },
  };
}
