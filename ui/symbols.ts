/*
 * Turns a table character and a code into a name, decides which overlays a symbol can take, and
 * searches and groups the symbols for choosing. Two constant tables hold English labels,
 * categories and keywords; a translated name goes before the label when the language has one.
 * Lookups read any table character but "/" as the alternate table. A search turns both tables into
 * entries, filters them by text and sorts them into categories. The language is read at each call,
 * so a caller that keeps a result has to ask again when the language changes.
 */
import { getLanguage, type LanguageCode, t } from '../foundation/locale/language';
import { en } from '../i18n/en';
import { de } from './symbol-names/de';
import { es } from './symbol-names/es';
import { fr } from './symbol-names/fr';
import { it } from './symbol-names/it';
import { ja } from './symbol-names/ja';
import { ms } from './symbol-names/ms';
import { ptBR } from './symbol-names/pt-br';
import { tr } from './symbol-names/tr';

/**
 * What the symbols of stations and objects mean. A symbol is a pair of characters: the table, "/" for the primary and
 * "\\" for the alternate one, and the code in it. Any other table character is an overlay: it is drawn over the alternate
 * symbol of that code.
 */

export type SymbolCategory = (typeof SYMBOL_CATEGORY_ORDER)[number];

/**
 * The label is always the English one. Names for display in the current language come from
 * symbolLabel or symbolShortLabel.
 */
interface SymbolInfo {
  readonly label: string;
  readonly category: SymbolCategory;
  /** Words that also find the symbol, in English in every language. */
  readonly keywords?: string;
}

/**
 * The table is never an overlay here. To add one, pass the entry's table and code to
 * overlayTableFor.
 */
export interface SymbolEntry extends SymbolInfo {
  readonly table: '/' | '\\';
  readonly code: string;
}

export interface SymbolGroup {
  readonly category: SymbolCategory;
  readonly symbols: readonly SymbolEntry[];
}

/**
 * This is both the source of the SymbolCategory type and the order in which groups are listed. A
 * new category also needs a label in CATEGORY_LABELS and a "symbolCategory." text for
 * categoryLabel.
 */
const SYMBOL_CATEGORY_ORDER = [
  'vehicle',
  'person',
  'infrastructure',
  'emergency',
  'weather',
  'place',
  'aircraft',
  'marine',
  'event',
  'other',
] as const;

/**
 * Taken straight from the English texts, whatever the current language, so that English category
 * names can be searched for everywhere.
 */
const CATEGORY_LABELS: Readonly<Record<SymbolCategory, string>> = {
  vehicle: en['symbolCategory.vehicle'],
  person: en['symbolCategory.person'],
  infrastructure: en['symbolCategory.infrastructure'],
  emergency: en['symbolCategory.emergency'],
  weather: en['symbolCategory.weather'],
  place: en['symbolCategory.place'],
  aircraft: en['symbolCategory.aircraft'],
  marine: en['symbolCategory.marine'],
  event: en['symbolCategory.event'],
  other: en['symbolCategory.other'],
};

