import { unbuilt } from './unbuilt';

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

export const serviceFor: (program: string) => SpotService = unbuilt;
export const programLabel: (id: string) => string = unbuilt;
export const modesFor: (program: string) => readonly string[] = unbuilt;
export const normalizeReference: (program: string, text: string) => string = unbuilt;
export const referenceLooksRight: (program: string, reference: string) => boolean = unbuilt;
/** A typed frequency in MHz, or null where it is none. */
export const normalizeFrequency: (text: string) => string | null = unbuilt;
export const wireSpot: (form: SpotForm) => WireSpot = unbuilt;
