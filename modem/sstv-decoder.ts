import { Decimator } from './decimator';
import { HighPass } from './high-pass';
import { levelAfter } from './sound-level';
import { MEMORY_RATE, SoundMemory } from './sound-memory';
import type { RgbPicture } from './sstv-colour';
import { HeaderFinder, type SstvHeader } from './sstv-header';
import type { SstvMode } from './sstv-mode';
import { type ReceptionStart, SstvReception } from './sstv-reception';
import { findHeadless } from './sstv-sync';
import { SAMPLES_PER_MS, ToneHistory } from './tone-history';

interface SstvDecoderOptions {
  readonly modes: readonly SstvMode[];
  readonly sampleRate: number;
  readonly onStart: (picture: StartedPicture) => void;
  /** After each scan, with the whole picture. It goes on changing. */
  readonly onLines: (linesDone: number, picture: RgbPicture) => void;
  readonly onFinish: (picture: FinishedPicture) => void;
}

export interface StartedPicture {
  readonly mode: SstvMode;
  /** Its header was heard; else it was recognised by its sync pulses, and its top may be missing. */
  readonly fromVis: boolean;
  /** Positive when the signal is high. */
  readonly mistuneHz: number;
  readonly secondsAgo: number;
}

export interface FinishedPicture {
  readonly mode: SstvMode;
  readonly fromVis: boolean;
  readonly finish: 'complete' | 'signal_lost' | 'interrupted';
  readonly lines: number;
  /** Three bytes for each pixel, of those lines alone. */
  readonly pixels: Uint8Array;
  readonly slantPpm: number;
  readonly endedSecondsAgo: number;
  /** From its header to its end, at `MEMORY_RATE`. */
  readonly sound: Int16Array;
}

const LOWEST_HZ = 400;
/** How much is kept to find the beginning of a picture in that was recognised late. */
const KEPT_SECONDS = 15;
const LOOK_EVERY_MS = 250;
const HEADER_SECONDS = 1;
/** Much is waiting when a picture is recognised late. It is worked off bit by bit, since others use the processor too. */
const SCANS_AT_A_TIME = 2;

/** Pictures out of the sound of slow-scan television. */
export class SstvDecoder {
  /** Of the sound as it comes in: 1 is as loud as a sound card can hear. */
  level = 0;
  private readonly options: SstvDecoderOptions;
  private readonly decimator: Decimator;
  private readonly highPass = new HighPass(LOWEST_HZ, MEMORY_RATE);
  private readonly memory = new SoundMemory();
  private readonly history = new ToneHistory();
  private readonly headers = new HeaderFinder();
  private lockedTo: SstvMode | null = null;
  private reception: SstvReception | null = null;
  /** Sync pulses before it belong to a picture that is over. */
  private searchSince = 0;

  constructor(options: SstvDecoderOptions) {
    this.options = options;
    this.decimator = new Decimator(options.sampleRate, Math.max(1, Math.round(options.sampleRate / MEMORY_RATE)));
  }

  /**
   * Takes every picture for one of that mode; with an unknown name, for what it says or looks like. What has come in of a
   * picture is read again.
   */
  lock(name: string): void {
    this.lockedTo = this.options.modes.find((mode) => mode.name === name) ?? null;
    if (!this.reception) return;
    const { mode, header, firstScanAt } = this.reception.start;
    if (header) {
      if (this.modeOf(header) === mode) return;
      this.finish('interrupted', 0);
      this.beginAfter(header);
    } else if (this.lockedTo && this.lockedTo !== mode) {
      this.finish('interrupted', 0);
      this.searchSince = Math.floor(firstScanAt / SAMPLES_PER_MS);
    }
  }

  /** Samples from -1 to 1. */
  push(block: Float32Array): void {
    if (block.length === 0) return;
    this.level = levelAfter(this.level, block, this.options.sampleRate);
    this.memory.push(this.highPass.push(this.decimator.push(block)));
    while ((this.history.now + 1) * SAMPLES_PER_MS <= this.memory.end) this.hearMillisecond();
    this.read();
    this.memory.forgetBefore(
      Math.min(this.memory.end - KEPT_SECONDS * MEMORY_RATE, this.soundStart(this.reception?.start)),
    );
  }