/** Both tables list their "0" first: that is where every object with character keys has it. */
const PRIMARY = {
  '0': { label: 'Numbered circle', category: 'other' },
  '!': { label: 'Police station', category: 'emergency', keywords: 'cop sheriff' },
  '#': { label: 'Digipeater', category: 'infrastructure', keywords: 'digi repeat relay' },
  $: { label: 'Phone', category: 'infrastructure', keywords: 'telephone' },
  '%': { label: 'DX cluster', category: 'infrastructure' },
  '&': { label: 'HF gateway', category: 'infrastructure', keywords: 'igate gate' },
  "'": { label: 'Small aircraft', category: 'aircraft', keywords: 'plane cessna' },
  '(': { label: 'Mobile satellite station', category: 'infrastructure', keywords: 'sat' },
  ')': { label: 'Wheelchair', category: 'person', keywords: 'accessible' },
  '*': { label: 'Snowmobile', category: 'vehicle', keywords: 'snow sled' },
  '+': { label: 'Red Cross', category: 'emergency', keywords: 'aid' },
  ',': { label: 'Boy Scout', category: 'person', keywords: 'scouting jota' },
  '-': { label: 'House (QTH)', category: 'place', keywords: 'home shack qth' },
  '.': { label: 'Unknown position', category: 'other', keywords: 'x' },
  '/': { label: 'Red dot', category: 'other' },
  ':': { label: 'Fire', category: 'emergency', keywords: 'wildfire' },
  ';': { label: 'Campground', category: 'place', keywords: 'camp tent portable' },
  '<': { label: 'Motorcycle', category: 'vehicle', keywords: 'bike moto' },
  '=': { label: 'Railroad engine', category: 'vehicle', keywords: 'train rail' },
  '>': { label: 'Car', category: 'vehicle', keywords: 'auto mobile vehicle' },
  '?': { label: 'File server', category: 'infrastructure' },
  '@': { label: 'Hurricane predicted path', category: 'weather', keywords: 'storm' },
  A: { label: 'Aid station', category: 'emergency', keywords: 'first aid' },
  B: { label: 'BBS', category: 'infrastructure', keywords: 'bulletin board' },
  C: { label: 'Canoe', category: 'marine', keywords: 'kayak paddle' },
  E: { label: 'Eyeball', category: 'event', keywords: 'meet eyeball qso' },
  F: { label: 'Farm vehicle', category: 'vehicle', keywords: 'tractor' },
  G: { label: 'Grid square', category: 'other', keywords: 'maidenhead' },
  H: { label: 'Hotel', category: 'place', keywords: 'motel lodging' },
  I: { label: 'TCP/IP station', category: 'infrastructure', keywords: 'internet' },
  K: { label: 'School', category: 'place', keywords: 'club roundup' },
  L: { label: 'PC user', category: 'person', keywords: 'logged on computer' },
  M: { label: 'MacAPRS', category: 'infrastructure' },
  N: { label: 'NTS station', category: 'infrastructure', keywords: 'traffic net' },
  O: { label: 'Balloon', category: 'aircraft', keywords: 'hab high altitude' },
  P: { label: 'Police', category: 'emergency' },
  Q: { label: 'Earthquake', category: 'weather', keywords: 'quake' },
  R: { label: 'Recreational vehicle', category: 'vehicle', keywords: 'rv camper motorhome' },
  S: { label: 'Space shuttle', category: 'aircraft', keywords: 'iss space' },
  T: { label: 'SSTV', category: 'infrastructure', keywords: 'slow scan tv' },
  U: { label: 'Bus', category: 'vehicle', keywords: 'coach transit' },
  V: { label: 'ATV (amateur TV)', category: 'infrastructure', keywords: 'television video fast-scan' },
  W: { label: 'Weather service site', category: 'weather', keywords: 'nws' },
  X: { label: 'Helicopter', category: 'aircraft', keywords: 'heli chopper' },
  Y: { label: 'Sailboat', category: 'marine', keywords: 'yacht sail' },
  Z: { label: 'WinAPRS', category: 'infrastructure' },
  '[': { label: 'Person', category: 'person', keywords: 'human walking pedestrian ht' },
  '\\': { label: 'DF triangle', category: 'infrastructure', keywords: 'direction finding' },
  ']': { label: 'Post office', category: 'place', keywords: 'mail' },
  '^': { label: 'Large aircraft', category: 'aircraft', keywords: 'jet airliner' },
  _: { label: 'Weather station', category: 'weather', keywords: 'wx' },
  '`': { label: 'Dish antenna', category: 'infrastructure', keywords: 'satellite parabolic' },
  a: { label: 'Ambulance', category: 'emergency', keywords: 'ems medic' },
  b: { label: 'Bicycle', category: 'vehicle', keywords: 'bike cycling' },
  c: { label: 'Incident command post', category: 'emergency', keywords: 'icp ares races' },
  d: { label: 'Fire station', category: 'emergency', keywords: 'fire dept' },
  e: { label: 'Horse', category: 'other', keywords: 'equestrian riding' },
  f: { label: 'Fire truck', category: 'emergency', keywords: 'engine' },
  g: { label: 'Glider', category: 'aircraft', keywords: 'sailplane' },
  h: { label: 'Hospital', category: 'emergency', keywords: 'medical er' },
  i: { label: 'IOTA island', category: 'place', keywords: 'islands on the air' },
  j: { label: 'Jeep', category: 'vehicle', keywords: '4x4 offroad' },
  k: { label: 'Truck', category: 'vehicle', keywords: 'pickup' },
  l: { label: 'Laptop', category: 'person', keywords: 'computer portable' },
  m: { label: 'Mic-E repeater', category: 'infrastructure' },
  n: { label: 'Node', category: 'infrastructure', keywords: 'network' },
  o: { label: 'Emergency ops centre', category: 'emergency', keywords: 'eoc' },
  p: { label: 'Dog', category: 'other', keywords: 'rover pet' },
  q: { label: 'Grid square (large)', category: 'other' },
  r: { label: 'Repeater', category: 'infrastructure', keywords: 'antenna tower' },
  s: { label: 'Power boat', category: 'marine', keywords: 'ship vessel' },
  t: { label: 'Truck stop', category: 'place', keywords: 'services' },
  u: { label: 'Semi truck', category: 'vehicle', keywords: '18 wheeler lorry semi' },
  v: { label: 'Van', category: 'vehicle' },
  w: { label: 'Water station', category: 'place', keywords: 'water' },
  x: { label: 'Unix workstation', category: 'infrastructure' },
  y: { label: 'Yagi at QTH', category: 'infrastructure', keywords: 'beam antenna' },
  '|': { label: 'TNC stream switch', category: 'other' },
  '~': { label: 'TNC stream switch', category: 'other' },
} satisfies Readonly<Record<string, SymbolInfo>>;

