import type { SoundMemory } from './sound-memory';
import { type SstvMode, type SstvSegment, SYNC_HZ, scanMs } from './sstv-mode';
import { OFFSETS, SAMPLES_PER_MS, type ToneHistory } from './tone-history';
import { detuning, findPulse, powersOf, type TonePulse } from './tone-pulse';

/** Where the sync pulse lies in a scan, and how long it is, in samples. */
export function pulseIn({ layouts }: SstvMode): { readonly offset: number; readonly length: number } {
  let offset = 0;
  for (const [kind, ms] of layouts[0]!) {
    if (kind === 'sync') return { offset: offset * SAMPLES_PER_MS, length: Math.floor(ms * SAMPLES_PER_MS) };
    offset += ms;
  }
  throw new Error('A mode without a sync pulse can not be received');
}

/** A picture whose header nobody has heard. */
interface HeadlessPicture {
  readonly mode: SstvMode;
  /** The number of the sample at which the first known scan begins. */
  readonly firstScanAt: number;
  readonly mistuneHz: number;
}

/** Fewer pulses, or a shorter stretch of them, may come about by chance. */
const LEAST_PULSES = 8;
const LEAST_MS = 3000;
/** How much stronger sync pulses are than the rest of their scan, as a share of the sound. */
const LEAST_CONTRAST = 0.12;
/** The rest of the scan is never like a sync pulse. */
const MOST_ELSEWHERE = 0.35;
/** How far off the common rhythm a pulse is heard at most, on the average, in samples. Speech and packets have none. */
const MOST_RAGGED = 6;
/** So many of them have to be there. */
const LEAST_PRESENT = 0.75;
/** Two times or seven times the distance of the pulses suits them as well, but never better. */
const ABOUT_EQUAL = 0.8;
/**
 * Noise may still hide that shorter rhythm, or no mode here has it. Then there are pulses between those of the longer one,
 * which divide its scans into so many parts, and are heard with more than this share of the contrast. Black reaches two
 * fifths of it where the radio is 100 Hz off tune, and more beyond. So thirds don't count: there the dark margins of a
 * picture meet, between its three colours.
 */
const PARTS = [2, 5, 7];
const MOST_BETWEEN = 0.45;

/** Sync pulses that come again and again in the time of a mode. Times are in milliseconds. */
interface Rhythm {
  readonly mode: SstvMode;
  readonly period: number;
  readonly pulses: number;
  /** The end of the last one. */
  readonly lastAt: number;
  readonly contrast: number;
  /** What is stronger is more like its pulses than like the rest of its scans. */
  readonly middle: number;
}

/** Recognises a picture by the distance of its sync pulses. Nothing before `since`, in milliseconds, is listened to. */
export function findHeadless(
  history: ToneHistory,
  memory: SoundMemory,
  modes: readonly SstvMode[],
  since: number,
): HeadlessPicture | null {
  const rhythms = modes.flatMap((mode) => rhythmOf(history, mode, since) ?? []);
  const best = Math.max(...rhythms.map(({ contrast }) => contrast));
  const [found] = rhythms
    .filter(({ contrast }) => contrast >= ABOUT_EQUAL * best)
    .sort((one, other) => one.period - other.period);
  return found ? measured(found, pulsesBefore(history, found, since), memory) : null;
}

function rhythmOf(history: ToneHistory, mode: SstvMode, since: number): Rhythm | null {
  const period = scanMs(mode.layouts[0]!);
  const pulses = Math.max(LEAST_PULSES, Math.ceil(LEAST_MS / period));
  if (history.now - since < (pulses + 1) * period) return null;
  const likenessAt = (ms: number) => {
    let likeness = 0;
    for (let pulse = 0; pulse < pulses; pulse++) {
      likeness += history.syncBefore(Math.round(ms - pulse * period)) / pulses;
    }
    return likeness;
  };
  let [sum, best, lastAt] = [0, 0, 0];
  for (let back = 0; back < period; back++) {
    const likeness = likenessAt(history.now - back);
    sum += likeness;
    if (likeness > best) [best, lastAt] = [likeness, history.now - back];
  }
  const elsewhere = sum / Math.ceil(period);
  const contrast = best - elsewhere;
  if (contrast < LEAST_CONTRAST || elsewhere > MOST_ELSEWHERE * best) return null;
  const between = (parts: number) =>
    mean(Array.from({ length: parts - 1 }, (_, i) => likenessAt(lastAt - ((i + 1) * period) / parts)));
  if (PARTS.some((parts) => between(parts) - elsewhere > MOST_BETWEEN * contrast)) return null;
  let present = 0;
  for (let pulse = 0; pulse < pulses; pulse++) if (isPulse(history, lastAt - pulse * period, best / 2)) present++;
  return present < LEAST_PRESENT * pulses
    ? null
    : { mode, period, pulses, lastAt, contrast, middle: (best + elsewhere) / 2 };
}

