import { buildWorldDotFeatures, buildWorldFeatures } from '../features/world/world-features';
import { worldLayout } from '../features/world/world-layout';
import { applyLive } from '../features/world/world-live';
import { overlayLocal } from '../features/world/world-overlay';
import { featureChanges } from '../native/map-view/feature-changes';
import type { Station, WorldPoint } from '../storage';
import { worldPoints } from '../test/fake-world';

const NOW = Date.UTC(2026, 5, 15);
const OPTIONS = { maxAgeMs: null, ownCall: 'N1CALL' };
const NOBODY: ReadonlySet<string> = new Set();
const HEARD_HERE = 5000;
const MOVING = 200;
const ROUNDS = 30;

/** How long the stations that only the back-end hears keep a window from answering a click, by what it does for them. */
export default async function (): Promise<void> {
  for (const count of [20_000, 60_000]) {
    const points = worldPoints(count, NOW);
    const heard = points.slice(0, HEARD_HERE).map(heardHere);
    const live = new Map(points.slice(-MOVING).map((point) => [point.id, { ...point, reportedAt: NOW }]));
    for (const zoom of [1, 4, 6, 8]) {
      const turns = new Map<string, number[]>();
      async function timed<Result>(step: string, work: () => Result | Promise<Result>): Promise<Result> {
        const [result, longest] = await withLongestTurn(work);
        turns.set(step, [...(turns.get(step) ?? []), longest]);
        return result;
      }
      for (let round = 0; round < ROUNDS; round++) {
        const layout = await timed('layout', () => worldLayout([points], zoom, NOW, OPTIONS));
        const moved = await timed('what moved', () => applyLive(layout, live, NOBODY, NOW, OPTIONS));
        await timed('5,000 heard here', () => overlayLocal(moved.layout, heard, [], NOBODY, NOW));
        const featuresOf = (icons: readonly WorldPoint[]) =>
          buildWorldFeatures({ points: icons, dots: [], moreDots: moved.extraDots, clusters: [], dimmed: false });
        const before = await timed('symbols', () => featuresOf(layout.icons));
        const after = featuresOf(moved.layout.icons);
        await timed('dots', () => buildWorldDotFeatures(layout.dots));
        await timed('changes for the map', () => featureChanges(before.geojson, after.geojson));
      }
      const medians = [...turns].map(([step, taken]) => `${step} ${median(taken).toFixed(1)}`);
      console.log(`${count.toLocaleString('en')} at zoom ${zoom}, milliseconds at a time: ${medians.join(', ')}`);
    }
  }
}

/** The longest that anything else would have had to wait meanwhile. */
async function withLongestTurn<Result>(work: () => Result | Promise<Result>): Promise<[Result, number]> {
  let longest = 0;
  let last = performance.now();
  let isDone = false;
  const look = () => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
    if (!isDone) setImmediate(look);
  };
  setImmediate(look);
  const result = await work();
  isDone = true;
  look();
  return [result, longest];
}

function heardHere({ id, latitude, longitude }: WorldPoint): Station {
  const symbol = { table: '/', code: '>' };
  return { callsign: id, latitude, longitude, symbol, lastHeardAt: NOW, lastPositionAt: NOW } as Station;
}

function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1]!;
}