/**
 * Codes may be missing here, such as "%" and "M"; symbolInfo then falls back to the primary table.
 * The four labels ending in "(overlay)" belong to the codes in OVERLAY_PRIMARY_CODES, and
 * symbolShortLabel cuts that ending off. Because "satisfies" keeps the exact keys, SymbolKey knows
 * each code, and a symbol added to either table must get a name in every language before the
 * program type-checks.
 */
const ALTERNATE = {
  '0': { label: 'Circle overlay', category: 'other', keywords: 'allstar echolink' },
  '!': { label: 'Emergency', category: 'emergency', keywords: 'sos help' },
  '#': { label: 'Digipeater (overlay)', category: 'infrastructure', keywords: 'digi' },
  $: { label: 'Bank', category: 'place', keywords: 'atm' },
  '&': { label: 'Igate', category: 'infrastructure', keywords: 'gateway internet' },
  "'": { label: 'Crash site', category: 'emergency', keywords: 'accident' },
  '(': { label: 'Cloudy', category: 'weather', keywords: 'cloud overcast' },
  '*': { label: 'Snow', category: 'weather' },
  '+': { label: 'Church', category: 'place' },
  ',': { label: 'Girl Scout', category: 'person', keywords: 'scouting' },
  '-': { label: 'House (HF)', category: 'place', keywords: 'home qth' },
  '.': { label: 'Ambiguous position', category: 'other', keywords: 'unknown' },
  '/': { label: 'Waypoint', category: 'other' },
  ':': { label: 'Hail', category: 'weather' },
  ';': { label: 'Park', category: 'place', keywords: 'picnic pota parks on the air' },
  '<': { label: 'Gale advisory', category: 'weather', keywords: 'wind warning' },
  '>': { label: 'Car (overlay)', category: 'vehicle' },
  '@': { label: 'Hurricane', category: 'weather', keywords: 'typhoon cyclone' },
  A: { label: 'Box overlay', category: 'other' },
  B: { label: 'Blowing snow', category: 'weather' },
  C: { label: 'Coast Guard', category: 'emergency', keywords: 'uscg rescue' },
  D: { label: 'Drizzle', category: 'weather', keywords: 'light rain' },
  E: { label: 'Smoke', category: 'weather', keywords: 'wildfire haze' },
  F: { label: 'Freezing rain', category: 'weather', keywords: 'ice' },
  G: { label: 'Snow shower', category: 'weather' },
  H: { label: 'Haze', category: 'weather' },
  I: { label: 'Rain shower', category: 'weather' },
  J: { label: 'Lightning', category: 'weather', keywords: 'thunder' },
  K: { label: 'Kenwood radio', category: 'infrastructure', keywords: 'th-d75 th-d74 handheld' },
  L: { label: 'Lighthouse', category: 'place', keywords: 'ilhw' },
  N: { label: 'Navigation buoy', category: 'marine' },
  O: { label: 'Rocket', category: 'aircraft', keywords: 'launch' },
  P: { label: 'Parking', category: 'place' },
  Q: { label: 'Earthquake', category: 'weather', keywords: 'quake' },
  R: { label: 'Restaurant', category: 'place', keywords: 'food eat' },
  S: { label: 'Satellite', category: 'infrastructure', keywords: 'sat pacsat' },
  T: { label: 'Thunderstorm', category: 'weather', keywords: 'storm' },
  U: { label: 'Sunny', category: 'weather', keywords: 'clear' },
  V: { label: 'VORTAC', category: 'aircraft', keywords: 'navaid' },
  W: { label: 'NWS site', category: 'weather' },
  X: { label: 'Pharmacy', category: 'place', keywords: 'chemist' },
  '[': { label: 'Wall cloud', category: 'weather' },
  _: { label: 'Weather site', category: 'weather', keywords: 'wx' },
  a: { label: 'ARES', category: 'emergency', keywords: 'races emcomm' },
  b: { label: 'Blowing dust', category: 'weather', keywords: 'sand' },
  c: { label: 'Civil defense', category: 'emergency', keywords: 'cd' },
  d: { label: 'DX spot', category: 'infrastructure' },
  e: { label: 'Sleet', category: 'weather' },
  f: { label: 'Funnel cloud', category: 'weather', keywords: 'tornado' },
  g: { label: 'Gale flags', category: 'weather', keywords: 'wind' },
  h: { label: 'Ham store', category: 'place', keywords: 'shop radio' },
  i: { label: 'Point of interest', category: 'place', keywords: 'poi' },
  j: { label: 'Work zone', category: 'event', keywords: 'construction' },
  k: { label: 'SUV', category: 'vehicle', keywords: '4x4' },
  l: { label: 'Area', category: 'other' },
  m: { label: 'Value sign', category: 'other' },
  n: { label: 'Triangle', category: 'other', keywords: 'network node' },
  o: { label: 'Small circle', category: 'other' },
  p: { label: 'Partly cloudy', category: 'weather' },
  r: { label: 'Restrooms', category: 'place', keywords: 'toilet' },
  s: { label: 'Ship', category: 'marine', keywords: 'boat vessel' },
  t: { label: 'Tornado', category: 'weather', keywords: 'twister' },
  u: { label: 'Truck (overlay)', category: 'vehicle' },
  v: { label: 'Van (overlay)', category: 'vehicle' },
  w: { label: 'Flooding', category: 'weather', keywords: 'flood water' },
  x: { label: 'Wreck', category: 'emergency', keywords: 'crash' },
  y: { label: 'Skywarn', category: 'weather', keywords: 'spotter storm' },
  z: { label: 'Shelter', category: 'emergency', keywords: 'evacuation' },
} satisfies Readonly<Record<string, SymbolInfo>>;

