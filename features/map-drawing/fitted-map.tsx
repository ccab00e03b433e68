import { type ReactNode, useMemo, useState } from 'react';
import { type StyleProp, View, type ViewStyle } from 'react-native';
import type { LatLon } from '../../foundation/great-circle';
import { maplibre } from '../../native/map-view';
import type { MapOverlay } from '../../native/map-view/api';
import { type MapFitView, mercatorY, TILE_SIZE, viewForPoints } from './fit-view';
import { SmallMap, useMiniMapStyles } from './small-map';

interface FittedMapProps {
  /** The map shows all of them. */
  readonly places: readonly LatLon[];
  /** The camera follows the places when this changes, and otherwise stays where the user left it. */
  readonly fitKey: string;
  readonly maxZoom: number;
  readonly overlays: readonly MapOverlay[];
  /** Where the user is: a button shows that together with the places. */
  readonly own?: LatLon | null;
  readonly label: string;
  /** Names the map in the log. */
  readonly name: string;
  readonly height?: number;
  /** Told while a finger moves the map, so that the page around it stays. */
  readonly onTouchActive?: (active: boolean) => void;
  /** Stands in its place where there is nothing to draw, or nothing to draw it with. */
  readonly fallback: ReactNode;
  /** Stands below the map, in its card. */
  readonly legend?: ReactNode;
  readonly style?: StyleProp<ViewStyle>;
}

const MARGIN = 28;
/** The buttons in the upper right corner, with the room that a mark needs beside them. */
const BUTTONS = { width: 190, height: 50 };

/** A small map that fits itself to what it shows. */
export function FittedMap(props: FittedMapProps) {
  const { places, fitKey, maxZoom, own = null, height = 220, onTouchActive, fallback, legend, style } = props;
  const styles = useMiniMapStyles();
  const [width, setWidth] = useState(0);
  const [fits, setFits] = useState(0);
  const module = maplibre();
  const viewOf = (shown: readonly LatLon[]) => {
    if (width === 0) return null;
    const fitted = (margin: number) => viewForPoints(shown, { width, height, margin, maxZoom });
    const view = fitted(MARGIN);
    const isHidden = view && shown.some((place) => isBehindButtons(place, view, { width, height }));
    return isHidden ? fitted(BUTTONS.height) : view;
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key tells whether the places have gone elsewhere
  const view = useMemo(() => viewOf(places), [fitKey, width, height, maxZoom, fits]);
  return (
    <View style={[styles.card, style]}>
      <View
        onLayout={({ nativeEvent }) => setWidth(Math.round(nativeEvent.layout.width))}
        onTouchStart={() => onTouchActive?.(true)}
        onTouchEnd={() => onTouchActive?.(false)}
        onTouchCancel={() => onTouchActive?.(false)}
        style={[styles.frame, { height }]}
      >
        {module && places.length > 0
          ? view && (
              <SmallMap
                {...props}
                module={module}
                view={view}
                onFit={() => setFits((count) => count + 1)}
                home={own && viewOf([...places, own])}
              />
            )
          : fallback}
      </View>
      {legend}
    </View>
  );
}

function isBehindButtons(
  { latitude, longitude }: LatLon,
  { center, zoom }: MapFitView,
  { width, height }: { readonly width: number; readonly height: number },
): boolean {
  const world = TILE_SIZE * 2 ** zoom;
  const toTheEast = ((longitude - center[0] + 540) % 360) - 180;
  const down = mercatorY(latitude) - mercatorY(center[1]);
  return width / 2 - (toTheEast / 360) * world < BUTTONS.width && height / 2 + down * world < BUTTONS.height;
}
