import { blurIn, readPixels } from './pixel-reader';
import { ScanClock } from './scan-clock';
import type { SoundMemory } from './sound-memory';
import { paintRgb, paintYuv, type RgbPicture } from './sstv-colour';
import type { SstvHeader } from './sstv-header';
import {
  BLACK_HZ,
  linesSharingColour,
  type SstvChannel,
  type SstvMode,
  SYNC_HZ,
  scanMs,
  scansOf,
  WHITE_HZ,
} from './sstv-mode';
import { pulseIn } from './sstv-sync';
import { SAMPLES_PER_MS } from './tone-history';
import { findPulse, powersOf } from './tone-pulse';

export interface ReceptionStart {
  readonly mode: SstvMode;
  /** Null where the sync pulses alone told of it. */
  readonly header: SstvHeader | null;
  /** The number of the sample at which the first scan begins. */
  readonly firstScanAt: number;
  readonly mistuneHz: number;
}

/** How far from its place a pulse is looked for, once the clock of the sender is known. */
const RANGE = 1.5 * SAMPLES_PER_MS;
/** Before that, and after how many pulses it is. */
const FIRST_RANGE = 4 * SAMPLES_PER_MS;
const KNOWN_AFTER = 6;
/** With so many pulses it is certain whether the sender has left out the first one. */
const COMPARED = 3;
/** Fading takes a picture away for some seconds; after these it doesn't come back. */
const LOST_MS = 10_000;
/** Of so many scans in a row most must have a sync pulse where the signal is said to be there. */
const AROUND = 5;
/** So much of the end may be missing from a picture that counts as complete. */
const MISSING_SHARE = 0.03;

/** How far off its place a scan may be, in pixels, or as a part of what its pixels are blurred by. */
const TOLERATED_SHIFT = 0.3;
const TOLERATED_IN_BLUR = 0.05;
/** How many earlier scans are looked at after each new one, and how many are read again at most. */
const LOOKED_AT = 24;
const READ_AGAIN = 3;

const NOISE_TONES = [1900, 2100, 2300];
const NEUTRAL = 128;

type Channels = Partial<Record<SstvChannel, Float32Array>>;

/** One picture as it comes in, scan by scan. */
export class SstvReception {
  readonly start: ReceptionStart;
  /** Black where nothing has come yet. */
  readonly picture: RgbPicture;
  scansDone = 0;
  /** The last scan around which the signal was there. */
  private lastPresent = -1;
  private readonly present: boolean[] = [];
  private readonly memory: SoundMemory;
  private clock: ScanClock;
  /** From which scans on the picture came earlier or later than before, and by how many samples. */
  private readonly jumps: { readonly scan: number; readonly by: number }[] = [];
  private readonly periodMs: number;
  private readonly pulse: { readonly offset: number; readonly length: number };
  private readonly scans: { channels: Channels; readAt: number }[] = [];
  private pulsesFound = 0;
  private signalPower = 0;
  private noisePower = 0;
  private nextToCheck = 0;

  constructor(start: ReceptionStart, memory: SoundMemory) {
    const { mode, firstScanAt } = start;
    this.start = start;
    this.memory = memory;
    this.picture = { width: mode.width, height: mode.height, pixels: new Uint8Array(mode.width * mode.height * 3) };
    this.periodMs = scanMs(mode.layouts[0]!);
    this.pulse = pulseIn(mode);
    this.clock = this.clockFrom(firstScanAt);
  }

  get linesDone(): number {
    return this.scansDone * this.start.mode.linesPerScan;
  }

  /** The lines up to which the signal was there. */
  get linesHeard(): number {
    return (this.lastPresent + 1) * this.start.mode.linesPerScan;
  }

  get isComplete(): boolean {
    const scans = scansOf(this.start.mode);
    return this.scansDone === scans && scans - 1 - this.lastPresent <= Math.max(2, scans * MISSING_SHARE);
  }

  get isOver(): boolean {
    const silentMs = (this.scansDone - 1 - this.lastPresent) * this.periodMs;
    return this.scansDone === scansOf(this.start.mode) || silentMs > LOST_MS;
  }