/** Where a translated name stands: "p" or "a" for the table, then the code. */
type SymbolKey = `p${keyof typeof PRIMARY}` | `a${keyof typeof ALTERNATE}`;

/** One language's name for every symbol. */
export type SymbolNames = Readonly<Record<SymbolKey, string>>;

/** English shows the labels of the tables. */
const SYMBOL_NAMES: Readonly<Partial<Record<LanguageCode, SymbolNames>>> = {
  de,
  es,
  fr,
  it,
  ja,
  'pt-BR': ptBR,
  tr,
  ms,
};

/**
 * Reached when the lookup finds no entry, so callers get a label and a category for any input.
 */
const FALLBACK_SYMBOL: SymbolInfo = { label: 'Unknown symbol', category: 'other' };

/** Primary symbols that can carry an overlay, which makes them the alternate symbol of the same code. */
const OVERLAY_PRIMARY_CODES: ReadonlySet<string> = new Set(['#', '>', 'u', 'v']);

/** The end of a name that says "with overlay", in every language. */
const OVERLAY_TAG = /\s*[(（](?:overlay|オーバーレイ)[)）]$/i;

/**
 * The exact key types would refuse an arbitrary string. This wider view takes any code and makes
 * the compiler ask what happens when there is no entry.
 */
type Table = Readonly<Record<string, SymbolInfo | undefined>>;
const primary: Table = PRIMARY;
const alternate: Table = ALTERNATE;

