/** One of the regions into which the volunteers of APRS-IS group their servers. */
export interface AprsIsRegion {
  /**
   * Has to match the first entry of a row in COUNTRIES_BY_REGION, or the countries of that row
   * fall back to North America.
   */
  readonly id: string;
  /** Answers with another server of the region at every look-up. */
  readonly host: string;
  readonly label: string;
}

/**
 * Has a name of its own because it is also the default host and the answer for countries without a
 * row.
 */
const NORTH_AMERICA: AprsIsRegion = { id: 'noam', host: 'noam.aprs2.net', label: 'North America' };

export const APRS_IS_REGIONS: readonly AprsIsRegion[] = [
  NORTH_AMERICA,
  { id: 'soam', host: 'soam.aprs2.net', label: 'South America' },
  { id: 'euro', host: 'euro.aprs2.net', label: 'Europe & Africa' },
  { id: 'asia', host: 'asia.aprs2.net', label: 'Asia' },
  { id: 'aunz', host: 'aunz.aprs2.net', label: 'Oceania' },
];

export const DEFAULT_APRS_IS_HOST = NORTH_AMERICA.host;
export const DEFAULT_APRS_IS_PORT = 14580;

/**
 * One host, told apart by port. Just `filtered` follows DEFAULT_APRS_IS_PORT.
 */
export const APRS_IS_SERVERS = {
  filtered: { host: NORTH_AMERICA.host, port: DEFAULT_APRS_IS_PORT },
  full: { host: NORTH_AMERICA.host, port: 10152 },
  submit: { host: NORTH_AMERICA.host, port: 8080 },
} as const;

/** By region, the countries (ISO 3166) outside North America. */
const COUNTRIES_BY_REGION = [
  ['soam', 'AR BO BR CL CO EC FK GF GY PE PY SR UY VE'],
  [
    'euro',
    'AD AL AM AT AX AZ BA BE BG BY CH CY CZ DE DK EE ES FI FO FR GB GG GI GR HR HU IE IM IS IT JE LI LT LU LV MC MD ME MK MT NL NO PL PT RO RS RU SE SI SJ SK SM TR UA VA XK AO BF BI BJ BW CD CF CG CI CM CV DJ DZ EG EH ER ET GA GH GM GN GQ GW KE KM LR LS LY MA MG ML MR MU MW MZ NA NE NG RE RW SC SD SH SL SN SO SS ST SZ TD TG TN TZ UG YT ZA ZM ZW',
  ],
  [
    'asia',
    'AE AF BD BH BN BT CN GE HK ID IL IN IQ IR JO JP KG KH KP KR KW KZ LA LB LK MM MN MO MV MY NP OM PH PK PS QA SA SG SY TH TJ TL TM TW UZ VN YE',
  ],
  ['aunz', 'AS AU CC CK CX FJ FM GU KI MH MP NC NF NR NU NZ PF PG PN PW SB TK TO TV VU WF WS'],
] as const;

/**
 * Turns each row into pairs, such as BR with soam and JP with asia. A country listed in two rows
 * would get the region of the later one.
 */
const REGION_BY_COUNTRY = new Map(
  COUNTRIES_BY_REGION.flatMap(([region, countries]) => countries.split(' ').map((country) => [country, region])),
);

/**
 * Never fails: " br " gives South America, while null, "US" and unknown codes give North America.
 */
export function aprsIsRegionForCountry(country: string | null): AprsIsRegion {
  const id = REGION_BY_COUNTRY.get((country ?? '').trim().toUpperCase());
  return APRS_IS_REGIONS.find((region) => region.id === id) ?? NORTH_AMERICA;
}

/**
 * Unlike the look-up by country this has no fallback: "EURO.aprs2.net" finds its region, but a
 * host that isn't in the list, such as a single server's own name, gives null.
 */
export function regionForHost(host: string): AprsIsRegion | null {
  const name = host.trim().toLowerCase();
  return APRS_IS_REGIONS.find((region) => region.host === name) ?? null;
}