  /** The number of the sample from which on no pulse was where it belongs; null while they are there. */
  get missingSince(): number | null {
    return this.scansDone - 1 - this.lastPresent < AROUND ? null : this.scanAt(this.lastPresent + 1).from;
  }

  get slantPpm(): number {
    return this.clock.slantPpm;
  }

  /** The number of the sample at which so many lines end. */
  endOf(lines: number): number {
    return this.scanAt(lines / this.start.mode.linesPerScan).from;
  }

  /** The pulses that were missing are elsewhere: there begins a scan with the first of the mode's layouts. */
  goOnFrom(firstScanAt: number): void {
    const missing = this.lastPresent + 1;
    const { from, stretch } = this.scanAt(missing);
    const period = this.periodMs * SAMPLES_PER_MS * stretch;
    const scansAhead = (firstScanAt - from) / period;
    // After a longer pause it is another picture.
    if (scansAhead > AROUND) return;
    // Where they belong they were only too weak by themselves.
    if (Math.abs(scansAhead - Math.round(scansAhead)) * period < FIRST_RANGE) return;
    const layouts = this.start.mode.layouts.length;
    const scan = layouts * Math.round((missing + scansAhead) / layouts);
    const about = (scansAhead - (scan - missing)) * period;
    const places = Array.from({ length: AROUND }, (_, i) => this.pulseAt(this.scansDone - 1 - i) + about);
    const hz = SYNC_HZ + this.start.mistuneHz;
    const { at } = findPulse(this.memory, places as [number, ...number[]], FIRST_RANGE, this.pulse.length, hz);
    this.jumps.push({ scan: missing, by: about + at - places[0]! });
    this.present.fill(true, missing);
    this.lastPresent = this.scansDone - 1;
  }

  /** Reads the next scan if all of its sound is there. */
  readNext(): boolean {
    const scan = this.scansDone;
    const { from, stretch } = this.scanAt(scan);
    const margin = 10 * SAMPLES_PER_MS;
    if (from + this.periodMs * SAMPLES_PER_MS * stretch + margin > this.memory.end) return false;
    this.findPulseOf(scan);
    this.read(scan);
    this.scansDone++;
    this.correctEarlier();
    return true;
  }

  /** Puts the scans of so many lines where the pulses of the whole picture say that they belong, and forgets the others. */
  settle(lines: number): void {
    this.scans.length = lines / this.start.mode.linesPerScan;
    this.scans.forEach((_, scan) => {
      if (this.isMisplaced(scan)) this.read(scan);
    });
    // It may have got half of its colours from a neighbour that was nothing but noise.
    if (this.scans.length > 0) this.paint(this.scans.length - 1);
  }

  private clockFrom(firstScanAt: number): ScanClock {
    return new ScanClock(firstScanAt + this.pulse.offset, this.periodMs * SAMPLES_PER_MS);
  }

  /** Some programs leave out the pulse behind the header, and the whole picture comes earlier by its length. */
  private beginEarlierWithoutPulse(): void {
    const { memory, periodMs, pulse, start } = this;
    const earlier = start.firstScanAt - pulse.length;
    const shareFrom = (firstScanAt: number) => {
      const placeOf = (scan: number) => firstScanAt + pulse.offset + scan * periodMs * SAMPLES_PER_MS;
      const places = Array.from({ length: COMPARED }, (_, i) => placeOf(i + 1)) as [number, ...number[]];
      return findPulse(memory, places, FIRST_RANGE, pulse.length, SYNC_HZ + start.mistuneHz).share;
    };
    if (shareFrom(earlier) > shareFrom(start.firstScanAt)) this.clock = this.clockFrom(earlier);
  }

  private findPulseOf(scan: number): void {
    if (scan === COMPARED && this.start.header) this.beginEarlierWithoutPulse();
    const { memory, clock, pulse, start } = this;
    const hz = SYNC_HZ + start.mistuneHz;
    const range = this.pulsesFound < KNOWN_AFTER ? FIRST_RANGE : RANGE;
    const { at, share } = findPulse(memory, [this.pulseAt(scan)], range, pulse.length, hz);
    const isPresent = share > 0.1 + 5 / pulse.length;
    this.present.push(isPresent);
    const around = this.present.slice(-AROUND);
    if (isPresent && 2 * around.filter(Boolean).length > around.length) this.lastPresent = scan;
    if (!isPresent) return;
    this.pulsesFound++;
    // The header ends in the tone of the pulse that follows it, so that one has no beginning.
    const followsHeader = scan === 0 && start.header !== null && pulse.offset === 0;
    if (!followsHeader) clock.add(scan, at - this.jumpedBy(scan), share * share);
    const tones = NOISE_TONES.map((tone) => tone + start.mistuneHz);
    const [signal = 0, ...noise] = powersOf(memory, at, pulse.length, [hz, ...tones]);
    this.signalPower += signal;
    this.noisePower += noise.reduce((sum, power) => sum + power, 0) / noise.length;
  }

