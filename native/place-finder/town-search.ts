import type { Town } from './api';
import { addressOf, type Region } from './gazetteer';

/** The next letter sorts out the others. */
const MOST = 5;
/** Beyond how far any town reaches. */
const WHOLE_NAME = 1000;

/**
 * The towns whose name begins as it was typed: first those of just that name, and of them the largest. After a comma may
 * stand where it is, as in "Paris, Texas".
 */
export function townsNamed(regions: readonly Region[], typed: string): readonly Town[] {
  const [name = '', where = ''] = fold(typed.trim()).split(/\s*,\s*/);
  if (name === '') return [];
  const found: { readonly region: Region; readonly index: number; readonly rank: number }[] = [];
  for (const region of regions) {
    for (const [index, names] of namesIn(region).entries()) {
      if (!names.includes(`|${name}`)) continue;
      const reach = region[3][index * 3 + 2]!;
      // Few people know what the largest towns are called elsewhere.
      const weight = names.startsWith(`|${name}`) ? reach : reach / 4;
      found.push({ region, index, rank: names.includes(`|${name}|`) ? weight + WHOLE_NAME : weight });
    }
  }
  return found
    .sort((one, other) => other.rank - one.rank)
    .map(({ region, index }) => ({ ...placeIn(region, index), address: addressOf(region, index) }))
    .filter(({ address: { region, country } }) => fold(`${region}|${country}`).includes(where))
    .slice(0, MOST);
}

function placeIn([, , , places]: Region, index: number): Pick<Town, 'latitude' | 'longitude'> {
  let [north, east] = [0, 0];
  for (let at = 0; at <= index * 3; at += 3) {
    north += places[at]!;
    east += places[at + 1]!;
  }
  return { latitude: north / 1000, longitude: east / 1000 };
}

const foldedNames = new WeakMap<Region, readonly string[]>();

/** For each town of a region all its names, with "|" around each. */
function namesIn(region: Region): readonly string[] {
  const known = foldedNames.get(region);
  if (known) return known;
  const [, , towns, , others] = region;
  const elsewhere = new Map(others);
  const names = fold(towns)
    .split('|')
    .map((town, index) => `|${town}|${fold(elsewhere.get(index) ?? '')}|`);
  foldedNames.set(region, names);
  return names;
}

/** Who types "munchen" means München. */
function fold(text: string): string {
  return text.normalize('NFD').replace(/\p{M}/gu, '').toUpperCase();
}
