import { useEffect, useMemo, useState } from 'react';
import type { GeoPoint } from '../../engine/features/location';
import { useEngineValue, useStationsValue } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/i18n-provider';
import { maplibre } from '../../native/map-view';
import type { FeatureCollection, MapOverlay } from '../../native/map-view/api';
import { useSnapshot } from '../../seam/use-snapshot';
import type { CoverageCell } from '../../storage';
import { useAside, useAsideRoom, useTheme } from '../../ui';
import { useBasemapStyle } from '../basemap/use-basemap-style';
import { digipeaterCallsign, homeOf } from './digipeater-home';

/** Shows beside the page where the stations were that this digipeater has repeated. */
export function useCoverageAside(): void {
  const hasRoom = useAsideRoom();
  useAside(hasRoom && maplibre() ? 'coverage' : null, () => <CoverageBeside />, { fill: true });
}

function CoverageBeside() {
  const digi = useEngineValue(({ config }) => digipeaterCallsign(config.callsign));
  const place = useSnapshot(useStation().location.place);
  const heard = useStationsValue(({ stations }) => homeOf(digi, stations));
  return <CoverageMiniMap digi={digi} home={place.measured ?? heard} />;
}

interface CoverageMiniMapProps {
  readonly digi: string | null;
  readonly home: GeoPoint | null;
}

const HOME_ZOOM = 8;
const WORLD = { center: [0, 25], zoom: 0.8 } as const;
/** Cells of about half a kilometre. */
const CELLS_PER_DOT = 8;
const MOST_DOTS = 3000;
const NO_IMAGES = {};

function CoverageMiniMap({ digi, home }: CoverageMiniMapProps) {
  const { scheme, colors } = useTheme();
  const t = useT();
  const style = useBasemapStyle(scheme);
  const cells = useCoverage(digi);
  const known = home ?? cells[0] ?? null;
  // A map that moved with every new fix couldn't be looked at.
  const [middle, setMiddle] = useState(known);
  if (middle === null && known !== null) setMiddle(known);
  const start = useMemo(
    () => (middle ? { center: [middle.longitude, middle.latitude] as const, zoom: HOME_ZOOM } : WORLD),
    [middle],
  );
  const overlays = useMemo(() => [coverageOverlay(cells, colors.brand500)], [cells, colors]);
  const module = maplibre();
  if (!module) return null;
  const { MapView } = module;
  return (
    <MapView
      style={style}
      overlays={overlays}
      images={NO_IMAGES}
      home={start}
      label={t('map.layer.coverage')}
      ink={colors.neutral700}
    />
  );
}

/** Read anew with every packet that is repeated. */
function useCoverage(digi: string | null): readonly CoverageCell[] {
  const coverageCells = useEngineValue((engine) => engine.coverageCells);
  const repeated = useEngineValue(({ digipeater }) => digipeater.counters.repeated);
  const [cells, setCells] = useState<readonly CoverageCell[]>([]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a packet that was repeated adds to what the station answers
  useEffect(() => {
    let isWanted = true;
    async function load() {
      const found = digi ? await coverageCells({ digi, factor: CELLS_PER_DOT, limit: MOST_DOTS }) : [];
      if (isWanted) setCells(found);
    }
    detached('digipeater.coverage', load());
    return () => {
      isWanted = false;
    };
  }, [coverageCells, digi, repeated]);
  return cells;
}

function coverageOverlay(cells: readonly CoverageCell[], color: string): MapOverlay {
  const data: FeatureCollection = {
    type: 'FeatureCollection',
    features: cells.map(({ latitude, longitude, hits }) => ({
      type: 'Feature',
      properties: { hits },
      geometry: { type: 'Point', coordinates: [longitude, latitude] },
    })),
  };
  const paint = {
    'circle-color': color,
    'circle-opacity': ['interpolate', ['linear'], ['get', 'hits'], 1, 0.45, 20, 0.85],
    'circle-radius': ['interpolate', ['linear'], ['zoom'], 4, 2.5, 8, 5, 13, 14],
  };
  return { id: 'coverage', data, layers: [{ id: 'coverage', type: 'circle', source: 'coverage', paint }] };
}