/**
 * The fallback goes one way only. "\\" with "%" has no alternate entry and gives the primary "DX
 * cluster", but "/" with "z" gives "Unknown symbol", although the alternate table has a shelter
 * there.
 */
export function symbolInfo(table: string, code: string): SymbolInfo {
  return (table === '/' ? undefined : alternate[code]) ?? primary[code] ?? FALLBACK_SYMBOL;
}

/** The name in the current language, with the overlay if there is one. */
export function symbolLabel(table: string, code: string): string {
  // The short name is used with an overlay so that the word doesn't come twice: "S" with "#" goes
  // from "Digipeater (overlay)" to "Digipeater" and then to "Digipeater (S overlay)".
  const overlay = overlayCharacter(table);
  if (overlay === null) return nameOf(table, code);
  return t('symbol.withOverlay', { name: symbolShortLabel(table, code), overlay });
}

/**
 * Tells "/" and "\\" with ">" apart no longer: both are "Car" in English. Use it only where that
 * doesn't matter, or where the overlay is shown in another way.
 */
export function symbolShortLabel(table: string, code: string): string {
  return nameOf(table, code).replace(OVERLAY_TAG, '');
}

/**
 * Null in English, which has no list in SYMBOL_NAMES, and for a code that the table asked for
 * doesn't have. There is no fallback to the other table here; nameOf and symbolInfo see to that.
 */
export function translatedSymbolLabel(table: string, code: string): string | null {
  const names: Readonly<Record<string, string | undefined>> | undefined = SYMBOL_NAMES[getLanguage()];
  return names?.[symbolKey(table, code)] ?? null;
}

/**
 * An overlay shares the key of its alternate symbol: "S" and "\\" with ">" both give "a>". The
 * keys have to match the SymbolKey type, or translations are no longer found.
 */
export function symbolKey(table: string, code: string): string {
  return `${table === '/' ? 'p' : 'a'}${code}`;
}

export function categoryLabel(category: SymbolCategory): string {
  return t(`symbolCategory.${category}`);
}

/** Stations send overlays of any kind, so every single character counts, though only digits and capitals can be chosen. */
export function overlayCharacter(table: string): string | null {
  // An empty or longer string is no overlay and gives null, yet the lookups still read it as the
  // alternate table.
  return table.length === 1 && table !== '/' && table !== '\\' ? table : null;
}

/**
 * Every symbol outside the primary table can, whatever its code. A primary one can only if its
 * alternate namesake means the same, as with the two cars; "/k" is a truck, but "\\k" an SUV.
 */
