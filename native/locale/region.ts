/** The region that a language tag names; null where it names none, and for a text that is no tag. */
export function regionOfTag(tag: string): string | null {
  try {
    return new Intl.Locale(tag).region ?? null;
  } catch {
    return null;
  }
}

/** Where somebody is, as far as their languages and their clock tell. */
export function regionOf(languages: readonly string[]): string | null {
  const named = languages.map(regionOfTag).find((region) => region !== null) ?? null;
  // All over the world people who want English get that of the United States: their clock knows better.
  const isTelling = named !== null && !(named === 'US' && languages.every(isEnglish));
  return isTelling ? named : (regionOfClock() ?? named);
}

function isEnglish(tag: string): boolean {
  return /^en\b/i.test(tag);
}

/** Newer engines have a function in place of the property; the types know neither yet. */
type LocaleWithZones = Intl.Locale & { readonly timeZones?: readonly string[]; getTimeZones?(): readonly string[] };

/** The regions with clocks such as "Europe/…". To ask about all regions of the world would hold up every start. */
const REGIONS_OF_CLOCKS: ReadonlyMap<string, string> = new Map([
  [
    'Africa',
    'AO BF BI BJ BW CD CF CG CI CM DJ DZ EG EH ER ES ET GA GH GM GN GQ GW KE LR LS LY MA ML MR MW MZ NA NE NG RW SD ' +
      'SL SN SO SS ST SZ TD TG TN TZ UG ZA ZM ZW',
  ],
  [
    'America',
    'US CA BR MX AG AI AR AW BB BL BO BQ BS BZ CL CO CR CU CW DM DO EC GD GF GL GP GT GY HN HT JM KN KY LC MF MQ MS ' +
      'NI PA PE PM PR PY SR SV SX TC TT UY VC VE VG VI',
  ],
  [
    'Asia',
    'JP AE AF AM AZ BD BH BN BT CN CY GE HK ID IL IN IQ IR JO KG KH KP KR KW KZ LA LB LK MM MN MO MY NP OM PH PK PS ' +
      'QA RU SA SG SY TH TJ TL TM TW UZ VN YE',
  ],
  ['Atlantic', 'BM CV ES FK FO GS IS PT SH'],
  ['Australia', 'AU'],
  [
    'Europe',
    'DE GB FR IT ES AD AL AT AX BA BE BG BY CH CZ DK EE FI GG GI GR HR HU IE IM JE LI LT LU LV MC MD ME MK MT NL NO ' +
      'PL PT RO RS RU SE SI SK SM TR UA VA',
  ],
  ['Indian', 'CC CX IO KM MG MU MV RE SC TF YT'],
  ['Pacific', 'US NZ AS CK CL EC FJ FM GU KI MH MP NC NF NR NU PF PG PN PW SB TK TO TV UM VU WF WS'],
]);

function regionOfClock(): string | null {
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions();
  const candidates = REGIONS_OF_CLOCKS.get(timeZone.split('/', 1)[0] ?? '')?.split(' ') ?? [];
  return candidates.find((region) => zonesOf(region).includes(timeZone)) ?? null;
}

function zonesOf(region: string): readonly string[] {
  const locale: LocaleWithZones = new Intl.Locale(`und-${region}`);
  return locale.getTimeZones?.() ?? locale.timeZones ?? [];
}
