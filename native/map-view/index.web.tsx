import { type CSSProperties, Fragment, useEffect, useImperativeHandle, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { detached } from '../../foundation/detached';
import type {
  MapCamera,
  MapCameraMove,
  MapMarker,
  MapModule,
  MapOverlay,
  MapProbe,
  MapStyle,
  MapViewProps,
  TileCacheProbe,
} from './api';
import type { PageMap } from './page-map';

function MapView(props: MapViewProps) {
  const { ref, style, overlays, markers = [], images, home, ink, halo } = props;
  const container = useRef<HTMLDivElement>(null);
  // A megabyte that the other screens can do without. It comes while the rest of this one is drawn.
  const [program] = useState(() => import('./page-map'));
  const [map, setMap] = useState<PageMap | null>(null);
  /** Where a map was that the browser left without graphics. Another one goes on there. */
  const [left, setLeft] = useState<MapCamera | null>(null);
  const newest = useRef(props);
  /** Where the camera was sent while the map's program was still on its way. */
  const early = useRef<MapCameraMove | null>(null);
  useEffect(() => {
    newest.current = props;
  });

  useEffect(() => {
    let made: PageMap | null = null;
    let isGone = false;
    async function begin() {
      const { PageMap } = await program;
      // Whoever leaves takes the container away a moment before the rest.
      if (isGone || !container.current) return;
      // After two failures within two minutes, browsers give a page no graphics for a while, and its maps never again.
      const onDark = (last: MapCamera) => {
        if (!document.hidden && canDraw()) setLeft(last);
      };
      made = new PageMap(container.current, { ...newest.current, events: () => newest.current, onDark });
      if (left) made.easeTo({ ...left, durationMs: 0 });
      setMap(made);
    }
    detached(
      'map.begin',
      begin().catch((error: unknown) => {
        if (!isGone) newest.current.onLoadFailure?.();
        throw error;
      }),
    );
    return () => {
      isGone = true;
      made?.remove();
      setMap(null);
    };
  }, [program, left]);

  useImperativeHandle(
    ref,
    () => ({
      async easeTo(move) {
        if (map) map.easeTo(move);
        else early.current = { ...early.current, ...move };
      },
    }),
    [map],
  );
  useEffect(() => map?.setStyle(style), [map, style]);
  useEffect(() => map?.setImages(images), [map, images]);
  useEffect(() => map?.setOverlays(overlays), [map, overlays]);
  const [longitude, latitude] = home.center;
  useEffect(
    () => map?.setHome({ center: [longitude, latitude], zoom: home.zoom }),
    [map, longitude, latitude, home.zoom],
  );
  useEffect(() => {
    if (map && early.current) map.easeTo(early.current);
    early.current = null;
  }, [map]);

  const credits = creditsOf(style, overlays);
  return (
    <>
      <div ref={container} style={{ position: 'absolute', inset: 0 }} />
      {credits.length > 0 && (
        <div style={{ ...CREDITS, color: ink, background: halo }}>
          {credits.map((credit, index) => (
            <Fragment key={credit}>
              {index > 0 && ' · '}
              {LICENCES.has(credit) ? (
                <a href={LICENCES.get(credit)} target="_blank" rel="noreferrer" style={LICENCE}>
                  {credit}
                </a>
              ) : (
                credit
              )}
            </Fragment>
          ))}
        </div>
      )}
      {map && markers.map((marker) => <PlacedView key={marker.id} map={map} marker={marker} />)}
    </>
  );
}

const CREDITS: CSSProperties = {
  position: 'absolute',
  left: 8,
  bottom: 4,
  padding: '2px 4px',
  borderRadius: 4,
  font: '10px sans-serif',
  pointerEvents: 'none',
};

/** Where a licence wants its credit to lead. */
const LICENCES = new Map([['© OpenStreetMap', 'https://www.openstreetmap.org/copyright']]);
const LICENCE: CSSProperties = { color: 'inherit', pointerEvents: 'auto' };

function creditsOf({ sources }: MapStyle, overlays: readonly MapOverlay[]): readonly string[] {
  const drawn = [...Object.values(sources), ...overlays.map(({ data }) => data)] as { readonly attribution?: string }[];
  return [...new Set(drawn.flatMap(({ attribution }) => attribution ?? []))];
}

function PlacedView({ map, marker }: { readonly map: PageMap; readonly marker: MapMarker }) {
  const [element] = useState(() => document.createElement('div'));
  const { at, anchor } = marker;
  const [longitude, latitude] = at;
  useEffect(
    () => map.place(element, { at: [longitude, latitude], anchor }),
    [map, element, longitude, latitude, anchor],
  );
  return createPortal(marker.view, element);
}

let found: MapModule | null | undefined;

export const maplibre: MapProbe = () => {
  if (found === undefined) found = canDraw() ? { MapView } : null;
  return found;
};

export const mapTileCache: TileCacheProbe = () => null;

/** Browsers whose graphics are switched off have no WebGL. */
function canDraw(): boolean {
  const context = document.createElement('canvas').getContext('webgl2');
  context?.getExtension('WEBGL_lose_context')?.loseContext();
  return !!context;
}