export function canCarryOverlay(table: string, code: string): boolean {
  return table !== '/' || OVERLAY_PRIMARY_CODES.has(code);
}

/** The table character that gives a symbol this overlay, or none for an empty one. Null when the symbol can't have it. */
export function overlayTableFor(table: string, code: string, overlay: string): string | null {
  if (!canCarryOverlay(table, code)) return null;
  // Removing the overlay brings the four shared symbols back to the primary table, so "S" with "#"
  // gives "/". The others stay alternate: "S" with "k" gives "\\", since "/" would turn the SUV
  // into a truck.
  if (overlay === '') return OVERLAY_PRIMARY_CODES.has(code) ? '/' : '\\';
  // The table character becomes the overlay itself, as in "7" for a car. Small letters and longer
  // strings such as "SS" are refused, not corrected.
  return /^[0-9A-Z]$/.test(overlay) ? overlay : null;
}

/**
 * Primary symbols come first, then the alternate ones, each in the order of its table. Searches
 * and groups keep this order. Entries are new objects at every call, so compare them by table and
 * code.
 */
export function allSymbols(): readonly SymbolEntry[] {
  return [...entriesOf('/', PRIMARY), ...entriesOf('\\', ALTERNATE)];
}

/** Finds part of a name, category or keyword, in English and in the current language. */
export function searchSymbols(query: string): readonly SymbolEntry[] {
  // The query and the text it is compared with must go through the same function, or letters
  // changed on one side would never match the other.
  const wanted = searchable(query.trim());
  const symbols = allSymbols();
  // A blank query finds everything. Any other is looked for as one piece, not word by word: "fire
  // truck" finds the fire truck in English, "truck fire" doesn't.
  return wanted === '' ? symbols : symbols.filter((symbol) => searchable(searchText(symbol)).includes(wanted));
}

/**
 * The groups follow SYMBOL_CATEGORY_ORDER, not how well they match, and those without a symbol are
 * dropped. No match therefore gives an empty array. Searching for "storm" in English gives one
 * group, weather, with three symbols.
 */
export function groupedSymbols(query = ''): readonly SymbolGroup[] {
  const found = searchSymbols(query);
  return SYMBOL_CATEGORY_ORDER.map((category) => ({
    category,
    symbols: found.filter((symbol) => symbol.category === category),
  })).filter((group) => group.symbols.length > 0);
}

/**
 * German has no name for "\\" with "%", so this gives the English label that symbolInfo takes from
 * the primary table.
 */
function nameOf(table: string, code: string): string {
  return translatedSymbolLabel(table, code) ?? symbolInfo(table, code).label;
}

/**
 * Object.entries puts keys that look like whole numbers before all others. "0" is the only such
 * code and already stands first, so the list follows the tables as written.
 */
function entriesOf(table: SymbolEntry['table'], symbols: Readonly<Record<string, SymbolInfo>>): SymbolEntry[] {
  return Object.entries(symbols).map(([code, info]) => ({ ...info, table, code }));
}

/**
 * English label, keywords and category are always included, so English words work in every
 * language. In English there is no translation, and an empty string takes its place.
 */
function searchText({ table, code, category, label, keywords = '' }: SymbolEntry): string {
  const translated = translatedSymbolLabel(table, code) ?? '';
  return [translated, categoryLabel(category), label, keywords, CATEGORY_LABELS[category]].join(' ');
}

/** Turkish has an "i" without a dot, and its "İ" in small letters is no plain "i". */
function searchable(text: string): string {
  // "İ" becomes "i" and a combining dot, which is removed; "I" becomes a plain "i", so "ı" has to
  // follow. That way "İTFAİYE ARACI" and "itfaiye aracı" both end as "itfaiye araci". The result
  // is for comparing only, never for display.
  return text.toLowerCase().replaceAll('\u0307', '').replaceAll('ı', 'i');
}