  /** As a part of the signal's power, and for each sample. */
  private get noise(): number {
    return this.signalPower === 0 ? 1 : (this.noisePower / this.signalPower) * this.pulse.length;
  }

  private scanAt(scan: number): { readonly from: number; readonly stretch: number } {
    const { at, period } = this.clock.timeOf(scan);
    const stretch = period / (this.periodMs * SAMPLES_PER_MS);
    return { from: at + this.jumpedBy(scan) - this.pulse.offset * stretch, stretch };
  }

  private pulseAt(scan: number): number {
    return this.clock.timeOf(scan).at + this.jumpedBy(scan);
  }

  private jumpedBy(scan: number): number {
    return this.jumps.reduce((sum, jump) => (scan < jump.scan ? sum : sum + jump.by), 0);
  }

  private read(scan: number): void {
    const { mode, mistuneHz } = this.start;
    const { from, stretch } = this.scanAt(scan);
    const { noise } = this;
    const channels: Channels = {};
    let at = from;
    for (const segment of mode.layouts[scan % mode.layouts.length]!) {
      const end = at + segment[1] * SAMPLES_PER_MS * stretch;
      if (segment[0] === 'pixels') {
        const tones = readPixels(this.memory, at, end, mode.width, noise);
        channels[segment[2]] = tones.map((hz) => ((hz - mistuneHz - BLACK_HZ) * 255) / (WHITE_HZ - BLACK_HZ));
      }
      at = end;
    }
    this.scans[scan] = { channels, readAt: from };
    this.paint(scan);
  }

  private paint(scan: number): void {
    const { pixels } = this.picture;
    const { mode } = this.start;
    const row = 3 * mode.width;
    const { R, G, B } = this.scans[scan]!.channels;
    if (R && G && B) {
      paintRgb(pixels, scan * row, R, G, B);
      return;
    }
    // A line whose neighbour has half of its colours is painted again when that has come.
    const [first, last] = linesSharingColour(mode, scan);
    const sharing = [first, last].map((line) => this.scans[Math.floor(line / mode.linesPerScan)]?.channels ?? {});
    // Until then the colours of the line above are the best guess.
    const known = [...sharing, this.scans[scan - 1]?.channels ?? {}];
    const difference = (channel: 'U' | 'V') =>
      known.find((channels) => channels[channel])?.[channel] ?? new Float32Array(mode.width).fill(NEUTRAL);
    const [u, v] = [difference('U'), difference('V')];
    sharing.forEach(({ Y, Y2 }, i) => {
      const brightness = mode.linesPerScan === 2 && i === 1 ? Y2 : Y;
      if (brightness) paintYuv(pixels, (first + i) * row, brightness, u, v);
    });
  }

  /** Every pulse tells more of the sender's clock, and so of where the earlier scans have really been. */
  private correctEarlier(): void {
    let readAgain = 0;
    for (let i = 0; i < LOOKED_AT && readAgain < READ_AGAIN; i++) {
      this.nextToCheck = (this.nextToCheck + 1) % this.scansDone;
      if (!this.isMisplaced(this.nextToCheck)) continue;
      this.read(this.nextToCheck);
      readAgain++;
    }
  }

  private isMisplaced(scan: number): boolean {
    const pixel = (this.periodMs * SAMPLES_PER_MS) / (3 * this.start.mode.width);
    const tolerated = Math.max(TOLERATED_SHIFT * pixel, TOLERATED_IN_BLUR * blurIn(this.noise));
    return Math.abs(this.scanAt(scan).from - this.scans[scan]!.readAt) > tolerated;
  }
}
