import type { Callsign } from './callsign';

/** One packet as sent or heard. */
export interface Frame {
  readonly source: Callsign;
  readonly destination: Callsign;
  /** The digipeaters in order, each marked once it has repeated the frame. */
  readonly path: readonly Callsign[];
  /** A byte string: each character stands for one byte. */
  readonly payload: string;
  /** The frame's TNC2 line; one that came as text keeps what the internet added to its path. */
  readonly raw: string;
  /** The AX.25 protocol id of a frame that is not APRS; absent for 0xF0. */
  readonly pid?: number;
}

/** What every reader answers that can fail. */
export type ParseResult<T> = { readonly ok: true; readonly value: T } | ParseFailure;

export interface ParseFailure {
  readonly ok: false;
  /** English, shown to users as it stands. */
  readonly error: string;
  /** The input as text. */
  readonly raw: string;
}

export function wasDigipeated(frame: Frame): boolean {
  return frame.path.some((hop) => hop.used);
}

export function digipeatersUsed(frame: Frame): Callsign[] {
  return frame.path.filter((hop) => hop.used);
}
