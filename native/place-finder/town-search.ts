import type { Town } from './api';
import { addressOf, countryNamed, type Region } from './gazetteer';

/** The next letter sorts out the others. */
const MOST = 5;
/** Beyond how far any town reaches. */
const WHOLE_NAME = 1000;
/** What "St." is short for. */
const SAINTS = ['ST ', 'SAINT ', 'SANKT ', 'SINT '];

/** How people in North America write their states and provinces. */
const STATES = new Map(
  (
    'AL Alabama|AK Alaska|AZ Arizona|AR Arkansas|CA California|CO Colorado|CT Connecticut|DE Delaware|' +
    'DC District of Columbia|FL Florida|GA Georgia|HI Hawaii|ID Idaho|IL Illinois|IN Indiana|IA Iowa|KS Kansas|' +
    'KY Kentucky|LA Louisiana|ME Maine|MD Maryland|MA Massachusetts|MI Michigan|MN Minnesota|MS Mississippi|' +
    'MO Missouri|MT Montana|NE Nebraska|NV Nevada|NH New Hampshire|NJ New Jersey|NM New Mexico|NY New York|' +
    'NC North Carolina|ND North Dakota|OH Ohio|OK Oklahoma|OR Oregon|PA Pennsylvania|RI Rhode Island|' +
    'SC South Carolina|SD South Dakota|TN Tennessee|TX Texas|UT Utah|VT Vermont|VA Virginia|WA Washington|' +
    'WV West Virginia|WI Wisconsin|WY Wyoming|AB Alberta|BC British Columbia|MB Manitoba|NB New Brunswick|' +
    'NL Newfoundland and Labrador|NS Nova Scotia|ON Ontario|PE Prince Edward Island|QC Quebec|SK Saskatchewan'
  )
    .split('|')
    .map((state) => [state.slice(0, 2), state.slice(3)]),
);

interface Found {
  readonly region: Region;
  readonly index: number;
  readonly rank: number;
  /** No word of its name is only begun. */
  readonly isWhole: boolean;
}

/**
 * The towns whose name begins as it was typed: first those of just that name, and of them the largest. After a comma may
 * stand where it is, as in "Paris, Texas", "Paris, TX" or "Paris, US".
 */
export function townsNamed(regions: readonly Region[], typed: string): readonly Town[] {
  const [name = '', where = ''] = fold(typed).split(',');
  return name === '' ? [] : townsMeant(name, where, regions).slice(0, MOST).map(townOf);
}

function townsMeant(name: string, where: string, regions: readonly Region[]): readonly Found[] {
  const begun = begunWith(name, regions);
  // "San Francisco CA" is more than the beginning of San Francisco Cajonos in Mexico.
  const found = begun.some(({ isWhole }) => isWhole) ? begun : [...beforeState(name, regions), ...begun];
  if (found.length > 0) return likeliestOf(found, where);
  // Post offices want no comma: "Boston MA".
  const [, town, code] = /^(.+) ([A-Z]{2})$/.exec(name) ?? [];
  return town && code ? townsMeant(town, code, regions) : withoutComma(name, regions);
}

/** Where the name ends in the code of a state, the towns there. "San Ma" is no San in Mali. */
function beforeState(name: string, regions: readonly Region[]): readonly Found[] {
  const code = name.slice(-2);
  const state = STATES.get(code);
  if (state === undefined) return [];
  return withoutComma(name, regions).filter(({ region: [country, region] }) => country === code || region === state);
}

/** The likeliest first. */
function begunWith(name: string, regions: readonly Region[]): readonly Found[] {
  const spellings = name.startsWith('ST ') ? SAINTS.map((saint) => `|${saint}${name.slice(3)}`) : [`|${name}`];
  const found: Found[] = [];
  for (const region of regions) {
    for (const [index, names] of namesIn(region).entries()) {
      const spelling = spellings.find((one) => names.includes(one));
      if (spelling === undefined) continue;
      const reach = region[3][index * 3 + 2]!;
      // Few people know what the largest towns are called elsewhere.
      const weight = names.startsWith(spelling) ? reach : reach / 4;
      const isName = names.includes(`${spelling}|`);
      const isWhole = isName || names.includes(`${spelling} `);
      found.push({ region, index, rank: isName ? weight + WHOLE_NAME : weight, isWhole });
    }
  }
  return found.sort((one, other) => other.rank - one.rank);
}

function likeliestOf(found: readonly Found[], where: string): readonly Found[] {
  if (where === '') return found;
  // Whoever says where it is has written the name out: "Bern, BE" is no Bernissart in Belgium.
  const whole = found.filter(({ isWhole }) => isWhole);
  const named = whole.length > 0 ? whole : found;
  const there = thoseIn(where, named);
  // Regions and countries are known by their English names alone.
  return there.length > 0 ? there : named;
}

/** Behind the name of a town may stand where it is: "Portland Oregon". */
function withoutComma(text: string, regions: readonly Region[]): readonly Found[] {
  for (let end = text.lastIndexOf(' '); end > 0; end = text.lastIndexOf(' ', end - 1)) {
    const named = begunWith(text.slice(0, end), regions).filter(({ rank }) => rank >= WHOLE_NAME);
    const there = thoseIn(text.slice(end + 1), named);
    if (there.length > 0) return there;
  }
  return [];
}

function thoseIn(where: string, towns: readonly Found[]): readonly Found[] {
  // "D.C.", and the one country that has three letters for most people.
  const code = where.replaceAll(' ', '').replace(/^USA$/, 'US');
  const meant = [STATES.get(code), /^[A-Z]{2}$/.test(code) ? countryNamed(code) : null].filter(Boolean);
  const isCoded = ({ region: [country, region] }: Found) =>
    meant.includes(region) || meant.includes(countryNamed(country));
  const begins = ({ region: [country, region] }: Found) =>
    ` ${fold(`${region ?? ''} ${countryNamed(country)}`)}`.includes(` ${where}`);
  const coded = towns.filter(isCoded);
  return coded.length > 0 ? coded : towns.filter(begins);
}

function townOf({ region, index }: Found): Town {
  return { ...placeIn(region, index), address: addressOf(region, index) };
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
    // What stands behind the comma of "Washington, D.C." is where it is.
    .map((town, index) => `|${town.replace(/,.*/, '')}|${fold(elsewhere.get(index) ?? '')}|`);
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
