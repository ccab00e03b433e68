import { useEffect, useMemo, useRef, useState } from 'react';
import type { MapCamera } from '../../../native/map-view/api';
import { shownArea } from '../../basemap/shown-area';
import { viewBoundsOf } from '../../grid/graticule';
import type { CameraRequest, CanvasSize, CanvasView, FocusRequest, SettledView } from '../../map-drawing/map-camera';
import type { LngLat } from '../../map-drawing/map-geometry';
import { panelOffset, sidesByPanel } from '../sheets/panel-offset';
import { CanvasCamera } from './canvas-camera';
import { useMapArea } from './map-area';
import type { MapContent } from './map-content';

const START_ZOOM = 11;

/** Where the screen wants the camera to be. */
export interface CameraWishes {
  /** Where it starts. */
  readonly centre: LngLat;
  readonly zoom?: number;
  readonly focusRequest?: FocusRequest | null;
  readonly cameraRequest?: CameraRequest | null;
  readonly following?: boolean;
  readonly followTarget?: LngLat | null;
  readonly sheetExpanded?: boolean;
  readonly onViewSettled?: (view: SettledView) => void;
}

interface CanvasCameraState {
  readonly camera: CanvasCamera;
  readonly home: Pick<MapCamera, 'center' | 'zoom'>;
  readonly view: CanvasView;
  readonly size: CanvasSize | null;
  readonly settle: (view: CanvasView) => void;
  readonly layOut: (size: CanvasSize) => void;
}

/** Has the camera do what the screen asks for. */
export function useCanvasCamera(
  wishes: CameraWishes,
  digiPaths: MapContent['digiPaths'] = NO_PATHS,
): CanvasCameraState {
  const { centre, zoom = START_ZOOM, sheetExpanded = false, following = false, followTarget = null } = wishes;
  const { focusRequest, cameraRequest, onViewSettled } = wishes;
  const [view, setView] = useState<CanvasView>({ center: centre, zoom, bearing: 0 });
  const [size, setSize] = useState<CanvasSize | null>(null);
  const [camera] = useState(() => new CanvasCamera(view));

  const area = useMapArea();
  useEffect(() => {
    camera.panelSides = area.wide ? () => sidesByPanel(area, panelOffset.get()) : null;
  }, [camera, area]);
  useEffect(() => {
    camera.setSheet(sheetExpanded);
  }, [camera, sheetExpanded]);
  useEffect(() => () => camera.cancel(), [camera]);

  const settled = useRef(onViewSettled);
  useEffect(() => {
    settled.current = onViewSettled;
  });
  useEffect(() => {
    if (!size) return;
    settled.current?.({ center: view.center, zoom: view.zoom, width: size.width, height: size.height });
    // Behind another screen it has no size.
    if (size.width > 0 && size.height > 0) shownArea.set(viewBoundsOf(view, size));
  }, [view, size]);

  // A request is carried out once, however often the screen is drawn with it.
  const focusToken = focusRequest?.token;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the token stands for the request
  useEffect(() => {
    if (focusRequest) camera.focus(focusRequest);
  }, [camera, focusToken]);
  const cameraToken = cameraRequest?.token;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the token stands for the request
  useEffect(() => {
    if (cameraRequest) camera.goTo(cameraRequest);
  }, [camera, cameraToken]);

  useEffect(() => {
    if (following) camera.follow(followTarget);
    else camera.stopFollowing();
  }, [camera, following, followTarget]);

  const hasPaths = digiPaths.length > 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: other routes in place of some are no reason to move
  useEffect(() => {
    if (hasPaths) camera.fit(digiPaths.map(({ points }) => points));
  }, [camera, hasPaths]);

  // A fix that comes in again some metres further is no new place to begin at.
  const longitude = Number(centre[0].toFixed(4));
  const latitude = Number(centre[1].toFixed(4));
  return {
    camera,
    home: useMemo(() => ({ center: [longitude, latitude], zoom }), [longitude, latitude, zoom]),
    view,
    size,
    settle(next) {
      camera.view = next;
      setView(next);
    },
    layOut({ width, height }) {
      if (camera.size?.width === width && camera.size.height === height) return;
      camera.size = { width, height };
      setSize(camera.size);
    },
  };
}

const NO_PATHS: NonNullable<MapContent['digiPaths']> = [];
