import { isRecord } from '../../foundation/json';
import { isFiniteNumber } from '../../foundation/state/stored-values';
import { timeOfDay } from '../../foundation/time/timing';

/** Words per minute, hertz and decibels of everything that can be set for sending and reading Morse. */
export const CW_MIN_WPM = 5;
export const CW_MAX_WPM = 60;
export const CW_DEFAULT_WPM = 20;
export const CW_MIN_PITCH = 400;
export const CW_MAX_PITCH = 1200;
export const CW_DEFAULT_PITCH = 700;
export const CW_LISTEN_LOW = 300;
export const CW_LISTEN_HIGH = 2500;
/** Half the width of the band that is read around a held pitch. */
export const CW_LISTEN_WINDOW = 100;
/** How far the tone that holds the VOX open may lie below the Morse tone. */
const VOX_HOLD_LEVELS_DB: readonly number[] = [-30, -26, -20, -16, -12, -8];
export const VOX_HOLD_DEFAULT_DB = -20;
/** The buttons under the send box. */
export const CW_PROSIGNS: readonly string[] = ['<AR>', '<SK>', '<BT>', '<KN>', '<BK>'];

export function asWpm(value: unknown, fallback = CW_DEFAULT_WPM): number {
  return isFiniteNumber(value) ? held(Math.round(value), CW_MIN_WPM, CW_MAX_WPM) : fallback;
}

/** The overall speed with longer gaps; 0 stands for none. */
export function asSpacingWpm(value: unknown): number {
  return isFiniteNumber(value) && value > 0 ? asWpm(value) : 0;
}

/** Gaps can only make a text slower. */
export function effectiveSpacing(wpm: number, spacingWpm: number): number {
  return spacingWpm > 0 && spacingWpm < wpm ? spacingWpm : 0;
}

export function asPitch(value: unknown): number {
  return isFiniteNumber(value) ? held(toTen(value), CW_MIN_PITCH, CW_MAX_PITCH) : CW_DEFAULT_PITCH;
}

const HIGHEST_LISTEN_PITCH = CW_LISTEN_HIGH - CW_LISTEN_WINDOW;

/** 0 stands for the whole band. */
export function asListenPitch(value: unknown): number {
  return isFiniteNumber(value) && value > 0 ? held(toTen(value), CW_MIN_PITCH, HIGHEST_LISTEN_PITCH) : 0;
}

export function listenBand(pitchHz: number): { readonly minHz: number; readonly maxHz: number } {
  return pitchHz > 0
    ? { minHz: pitchHz - CW_LISTEN_WINDOW, maxHz: pitchHz + CW_LISTEN_WINDOW }
    : { minHz: CW_LISTEN_LOW, maxHz: CW_LISTEN_HIGH };
}

export function asVoxHoldDb(value: unknown): number {
  return VOX_HOLD_LEVELS_DB.find((level) => level === value) ?? VOX_HOLD_DEFAULT_DB;
}

/** The loudness of the hold tone as a share of the Morse tone's. */
export function voxHoldShare(decibels: number): number {
  return 10 ** (decibels / 20);
}

/** The next louder or softer level, or null past either end. */
export function stepVoxHold(current: number, step: -1 | 1): number | null {
  return VOX_HOLD_LEVELS_DB[VOX_HOLD_LEVELS_DB.indexOf(asVoxHoldDb(current)) + step] ?? null;
}

function toTen(value: number): number {
  return Math.round(value / 10) * 10;
}

function held(value: number, lowest: number, highest: number): number {
  return Math.min(highest, Math.max(lowest, value));
}

// Macros

/** A button of the send box. "{MYCALL}" and "{CALL}" in it are filled when it is shown and sent. */
export interface CwMacro {
  readonly id: string;
  readonly label: string;
  readonly text: string;
}

export const CW_MAX_MACROS = 12;
export const CW_MACRO_LABEL_LENGTH = 24;
export const CW_MACRO_TEXT_LENGTH = 200;

export const DEFAULT_CW_MACROS: readonly CwMacro[] = [
  { id: 'cq', label: 'CQ', text: 'CQ CQ CQ DE {MYCALL} {MYCALL} K' },
  { id: 'answer', label: '{CALL} DE {MYCALL}', text: '{CALL} DE {MYCALL} {MYCALL} K' },
  { id: 'report', label: 'RST 599', text: '{CALL} DE {MYCALL} TNX FER CALL UR RST 599 599 <BK>' },
  { id: '73', label: '73', text: '{CALL} DE {MYCALL} TNX 73 <SK>' },
  { id: 'qrz', label: 'QRZ?', text: 'QRZ? DE {MYCALL} K' },
  { id: 'de', label: 'DE', text: 'DE {MYCALL}' },
];

/** An empty list stays empty: the operator may have deleted every macro. */
export function asCwMacros(stored: unknown): readonly CwMacro[] {
  if (!Array.isArray(stored)) return DEFAULT_CW_MACROS;
  const macros = new Map<string, CwMacro>();
  for (const entry of stored) {
    if (macros.size === CW_MAX_MACROS) break;
    if (!isRecord(entry)) continue;
    const { id, label, text } = entry;
    if (typeof id !== 'string' || id === '' || macros.has(id)) continue;
    if (typeof label !== 'string' || typeof text !== 'string') continue;
    macros.set(id, {
      id,
      label: label.slice(0, CW_MACRO_LABEL_LENGTH),
      text: text.slice(0, CW_MACRO_TEXT_LENGTH),
    });
  }
  return [...macros.values()];
}

export function fillMacro(text: string, calls: { readonly mycall: string; readonly call: string }): string {
  return text
    .replace(/\{MYCALL\}/gi, () => calls.mycall.trim().toUpperCase())
    .replace(/\{CALL\}/gi, () => calls.call.trim().toUpperCase())
    .replace(/\s+/g, ' ')
    .trim();
}

export function newMacroId(macros: readonly CwMacro[], now = timeOfDay()): string {
  const taken = new Set(macros.map((macro) => macro.id));
  let id = `m${now.toString(36)}`;
  while (taken.has(id)) id += 'x';
  return id;
}