  /** Ends a picture that is under way. */
  stop(): void {
    this.finish('interrupted');
  }

  private hearMillisecond(): void {
    const { history, memory } = this;
    const from = history.now * SAMPLES_PER_MS;
    history.push(memory.read(from, from + SAMPLES_PER_MS));
    const header = this.headers.look(history, memory);
    if (header) this.beginAfter(header);
    else if (history.now % LOOK_EVERY_MS === 0) {
      if (this.reception) this.lookForJump(this.reception);
      else this.lookForPulses();
    }
  }

  private modeOf({ vis }: SstvHeader): SstvMode | undefined {
    return this.lockedTo ?? this.options.modes.find((mode) => mode.vis === vis);
  }

  private beginAfter(header: SstvHeader): void {
    const mode = this.modeOf(header);
    if (!mode) return;
    const firstScanAt = header.endsAt + (mode.leadInMs ?? 0) * SAMPLES_PER_MS;
    this.begin({ mode, header, firstScanAt, mistuneHz: header.mistuneHz });
  }

  private lookForPulses(): void {
    const { history, memory, lockedTo } = this;
    const since = Math.max(this.searchSince, history.now - (KEPT_SECONDS - 1) * 1000);
    const found = findHeadless(history, memory, lockedTo ? [lockedTo] : this.options.modes, since);
    if (found) this.begin({ ...found, header: null });
  }

  /** Where a busy computer or a way over the internet swallows some sound, the rest of the picture comes too early. */
  private lookForJump(reception: SstvReception): void {
    const { missingSince, start } = reception;
    if (missingSince === null) return;
    const found = findHeadless(this.history, this.memory, [start.mode], Math.ceil(missingSince / SAMPLES_PER_MS));
    if (found) reception.goOnFrom(found.firstScanAt);
  }

  private begin(start: ReceptionStart): void {
    this.finish('interrupted');
    this.reception = new SstvReception(start, this.memory);
    const { mode, header, mistuneHz, firstScanAt } = start;
    this.options.onStart({ mode, fromVis: header !== null, mistuneHz, secondsAgo: this.secondsSince(firstScanAt) });
  }

  private read(): void {
    const { reception } = this;
    for (let scans = 0; scans < SCANS_AT_A_TIME && reception?.readNext(); scans++) {
      this.options.onLines(reception.linesDone, reception.picture);
      if (!reception.isOver) continue;
      this.finish(reception.isComplete ? 'complete' : 'signal_lost');
      return;
    }
  }

  private finish(finish: FinishedPicture['finish'], keptLines?: number): void {
    const { reception } = this;
    if (!reception) return;
    this.reception = null;
    const { start, linesDone, linesHeard, slantPpm } = reception;
    const { mode, header } = start;
    const lines = keptLines ?? (finish === 'complete' ? linesDone : linesHeard);
    reception.settle(lines);
    const heardUntil = reception.endOf(lines);
    this.searchSince = Math.ceil(heardUntil / SAMPLES_PER_MS);
    this.options.onFinish({
      mode,
      fromVis: header !== null,
      finish,
      lines,
      pixels: reception.picture.pixels.slice(0, lines * mode.width * 3),
      slantPpm,
      endedSecondsAgo: this.secondsSince(heardUntil),
      sound: this.memory.read(this.soundStart(start), Math.round(heardUntil)).slice(),
    });
  }

  private soundStart(start: ReceptionStart | undefined): number {
    return start ? Math.max(0, Math.round(start.firstScanAt) - HEADER_SECONDS * MEMORY_RATE) : this.memory.end;
  }

  private secondsSince(sample: number): number {
    return (this.memory.end - sample) / MEMORY_RATE;
  }
}
