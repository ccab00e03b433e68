import type { LatLon } from '../../foundation/great-circle';
import type { LanguageCode } from '../../i18n/catalog';
import { parseDecimal } from '../beacon/typed-numbers';
import { parseGrid } from '../grid/maidenhead';

/** What a text says about a place. */
export type PlaceReading =
  | { readonly kind: 'empty' }
  /** A locator means the middle of its square, which is up to so far away; coordinates mean a point. */
  | { readonly kind: 'place'; readonly place: LatLon; readonly withinKm: number | null }
  /** Perhaps that of a town. */
  | { readonly kind: 'name'; readonly name: string }
  /** The axis is the one whose number can't be. */
  | { readonly kind: 'unreadable'; readonly axis: Axis | null };

/** A page that was pasted by mistake would take hours to read as coordinates. */
const LONGEST_PLACE = 100;

type Axis = 'latitude' | 'longitude';

interface Angle {
  readonly degrees: number;
  /** Null where no letter tells it. */
  readonly axis: Axis | null;
}

const HEMISPHERES: Readonly<Record<string, { readonly axis: Axis; readonly sign: 1 | -1 }>> = {
  N: { axis: 'latitude', sign: 1 },
  S: { axis: 'latitude', sign: -1 },
  E: { axis: 'longitude', sign: 1 },
  W: { axis: 'longitude', sign: -1 },
};

/** East for people who write in German, and west in the languages of the Romans. */
const LETTER_O: Readonly<Partial<Record<LanguageCode, string>>> = { de: 'E', es: 'W', fr: 'W', it: 'W', 'pt-BR': 'W' };

/** Reads a place as people write it: "JO40ic", "50.1109, 8.6821", "50° 6.65' N, 8° 40.93' E". */
export function readPlace(typed: string, language: LanguageCode = 'en'): PlaceReading {
  const text = plain(typed).replace(/(?<=[\d°'"]\s*)O/g, LETTER_O[language] ?? 'O');
  if (text === '') return { kind: 'empty' };
  const square = parseGrid(text);
  if (square && square.precision >= 4) {
    const { latitude, longitude, uncertaintyKm } = square;
    return { kind: 'place', place: { latitude, longitude }, withinKm: uncertaintyKm };
  }
  if (!/\d/.test(text)) return { kind: 'name', name: typed.normalize('NFKC').trim() };
  return (text.length <= LONGEST_PLACE && readPair(text)) || { kind: 'unreadable', axis: null };
}

/**
 * One writing for what keyboards, phones and web pages write in several ways. The wide letters of an input method come
 * last: what makes them plain would take the signs of degrees and minutes apart.
 */
function plain(typed: string): string {
  return typed
    .toUpperCase()
    .replace(/[−–]/g, '-')
    .replace(/[º˚]/g, '°')
    .replace(/["”″]|''|’’|′′/g, '"')
    .replace(/[’′´`]/g, "'")
    .normalize('NFKC')
    .replace(/[()]/g, '')
    .trim();
}

/** Between two coordinates stands a blank, a comma, or only the letter of one of them. */
const BETWEEN = /[\s,;/、]+|(?<=[\d°'"]\s?[NSEW])(?=\d)|(?<=[\d°'"])(?=[NSEW]\s*\d)/g;

function readPair(text: string): PlaceReading | null {
  // The comma of "48,137" belongs to a number whose fellow is yet to come.
  if (/^[+-]?\d+,\d+$/.test(text)) return null;
  for (const { index, 0: gap } of text.matchAll(BETWEEN)) {
    const halves = [text.slice(0, index), text.slice(index + gap.length)] as const;
    const [first, second] = [readAngle(halves[0]), readAngle(halves[1])];
    // Blanks also stand between degrees and minutes, which the other half then has as well.
    if (!first || !second || partsOf(halves[0]).length !== partsOf(halves[1]).length) continue;
    const isTurned = first.axis === 'longitude' || second.axis === 'latitude';
    const [north, east] = isTurned ? [second, first] : [first, second];
    if (north.axis === 'longitude' || east.axis === 'latitude') return null;
    if (Math.abs(north.degrees) > 90) return { kind: 'unreadable', axis: 'latitude' };
    if (Math.abs(east.degrees) > 180) return { kind: 'unreadable', axis: 'longitude' };
    return { kind: 'place', place: { latitude: north.degrees, longitude: east.degrees }, withinKm: null };
  }
  return null;
}

/** Degrees, or degrees and minutes, or degrees, minutes and seconds, with a sign or the letter of a hemisphere. */
function readAngle(text: string): Angle | null {
  const [, before = '', size = '', after = ''] = /^([NSEW]?)\s*(.*?)\s*([NSEW]?)$/.exec(text) ?? [];
  const letter = before || after;
  const isSigned = /^[+-]/.test(size);
  if ((before && after) || (letter && isSigned)) return null;

  const numbers = partsOf(size).map(parseDecimal);
  const [degrees = null, minutes = 0, seconds = 0, ...more] = numbers;
  if (degrees === null || minutes === null || seconds === null || more.length > 0) return null;
  if (!numbers.slice(0, -1).every(Number.isInteger) || !isSixtieth(minutes) || !isSixtieth(seconds)) return null;

  const hemisphere = HEMISPHERES[letter];
  const sign = hemisphere?.sign ?? (size.startsWith('-') ? -1 : 1);
  const value = sign * (Math.abs(degrees) + minutes / 60 + seconds / 3600);
  return { degrees: value === 0 ? 0 : value, axis: hemisphere?.axis ?? null };
}

function partsOf(angle: string): readonly string[] {
  return angle.split(/[\s°'":NSEW]+/).filter((part) => part !== '');
}

function isSixtieth(part: number): boolean {
  return part >= 0 && part < 60;
}