/** The clocks of sender and receiver may differ by a millisecond after some pulses. */
function isPulse(history: ToneHistory, ms: number, least: number): boolean {
  return [-1, 0, 1].some((aside) => history.syncBefore(Math.round(ms) + aside) > least);
}

/** How many pulses came before the last one: much of the picture was there before it was recognised. */
function pulsesBefore(history: ToneHistory, { period, lastAt, middle }: Rhythm, since: number): number {
  let before = 0;
  for (let back = 1; back - before <= 3 && lastAt - back * period > since; back++) {
    if (isPulse(history, lastAt - back * period, middle)) before = back;
  }
  return before;
}

function measured(
  { mode, period, pulses, lastAt }: Rhythm,
  before: number,
  memory: SoundMemory,
): HeadlessPicture | null {
  const { offset, length } = pulseIn(mode);
  const scan = period * SAMPLES_PER_MS;
  const expected = lastAt * SAMPLES_PER_MS - length;
  const places = (last: number) => Array.from({ length: pulses }, (_, i) => last - i * scan) as [number, ...number[]];
  const [{ at, hz }] = OFFSETS.map((offset) => {
    const hz = SYNC_HZ + offset;
    return { ...findPulse(memory, places(expected), length, length, hz), hz };
  }).sort((one, other) => other.share - one.share) as [TonePulse & { readonly hz: number }];
  const syncHz = hz + detuning(memory, places(at), length, hz, Math.floor(length / 4));
  if (raggedness(memory, places(at), length, syncHz) > MOST_RAGGED) return null;
  const mistuneHz = syncHz - SYNC_HZ;
  const lastScanAt = at - offset;
  const firstScanAt = lastScanAt - before * scan;
  const isSecond = mode.layouts.length === 2 && beginsWithSecond(mode, firstScanAt, before, mistuneHz, memory);
  return { mode, firstScanAt: isSecond ? firstScanAt + scan : firstScanAt, mistuneHz };
}

/** How far off their common rhythm the pulses are, on the average. */
function raggedness(memory: SoundMemory, places: readonly number[], length: number, hz: number): number {
  const offsets = places.map((place) => findPulse(memory, [place], 6 * MOST_RAGGED, length, hz).at - place);
  const common = mean(offsets);
  return mean(offsets.map((offset) => Math.abs(offset - common)));
}

function mean(values: readonly number[]): number {
  return values.reduce((sum, value) => sum + value, 0) / values.length;
}

/** Where two layouts take turns, their separators have different tones. */
function beginsWithSecond(
  { layouts }: SstvMode,
  firstScanAt: number,
  scans: number,
  mistuneHz: number,
  memory: SoundMemory,
): boolean {
  const [first, second] = layouts as readonly [readonly SstvSegment[], readonly SstvSegment[]];
  const scan = scanMs(first) * SAMPLES_PER_MS;
  let balance = 0;
  let at = firstScanAt;
  first.forEach((segment, i) => {
    const other = second[i]!;
    const length = segment[1] * SAMPLES_PER_MS;
    if (segment[0] === 'tone' && other[0] === 'tone' && segment[2] !== other[2]) {
      for (let number = 0; number < scans; number++) {
        const tones = [segment[2] + mistuneHz, other[2] + mistuneHz];
        const [ofFirst = 0, ofSecond = 0] = powersOf(memory, at + number * scan, Math.floor(length), tones);
        balance += number % 2 === 0 ? ofFirst - ofSecond : ofSecond - ofFirst;
      }
    }
    at += length;
  });
  return balance < 0;
}
