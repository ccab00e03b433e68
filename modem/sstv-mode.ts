/**
 * The timing of one mode of slow-scan television. The modem knows none by itself: it is given a table of them, so decoder,
 * encoder and screens can't disagree.
 */
export interface SstvMode {
  /** As shown and stored. */
  readonly name: string;
  /** The code of the header that a transmission begins with. */
  readonly vis: number;
  readonly width: number;
  readonly height: number;
  /** Two where one set of colour differences serves two lines. */
  readonly linesPerScan: 1 | 2;
  readonly colour: 'yuv' | 'rgb';
  /** A sync pulse before the first scan. */
  readonly leadInMs?: number;
  /** What one scan consists of. With two layouts the scans take turns. */
  readonly layouts: readonly (readonly SstvSegment[])[];
}

/** Milliseconds; a tone has its frequency in hertz behind them, a line of pixels its channel. */
export type SstvSegment =
  readonly ['sync', number] | readonly ['tone', number, number] | readonly ['pixels', number, SstvChannel];

/** "Y2" is the brightness of a scan's second line; "U" is the blue difference, "V" the red one. */
export type SstvChannel = 'R' | 'G' | 'B' | 'Y' | 'Y2' | 'U' | 'V';

export const SYNC_HZ = 1200;
export const BLACK_HZ = 1500;
export const WHITE_HZ = 2300;

export function scanMs(layout: readonly SstvSegment[]): number {
  return layout.reduce((sum, [, ms]) => sum + ms, 0);
}

export function scansOf({ height, linesPerScan }: SstvMode): number {
  return height / linesPerScan;
}

/** The lines, counted from the top, whose colours one scan carries: neighbours share the colour differences. */
export function linesSharingColour({ layouts, linesPerScan }: SstvMode, scan: number): readonly [number, number] {
  if (linesPerScan === 2) return [2 * scan, 2 * scan + 1];
  return layouts.length === 2 ? [scan & ~1, scan | 1] : [scan, scan];
}
