import { useEffect, useMemo, useState } from 'react';
import type { AppEngine } from '../../../engine/app-engine';
import type { MapOverlay } from '../../../native/map-view/api';
import type { CoverageCell, CoverageQuery } from '../../../storage';
import type { Scheme } from '../../../ui/theme';
import {
  COVERAGE_MAX_CELLS,
  type CoverageBounds,
  type CoverageView,
  coverageBounds,
  coverageFactorHeld,
  coverageGeoJson,
  coverageLayers,
  coverageNeedsReload,
} from './coverage';

/** The view may still be on the move. */
const SETTLE_MS = 450;
const REFRESH_MS = 15_000;
/** So long after it was asked for, coverage that isn't there is worth a word. */
const FRESH_MS = 6000;

interface CoverageOptions {
  /** Null while nobody wants to see it. */
  readonly load: AppEngine['coverageCells'] | null;
  readonly scope: NonNullable<CoverageQuery['scope']>;
  /** Only what this digipeater has repeated. */
  readonly digi: string | null;
  readonly view: CoverageView | null;
  readonly scheme: Scheme;
}

interface Loaded {
  readonly cells: readonly CoverageCell[];
  readonly bounds: CoverageBounds;
  readonly factor: number;
  /** Whose coverage it is. */
  readonly subject: string;
  /** The same, and when it was asked for. */
  readonly of: string;
}

interface Coverage {
  readonly overlay: MapOverlay | null;
  /** True for a while when there turns out to be none in view. */
  readonly isMissing: boolean;
}

/** The coverage in view and a little around it, read anew as more is heard. */
export function useCoverage({ load, scope, digi, view, scheme }: CoverageOptions): Coverage {
  const [loaded, setLoaded] = useState<Loaded | null>(null);
  const isOn = load !== null && view !== null && view.width > 0 && view.height > 0;
  if (!isOn && loaded) setLoaded(null);
  const round = useRounds(isOn);

  const subject = digi ?? scope;
  const of = `${subject}/${round}`;
  const factor = view ? coverageFactorHeld(view.zoom, loaded?.factor) : 1;
  const isDue = isOn && (loaded?.of !== of || coverageNeedsReload(loaded, coverageBounds(view, 0), factor));
  useEffect(() => {
    if (!isDue || !load || !view) return;
    let isWanted = true;
    const bounds = coverageBounds(view);
    async function ask(from: NonNullable<typeof load>) {
      const whose = digi === null ? { scope } : { scope: 'everyone' as const, digi };
      const cells = await from({ ...whose, bbox: bounds, factor, limit: COVERAGE_MAX_CELLS });
      if (isWanted) setLoaded({ cells, bounds, factor, subject, of });
    }
    // What was shown stays until the station answers again.
    const timer = setTimeout(() => ask(load).catch(() => undefined), SETTLE_MS);
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [isDue, load, view, scope, digi, factor, subject, of]);

  const cells = loaded?.cells;
  const data = useMemo(() => (cells?.length ? coverageGeoJson(cells) : null), [cells]);
  const shownFactor = loaded?.factor ?? 1;
  const zoom = view?.zoom ?? 0;
  const layers = useMemo(() => coverageLayers(scheme, zoom, shownFactor), [scheme, zoom, shownFactor]);
  const isFresh = useFresh(isOn ? `${scope}/${digi}` : null);
  return {
    overlay: useMemo(() => data && { id: 'coverage', data, layers }, [data, layers]),
    isMissing: isOn && isFresh && loaded?.subject === subject && !data,
  };
}

function useRounds(isOn: boolean): number {
  const [round, setRound] = useState(0);
  useEffect(() => {
    if (!isOn) return;
    const timer = setInterval(() => setRound((count) => count + 1), REFRESH_MS);
    return () => clearInterval(timer);
  }, [isOn]);
  return round;
}

/** Whether it is only a moment since a subject came up. */
function useFresh(subject: string | null): boolean {
  const [known, setKnown] = useState<string | null>(null);
  useEffect(() => {
    if (subject === null) return;
    const timer = setTimeout(() => setKnown(subject), FRESH_MS);
    return () => {
      clearTimeout(timer);
      setKnown(null);
    };
  }, [subject]);
  return subject !== null && known !== subject;
}
