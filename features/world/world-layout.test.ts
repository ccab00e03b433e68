/*
 * Checks how the world's stations are laid out, how those heard here are merged over that layout,
 * and how later reports are applied to it. Positions are given in points of the screen along the
 * equator, so that the numbers can be held against the cell sizes and distances of the layout. The
 * expected winners are worked out with `pickOrder`, the same ranking that the layout uses, and not
 * written down as fixed names.
 */
import { expect, test } from 'vitest';
import type { AprsObject, Station, WorldPoint } from '../../storage';
import { dotKind, isHazard, pickOrder, type WorldLayout, worldLayout } from './world-layout';
import { applyLive } from './world-live';
import { overlayLocal } from './world-overlay';

const NOW = Date.UTC(2031, 3, 9, 12);
const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const OPTIONS = { maxAgeMs: null, ownCall: 'Q0OWN' };
/**
 * Well below the zoom of 8 from which nothing is grouped. The world is 8192 points wide here.
 */
const ZOOM = 4;
/** One point of the screen on the equator. */
const PT = 360 / (512 * 2 ** ZOOM);

/** So many points of the screen to the east, on the equator. */
function at(id: string, x: number, more: Partial<WorldPoint> = {}): WorldPoint {
  // The equator is itself a border between two rows of cells, so the points lie slightly south of
  // it. In the other direction a cell begins at x = 0, so 0 to 15 share one cell of 16 points.
  return { id, latitude: -0.001, longitude: x * PT, symbol: '/>', reportedAt: NOW, object: false, ...more };
}

const layOut = (points: readonly WorldPoint[], zoom = ZOOM) => worldLayout([points], zoom, NOW, OPTIONS);
/**
 * Sorted, as the order of the icons follows from the steps of the layout and mostly isn't what is
 * tested.
 */
const iconsOf = ({ icons }: Pick<WorldLayout, 'icons'>) => icons.map(({ id }) => id).sort();

test('of one station the newest report counts, and none that is older than a day or than the filter', async () => {
  // The filter of 48 hours doesn't let this one in, because the limit of a day holds whenever it
  // is the smaller of the two.
  const old = at('Q1', 0, { reportedAt: NOW - 25 * HOUR });
  const [earlier, later] = [at('Q2', 0, { reportedAt: NOW - HOUR }), at('Q2', 500)];
  const iconsWithin = async (maxAgeMs: number, ...tiles: WorldPoint[][]) =>
    (await worldLayout(tiles, ZOOM, NOW, { ...OPTIONS, maxAgeMs })).icons;
  expect(await iconsWithin(48 * HOUR, [old, earlier], [later])).toEqual([later]);
  expect(await iconsWithin(5 * MINUTE, [earlier])).toEqual([]);
});

test('two that stand together keep their symbols; of more, each hidden one leaves a dot', async () => {
  // They are only 2 points apart, far less than the clear distance of 28, but two don't reach the
  // count of 3 that makes a cell crowded.
  const pair = [at('Q1', 1), at('Q2', 3)];
  expect(await layOut(pair)).toMatchObject({ icons: pair, dots: [] });

  // All nine span 12 points and so fill a single cell. Ages from 0 to 8 hours cover the three ages
  // of a dot.
  const crowd = Array.from({ length: 9 }, (_, index) =>
    at(`Q${index}`, 1.5 * index, { reportedAt: NOW - index * HOUR }),
  );
  const layout = await layOut(crowd);
  // 28 points of the screen have room for one of them.
  const [first] = crowd.toSorted((a, b) => pickOrder(a.id) - pickOrder(b.id));
  // With 1.5 points between neighbours no two share a dot, so eight hidden stations leave eight
  // dots.
  expect([layout.icons, layout.dots.length]).toEqual([[first], 8]);
  expect(new Set(layout.dots.map(({ age }) => age))).toEqual(new Set([0, 1, 2]));
  // Closed in, or of the operator's own call, they all have their symbols.
  expect(iconsOf(await layOut(crowd, 8))).toEqual(iconsOf({ icons: crowd }));
  const own = crowd.map((point, index) => ({ ...point, id: `Q0OWN${index === 0 ? '' : `-${index}`}` }));
  expect((await layOut(own)).icons).toHaveLength(9);
  // `Q0OWNX1` begins with the own call too, but no hyphen follows it, so it is thinned out like a
  // stranger. What remains is `Q0OWN` itself and one pick among the other eight.
  const others = own.map((point) => ({ ...point, id: point.id.replace('-', 'X') }));
  expect(iconsOf(await layOut(others))).toHaveLength(2);
});

test('a place whose first station stands too close to another pick shows its next one', async () => {
  // Sorted by preference, so that the test can decide where the strongest candidates stand.
  const ids = Array.from({ length: 40 }, (_, index) => `Q${index}`).sort((a, b) => pickOrder(a) - pickOrder(b));
  // A block is two cells or 32 points wide, so 30 lies in one block, 34 and 60 in the next. 34 is
  // only 4 points from the first pick, whereas 60 is 30 away and clears the 28.
  const [first, second, third, ...others] = ids as [string, string, string, ...string[]];
  // The second one stands beside the first, but in the next block; so the third is shown there.
  const points = [at(first, 30), at(second, 34), at(third, 60), ...others.map((id) => at(id, 31))];
  expect(iconsOf(await layOut(points))).toEqual([first, third].sort());
});

