import type { Town } from './api';
import { addressOf, type Region } from './gazetteer';

/** The next letter sorts out the others. */
const MOST = 5;
/** Beyond how far any town reaches. */
const WHOLE_NAME = 1000;
/** What "St." is short for. */
const SAINTS = ['ST ', 'SAINT ', 'SANKT ', 'SINT '];

/**
 * The towns whose name begins as it was typed: first those of just that name, and of them the largest. After a comma may
 * stand where it is, as in "Paris, Texas".
 */
export function townsNamed(regions: readonly Region[], typed: string): readonly Town[] {
  const [name = '', where = ''] = fold(typed).split(',');
  if (name === '') return [];
  const spellings = name.startsWith('ST ') ? SAINTS.map((saint) => `|${saint}${name.slice(3)}`) : [`|${name}`];
  const found: { readonly region: Region; readonly index: number; readonly rank: number }[] = [];
  for (const region of regions) {
    for (const [index, names] of namesIn(region).entries()) {
      const spelling = spellings.find((one) => names.includes(one));
      if (spelling === undefined) continue;
      const reach = region[3][index * 3 + 2]!;
      // Few people know what the largest towns are called elsewhere.
      const weight = names.startsWith(spelling) ? reach : reach / 4;
      found.push({ region, index, rank: names.includes(`${spelling}|`) ? weight + WHOLE_NAME : weight });
    }
  }
  const towns = found
    .sort((one, other) => other.rank - one.rank)
    .map(({ region, index }) => ({ ...placeIn(region, index), address: addressOf(region, index) }));
  const there = towns.filter(({ address: { region, country } }) => fold(`${region}|${country}`).includes(where));
  // Regions and countries are known by their English names alone.
  return (there.length > 0 ? there : towns).slice(0, MOST);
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

/** Who types "munchen" means München, and phones write L’Aquila with an apostrophe of their own. */
function fold(text: string): string {
  return text
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replace(/[^\p{L}\p{N}|,]+/gu, ' ')
    .replace(/^ | $| ?([|,]) ?/g, '$1')
    .toUpperCase();
}
