export type ModemMode = 'vhf1200' | 'hf300';

/** A carrier or sideband radio is fed with one of two tones; AX.25 sends a 0 as a change between them. */
export interface Tones {
  readonly baud: number;
  readonly mark: number;
  readonly space: number;
}

export const TONES: Readonly<Record<ModemMode, Tones>> = {
  vhf1200: { baud: 1200, mark: 1200, space: 2200 },
  hf300: { baud: 300, mark: 1600, space: 1800 },
};
