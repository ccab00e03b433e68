/*
 * Draws the own square and a target over the grid and reports the square under a tap.
 * GridSquareMap waits for the map library and a measured size, then leaves the work to Drawn.
 * There, two things are kept apart: the framed view, which tells the map where to go, and the
 * camera, which the map reports once it has settled. The grid follows the camera, so dragging
 * renews it without moving the map back.
 */
import { useMemo, useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { maplibre } from '../../native/map-view';
import type { LngLat, MapCamera, MapModule } from '../../native/map-view/api';
import { useLaidOutSize, useTheme } from '../../ui';
import { collection } from '../map-drawing/geojson';
import { roomAt } from '../map-drawing/markers';
import { SmallMap, useMiniMapStyles } from '../map-drawing/small-map';
import { graticuleFor, viewBoundsOf } from './graticule';
import type { GridHere, GridTarget } from './grid-target';
import { drawnFor, GRID_SQUARE_SOURCE, gridSquareLayers, pickAt, viewOf } from './square-drawing';

interface GridSquareMapProps {
  readonly own: GridHere | null;
  readonly target: GridTarget | null;
  /** Called with the locator of a square that was tapped. */
  readonly onPick: (grid: string) => void;
}

interface Size {
  readonly width: number;
  readonly height: number;
}

/** The own square and another one over the Maidenhead grid. A tap picks the square under it. */
export function GridSquareMap(props: GridSquareMapProps) {
  const styles = useMiniMapStyles();
  const t = useT();
  const [size, measure] = useLaidOutSize();
  const module = maplibre();
  if (!module) {
    return (
      <View style={styles.empty}>
        <Text style={styles.emptyText}>{t('ota.map.unavailable')}</Text>
      </View>
    );
  }
  // Drawn is mounted only once the size is known, because its first view is computed from it.
  return (
    <View style={{ flex: 1 }} onLayout={measure}>
      {size && <Drawn {...props} module={module} size={size} />}
    </View>
  );
}

function Drawn({ own, target, onPick, module, size }: GridSquareMapProps & { module: MapModule; size: Size }) {
  const { colors, stateColors } = useTheme();
  const t = useT();
  // The last square tapped here, which tells a target picked on the map from one that was typed.
  const [picked, setPicked] = useState<string | null>(null);
  // Goes up with each request to fit, so that the frame differs and the view is computed again.
  const [fits, setFits] = useState(0);

  const drawnKey = JSON.stringify([own && placeKey(own), target && placeKey(target)]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a fix that comes in again some metres further moves nothing
  const drawing = useMemo(() => drawnFor(own, target), [drawnKey]);

  // A change in the own square, the size or the fit count frames the map anew, whatever was
  // tapped.
  const frame = JSON.stringify([own?.grid, size, fits]);
  const subject = `${target?.kind} ${target?.grid}`;
  // Compared and set during the render, so React renders again at once and the map isn't first
  // given the old view. Storing the new frame and subject ends the repetition.
  const [framed, setFramed] = useState(() => ({ frame, subject, view: viewOf(drawing.extent, size) }));
  if (framed.frame !== frame || framed.subject !== subject) {
    // The map doesn't move under the finger that has picked a square.
    const isPicked = target?.kind === 'grid' && target.grid.toUpperCase() === picked?.toUpperCase();
    // After a tap on JO40 the target changes but the frame doesn't, so the view stays. Typing JN58
    // moves the map.
    const stays = framed.frame === frame && isPicked;
    setFramed({ frame, subject, view: stays ? framed.view : viewOf(drawing.extent, size) });
  }

  const [camera, setCamera] = useState<MapCamera>({ ...framed.view, bearing: 0 });
  const graticule = useMemo(() => {
    // Both squares are labelled by the drawing itself, so the grid leaves their names out.
    const named = [own?.grid, target?.grid].filter((grid) => grid !== undefined);
    return graticuleFor(viewBoundsOf(camera, size), camera.zoom, { named, width: size.width });
  }, [camera, size, own?.grid, target?.grid]);
  const layers = useMemo(
    () =>
      gridSquareLayers({
        own: stateColors.sent,
        target: colors.brand500,
        text: colors.text,
        halo: colors.mapHalo,
        grid: colors.neutral600,
        gridText: colors.neutral700,
      }),
    [colors, stateColors],
  );
  const overlays = useMemo(
    () => [
      { id: GRID_SQUARE_SOURCE, data: collection(...graticule.features, ...drawing.features), layers },
      roomAt(collection(...drawing.features.filter(({ properties }) => properties.part === 'dot'))),
    ],
    [graticule, drawing, layers],
  );
  const home = useMemo(() => own && viewOf(drawnFor(own, null).extent, size), [own, size]);

  // Picks as finely as the grid is drawn, which may be coarser than the zoom suggests. The square
  // is remembered before it is handed on, so that the new target is recognised as tapped.
  function pick(at: LngLat) {
    const grid = pickAt(at, graticule.precision);
    if (grid === null) return;
    setPicked(grid);
    onPick(grid);
  }

  return (
    <SmallMap
      module={module}
      view={framed.view}
      overlays={overlays}
      label={t('grid.map.title')}
      name="gridSquareMap"
      tall
      home={home}
      onFit={() => setFits((count) => count + 1)}
      onPress={pick}
      onSettle={setCamera}
    />
  );
}

/**
 * Four decimals are about 11 metres of latitude; smaller moves give the same key and no new
 * drawing.
 */
function placeKey(place: GridHere | GridTarget): readonly unknown[] {
  const { grid, latitude, longitude } = place;
  return [grid, latitude.toFixed(4), longitude.toFixed(4), 'callsign' in place ? place.callsign : null];
}
