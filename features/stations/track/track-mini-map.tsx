/*
 * Draws a station's track on a small map that fits itself to the points. The points become map
 * features, the theme becomes layer styles, and useOverlays joins the two into the overlays that
 * FittedMap receives. Each part is memoised on its own inputs, so a new place of the user doesn't
 * rebuild the trail. A separate key made from the track's bounds goes along as the map's fitKey.
 */
import { useMemo } from 'react';
import { Text } from 'react-native';
import { useStation } from '../../../engine/use-station';
import type { LatLon } from '../../../foundation/great-circle';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { MapOverlay, StyleLayer } from '../../../native/map-view/api';
import { useSnapshot } from '../../../seam/use-snapshot';
import type { TrackPoint } from '../../../storage';
import { Touchable, useTheme } from '../../../ui';
import type { ColorRoles, Scheme, StateColors } from '../../../ui/theme';
import { knownPlace } from '../../location/use-own-location';
import { FittedMap } from '../../map-drawing/fitted-map';
import { collection, feature } from '../../map-drawing/geojson';
import { layersOf, OVERLAY_SOURCES, ownPositionLayers, roomAt, trailLayers } from '../../map-drawing/markers';
import { ownPoint } from '../../map-drawing/own-place';
import { useMiniMapStyles } from '../../map-drawing/small-map';
import { buildTrailFeatures, pointPlace } from '../../map-drawing/trails';

interface TrackMiniMapProps {
  readonly callsign: string;
  /** The oldest first. */
  readonly points: readonly TrackPoint[];
  /** The user wants to see more than there is room for here. */
  readonly onOpen: () => void;
  /** Told while a finger moves the map, so that the page around it stays. */
  readonly onTouchActive?: (active: boolean) => void;
  readonly height?: number;
}

/**
 * Limits how near the map may go. It matters for a single report or a parked station, whose bounds
 * have next to no size.
 */
const CLOSEST_ZOOM = 15;
/**
 * Names the overlay, its layer and the source that the layer reads. The last two have to match, or
 * the dot finds no data.
 */
const TRACK_MINI_LAST_SOURCE = 'track-mini-last';

/** Where a station has been, a dot where it is now, and where the user is. */
export function TrackMiniMap({ callsign, points, onOpen, onTouchActive, height }: TrackMiniMapProps) {
  const styles = useMiniMapStyles();
  const t = useT();
  const place = useSnapshot(useStation().location.place);
  // Memoised so that own keeps its identity while the place is unchanged. The overlays depend on
  // it.
  const own = useMemo(() => knownPlace(place), [place]);
  return (
    <FittedMap
      places={points}
      fitKey={trackExtentKey(points)}
      maxZoom={CLOSEST_ZOOM}
      overlays={useOverlays(callsign, points, own)}
      own={own}
      label={callsign}
      name="trackMiniMap"
      height={height}
      onTouchActive={onTouchActive}
      fallback={
        <Touchable role="button" scaleTo={1} onPress={onOpen} style={styles.empty}>
          <Text style={styles.emptyText}>{t(points.length === 0 ? 'station.track.none' : 'ota.map.unavailable')}</Text>
        </Touchable>
      }
    />
  );
}

/**
 * The result is a new array just when the features, the user's place or the theme change.
 */
function useOverlays(callsign: string, points: readonly TrackPoint[], own: LatLon | null): readonly MapOverlay[] {
  const { scheme, colors, stateColors } = useTheme();
  const features = useMemo(() => trackMiniFeatures(callsign, points), [callsign, points]);
  const ownFeatures = useMemo(() => ownPoint(own), [own]);
  const layers = useMemo(() => trackMiniLayers(scheme, { ...colors, ...stateColors }), [scheme, colors, stateColors]);
  // The trail and the user's place are left out when there is nothing to draw, but the last dot is
  // always listed, if need be with an empty collection. The final entry is given both dots, the
  // station's and the user's.
  return useMemo(
    () => [
      ...(features.trail ? [{ id: OVERLAY_SOURCES.trails, data: features.trail, layers: layers.trail }] : []),
      ...(ownFeatures ? [{ id: OVERLAY_SOURCES.ownPosition, data: ownFeatures, layers: layers.own }] : []),
      { id: TRACK_MINI_LAST_SOURCE, data: features.last, layers: layers.last },
      roomAt(collection(...features.last.features, ...(ownFeatures?.features ?? []))),
    ],
    [features, ownFeatures, layers],
  );
}

/** A single report makes no trail. */
function trackMiniFeatures(callsign: string, points: readonly TrackPoint[]) {
  // With the oldest first, slice(-1) picks the newest report. On an empty track it gives an empty
  // list, so no check is needed.
  return {
    trail: buildTrailFeatures(new Map([[callsign, points]]))?.geojson,
    last: collection(...points.slice(-1).map((point) => feature('Point', pointPlace(point)))),
  };
}

interface TrackMiniLayers {
  readonly trail: readonly StyleLayer[];
  readonly own: readonly StyleLayer[];
  readonly last: readonly StyleLayer[];
}

/**
 * Takes colours and no data, so a new report leaves the layers as they are.
 */
function trackMiniLayers(scheme: Scheme, colors: ColorRoles & StateColors): TrackMiniLayers {
  return {
    trail: trailLayers(scheme, colors),
    own: layersOf(ownPositionLayers(colors), OVERLAY_SOURCES.ownPosition),
    last: [
      {
        id: TRACK_MINI_LAST_SOURCE,
        type: 'circle',
        source: TRACK_MINI_LAST_SOURCE,
        paint: {
          'circle-radius': 6,
          'circle-color': colors.brand500,
          'circle-stroke-width': 2.5,
          'circle-stroke-color': colors.mapHalo,
        },
      },
    ],
  };
}

/** Changes when a track reaches somewhere new, by about a kilometre. */
function trackExtentKey(points: readonly TrackPoint[]): string {
  // Starts from the opposite extremes, so the first point sets all four sides.
  let [south, west, north, east] = [90, 180, -90, -180];
  for (const { latitude, longitude } of points) {
    south = Math.min(south, latitude);
    west = Math.min(west, longitude);
    north = Math.max(north, latitude);
    east = Math.max(east, longitude);
  }
  // Two decimals are steps of about 1.1 kilometres in latitude, and less in longitude away from
  // the equator. A track from 37.5 to 38.501 at -122.4194 gives '37.50,-122.42,38.50,-122.42', and
  // a new report inside those bounds leaves the key alone. An empty track gets its own key instead
  // of the starting values.
  return points.length === 0 ? '' : [south, west, north, east].map((degrees) => degrees.toFixed(2)).join();
}
