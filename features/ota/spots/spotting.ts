export type SpotProgramId = 'POTA' | 'SOTA' | 'WWFF' | 'SIOTA';
/** The gateways to the spotting sites, by their ids in the service directory. */
export type SpotService = 'apspot' | 'aprs2sota';

export interface SpotProgram {
  readonly id: SpotProgramId;
  readonly label: string;
  readonly service: SpotService;
  readonly example: string;
}

export const SPOT_PROGRAMS: readonly SpotProgram[] = [
  { id: 'POTA', label: 'POTA', service: 'apspot', example: 'US-0050' },
  { id: 'SOTA', label: 'SOTA', service: 'aprs2sota', example: 'W4G/HC-001' },
  { id: 'WWFF', label: 'WWFF', service: 'apspot', example: 'KFF-0050' },
  { id: 'SIOTA', label: 'SiOTA', service: 'apspot', example: 'VK-ABC1' },
];

/** What the user has filled in. */
export interface SpotForm {
  readonly program: SpotProgramId;
  readonly reference: string;
  /** In MHz. */
  readonly frequency: string;
  readonly mode: string;
  readonly comment: string;
  /** Another callsign to be spotted under; empty for none. */
  readonly spotAs: string;
  readonly qrt?: boolean;
  readonly test?: boolean;
}

/** A spot as a command of its gateway. */
export interface WireSpot {
  readonly service: SpotService;
  readonly command: 'spot';
  readonly values: Readonly<Record<string, string>>;
}

export function asSpotProgram(id: string): SpotProgramId | null {
  return SPOT_PROGRAMS.find((program) => program.id === id.toUpperCase())?.id ?? null;
}

export function serviceFor(program: string): SpotService {
  return program === 'SOTA' ? 'aprs2sota' : 'apspot';
}

export function programLabel(id: string): string {
  return SPOT_PROGRAMS.find((program) => program.id === id)?.label ?? id;
}

const MODES = ['SSB', 'CW', 'FM', 'AM', 'FT8', 'FT4', 'DATA'] as const;
const SOTA_MODES = [...MODES, 'DV'] as const;

export function modesFor(program: string): readonly string[] {
  return program === 'SOTA' ? SOTA_MODES : MODES;
}

// ---- What the user types.

/** References typed without their hyphen. */
const UNHYPHENATED: ReadonlyMap<string, RegExp> = new Map([
  ['POTA', /^([A-Z]{1,3}|[A-Z0-9]{2})(\d{4,5})$/],
  ['WWFF', /^([A-Z0-9]{1,4}FF)(\d{4})$/],
]);

const REFERENCES: ReadonlyMap<string, RegExp> = new Map([
  ['POTA', /^[A-Z0-9]{1,4}-\d{4,5}$/],
  ['SOTA', /^[A-Z0-9]{1,4}\/[A-Z]{2}-\d{3}$/],
  ['WWFF', /^[A-Z0-9]{1,4}FF-\d{4}$/],
]);

export function normalizeReference(program: string, typed: string): string {
  const reference = typed.toUpperCase().replace(/\s/g, '');
  const [, area, number] = UNHYPHENATED.get(program)?.exec(reference) ?? [];
  return area === undefined ? reference : `${area}-${number}`;
}

export function referenceLooksRight(program: string, reference: string): boolean {
  return reference !== '' && (REFERENCES.get(program)?.test(reference) ?? true);
}

const KHZ_FROM = 1000;
/** In MHz: the numbers from a thousand up that aren't kilohertz. */
const MICROWAVE_BANDS = [
  [1240, 1300],
  [2300, 2450],
  [3300, 3499],
  [5650, 5925],
  [10_000, 10_500],
  [24_000, 24_250],
] as const;
/** The 30 m band in kilohertz lies inside the 10 GHz band in megahertz, and far more people are on it. */
const THIRTY_METRES = [10_100, 10_150] as const;

/** A typed frequency in MHz, or null where it is none. */
export function normalizeFrequency(typed: string): string | null {
  const text = typed.trim().replace(',', '.');
  const value = Number(text);
  if (!/^\d{1,7}(?:\.\d{1,5})?$/.test(text) || value <= 0) return null;
  const lies = ([low, high]: readonly [number, number]) => value >= low && value <= high;
  const isMhz = value < KHZ_FROM || (MICROWAVE_BANDS.some(lies) && !lies(THIRTY_METRES));
  return isMhz ? text : megahertz(value);
}

/** Gateways list frequencies in kilohertz or megahertz, as they were spotted. */
export function listFrequency(listed: string): string {
  const value = Number(listed);
  return value >= KHZ_FROM ? megahertz(value) : listed;
}

function megahertz(khz: number): string {
  return (khz / 1000).toFixed(4).replace(/0$/, '');
}

// ---- What goes out.

/** Modes that the gateways take as data, with their name among the words of the comment. */
export const DATA_MODES: readonly string[] = ['FT8', 'FT4'];

export function wireSpot(form: SpotForm): WireSpot {
  const { program, reference, frequency, comment, spotAs, qrt = false, test = false } = form;
  const service = serviceFor(program);
  const isData = DATA_MODES.includes(form.mode);
  const words = [isData && form.mode, qrt ? 'QRT' : comment.trim(), test && 'APTEST'].filter(Boolean).join(' ');
  const spot = { reference, frequency, mode: isData ? 'DATA' : form.mode };
  if (service === 'aprs2sota') {
    return { service, command: 'spot', values: { ...spot, callsign: spotAs.trim().toUpperCase(), comment: words } };
  }
  // This gateway refuses a spot that says nothing.
  return { service, command: 'spot', values: { activity: program, ...spot, comment: words || 'CQ' } };
}