test('hazards stand closer than others, and don’t lose their place to them', async () => {
  // The two groups are between 22 and 26 points apart: enough for hazards, which need 20, but not
  // for cars, which need 28.
  const places = [0, 1, 2, 24, 25, 26];
  const cars = places.map((x) => at(`Q${x}`, x));
  const storms = places.map((x) => at(`;STORM${x}`, x, { symbol: '\\T' }));
  const { icons } = await layOut([...cars, ...storms]);
  // Ordinary picks are added before the hazards, which is why the car comes first.
  expect(icons.map(({ symbol }) => symbol)).toEqual(['/>', '\\T', '\\T']);
  // Whatever isn't on the `/` table is looked up in the alternate set, so `D:` counts while `/T`
  // doesn't. A lone `x` is too short to be a symbol.
  expect(['/:', '\\:', 'D:', '/T', '/t', 'x', null].map(isHazard)).toEqual([
    true,
    true,
    true,
    false,
    false,
    false,
    false,
  ]);
  expect(['/>', 'E>', '/_', 'I&', '/-', '>', null].map(dotKind)).toEqual([1, 1, 2, 3, 0, 0, 0]);
});

// ---- What was heard here, over the world.

function station(callsign: string, x: number, more: Partial<Station> = {}): Station {
  const { latitude, longitude } = at('', x);
  const symbol = { table: '/', code: '>' };
  // The cast allows for leaving out the fields of a station that these tests don't need.
  return { callsign, latitude, longitude, symbol, lastHeardAt: NOW, lastPositionAt: NOW, ...more } as Station;
}

function overlay(
  layout: WorldLayout,
  stations: readonly Station[],
  keep: readonly string[] = [],
  objects: object[] = [],
) {
  const { hideLocal, dropIcons, extraIcons, extraDots } = overlayLocal(
    layout,
    stations,
    objects as AprsObject[],
    new Set(keep),
    NOW,
  );
  const extra = extraIcons.map(({ id }) => id);
  return { hidden: [...hideLocal], dropped: [...dropIcons], extra, dots: extraDots.length };
}

test('whoever heard a station last draws it', async () => {
  const layout = await layOut([at('Q1', 0), at('Q2', 500), at(';NET', 900, { object: true })]);
  // Q1 was heard here a millisecond before the world's report and gives way. Q2 has the same time
  // in both, and a tie goes to what was heard here. Q3 has no position and takes no part.
  const stations = [
    station('Q1', 1, { lastPositionAt: NOW - 1 }),
    station('Q2', 501),
    station('Q3', 700, { latitude: null }),
  ];
  // The world's id of an object is its name after a semicolon, so this one meets `;NET`.
  const net = { ...station('', 900), name: 'NET' };
  expect(overlay(layout, stations, [], [net])).toEqual({ hidden: ['Q1'], dropped: ['Q2', ';NET'], extra: [], dots: 0 });
});

test('where it is crowded, what was heard here goes before the world, and what is selected before all', async () => {
  const crowd = Array.from({ length: 9 }, (_, index) => at(`Q${index}`, index));
  const layout = await layOut(crowd);
  const [picked] = iconsOf(layout);
  // In the order of preference, so the first is the one that should keep its symbol.
  const here = [station('QA', 2), station('QB', 3), station('QC', 4)].toSorted(
    (a, b) => pickOrder(a.callsign) - pickOrder(b.callsign),
  );
  const [winner, ...losers] = here.map(({ callsign }) => callsign);
  // The world's pick and two of the three become dots.
  expect(overlay(layout, here)).toEqual({ hidden: losers.sort(), dropped: [picked], extra: [], dots: 3 });
  expect(overlay(layout, here, losers).hidden).not.toContain(losers[0]);
  expect(winner).toBeDefined();

  const hidden = crowd.map(({ id }) => id).filter((id) => id !== picked);
  // Only the first needs an extra symbol: the pick already has one, and the last isn't in the
  // layout at all.
  expect(overlay(layout, [], [hidden[0]!, picked!, 'QNOWHERE']).extra).toEqual([hidden[0]]);
});

// ---- What moves meanwhile.

test('what has moved since the layout keeps its place in it, and newcomers find theirs', async () => {
  const crowd = Array.from({ length: 9 }, (_, index) => at(`Q${index}`, index, { reportedAt: NOW - HOUR }));
  const [mover, stayer] = [at('QMOVER', 500, { reportedAt: NOW - HOUR }), at('QSTAYER', 700)];
  const layout = await layOut([...crowd, mover, stayer, at('QGONE', 900)]);
  const moved = at('QMOVER', 510);
  // Each stands for one case: a newer report, one no newer than the layout's, a newcomer in a full
  // cell, one with room, and one that is too old to show.
  const live = [moved, at('QSTAYER', 710), at('QCROWDED', 3), at('QFREE', 1200), at('QOLD', 1300, { reportedAt: 0 })];
  const result = applyLive(layout, new Map(live.map((point) => [point.id, point])), new Set(['QGONE']), NOW, OPTIONS);
  // The live report of QSTAYER has the same time as the one laid out, so it loses and the old
  // position stays.
  expect(result.superseded).toEqual(['QSTAYER']);
  expect(result.extraDots).toHaveLength(1);
  expect(result.layout.icons).toContain(moved);
  expect(result.layout.icons).toContain(stayer);
  expect(iconsOf(result.layout)).toEqual([...iconsOf(layout).filter((id) => id !== 'QGONE'), 'QFREE'].sort());
  // The layout passed in must stay as it was; the changes go into a new one.
  expect(layout.icons).toContain(mover);
});
