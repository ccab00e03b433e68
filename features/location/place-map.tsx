import { useMemo, useRef, useState } from 'react';
import { View } from 'react-native';
import type { LatLon } from '../../foundation/great-circle';
import { useT } from '../../foundation/locale/i18n-provider';
import { maplibre } from '../../native/map-view';
import type { MapOverlay } from '../../native/map-view/api';
import { makeStyles, radius, useTheme } from '../../ui';
import { useCountryView } from '../map-drawing/country-view';
import type { MapFitView } from '../map-drawing/fit-view';
import { collection, feature } from '../map-drawing/geojson';
import { roomAt } from '../map-drawing/markers';
import { SmallMap } from '../map-drawing/small-map';
import { coordinates } from './place-texts';

interface PlaceMapProps {
  readonly place: LatLon | null;
  /** Where it may be, to begin the search. */
  readonly near: LatLon | null;
  readonly onPlace: (place: LatLon) => void;
}

/** Shows the towns around, by which people find their own. */
const PLACE_ZOOM = 10;
/** The next towns are on it too. */
const GUESS_ZOOM = 8;
/** From further away a finger covers a town. */
const EXACT_ZOOM = 9;
const WORLD: MapFitView = { center: [10, 25], zoom: 0.5 };
const SOURCE = 'picked-place';

/** A small map on which a place is picked. From far away the first press leads closer, where the next one is exact. */
export function PlaceMap({ place, near, onPlace }: PlaceMapProps) {
  const styles = useStyles();
  const t = useT();
  const module = maplibre();
  const country = useCountryView();
  const zoom = useRef(0);
  const pressed = useRef<string | null>(null);
  const [fits, setFits] = useState(0);
  const at = place && keyOf(place);
  const start = near ? viewOf(near, GUESS_ZOOM) : (country ?? WORLD);
  const frame = `${at ?? start.center} ${fits}`;
  const [framed, setFramed] = useState(() => ({ frame, view: place ? viewOf(place, PLACE_ZOOM) : start }));
  if (framed.frame !== frame) {
    // The map doesn't move under the finger that has picked a place.
    const isUnderFinger = at !== null && at === pressed.current && zoom.current >= EXACT_ZOOM;
    setFramed({ frame, view: isUnderFinger ? framed.view : place ? viewOf(place, PLACE_ZOOM) : start });
  }
  const overlays = useMarker(place);
  if (!module) return null;
  return (
    <View style={styles.frame}>
      <SmallMap
        module={module}
        view={framed.view}
        overlays={overlays}
        label={t('place.map')}
        name="placeMap"
        onFit={() => {
          pressed.current = null;
          setFits(fits + 1);
        }}
        onSettle={(camera) => {
          zoom.current = camera.zoom;
        }}
        onPress={([longitude, latitude]) => {
          const place = { latitude, longitude };
          pressed.current = keyOf(place);
          onPlace(place);
        }}
      />
    </View>
  );
}

/** As exact as it is stored. */
function keyOf({ latitude, longitude }: LatLon): string {
  return coordinates(latitude, longitude);
}

function viewOf({ latitude, longitude }: LatLon, zoom: number): MapFitView {
  return { center: [longitude, latitude], zoom };
}

function useMarker(place: LatLon | null): readonly MapOverlay[] {
  const { colors } = useTheme();
  const { latitude, longitude } = place ?? {};
  return useMemo(() => {
    const isPlaced = latitude !== undefined && longitude !== undefined;
    const marker = {
      id: SOURCE,
      type: 'circle',
      source: SOURCE,
      paint: {
        'circle-radius': 8,
        'circle-color': colors.brand500,
        'circle-stroke-width': 3,
        'circle-stroke-color': colors.mapHalo,
      },
    } as const;
    const data = isPlaced ? collection(feature('Point', [longitude, latitude])) : collection();
    return [{ id: SOURCE, data, layers: [marker] }, roomAt(data)];
  }, [latitude, longitude, colors]);
}

const useStyles = makeStyles(({ colors }) => ({
  frame: {
    height: 260,
    borderRadius: radius.control,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.surfaceSunken,
    overflow: 'hidden',
  },
}));
