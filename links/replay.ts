import { type Frame, isServerComment, parseTnc2, trimWireText } from '../core';
import { systemTiming, type TimerHandle, type Timing } from '../foundation/time/timing';
import { BaseTransport } from './transport';

/** The link under which recorded packets are played, and logged. */
export const REPLAY_TRANSPORT_ID = 'replay-file';

/** One recorded packet. */
export interface ReplayEntry {
  /** As received, in TNC2 text. */
  readonly line: string;
  /** When to play it, counted from the start. The entries of a replay come in this order. */
  readonly offsetMs?: number;
  /** When it was received. */
  readonly at?: number;
}

export interface ReplayOptions {
  readonly entries: readonly (ReplayEntry | string)[];
  /** Entries without a time of their own play this far apart, by their places in the list. */
  readonly defaultIntervalMs?: number;
  readonly speed?: number;
  readonly loop?: boolean;
  /** Frames tell when they were recorded, not when they are played. */
  readonly receivedAt?: 'recorded';
  /** The frames are a recording, not what is on the air: nothing answers them. */
  readonly fromCapture?: boolean;
  /** With `fromCapture`: the recording is being watched, not only imported. */
  readonly watched?: boolean;
  readonly asLocalRF?: boolean;
  readonly playOnConnect?: boolean;
  readonly timing?: Timing;
}

/** A link that hears recorded packets. */
export class ReplayTransport extends BaseTransport {
  /** The lines that are no packets. */
  readonly skipped: string[] = [];
  private readonly options: ReplayOptions;
  private readonly timing: Timing;
  private readonly entries: readonly TimedEntry[];
  private timer: TimerHandle | null = null;

  constructor(id: string, options: ReplayOptions) {
    super(id, 'replay', { canTransmit: false, isLocalRF: options.asLocalRF ?? false, supportsPath: false });
    this.options = options;
    this.timing = options.timing ?? systemTiming;
    const { defaultIntervalMs = 1000 } = options;
    this.entries = options.entries.map((given, place) => {
      const entry = typeof given === 'string' ? { line: given } : given;
      return { ...entry, offsetMs: entry.offsetMs ?? place * defaultIntervalMs };
    });
  }

  get length(): number {
    return this.entries.length;
  }

  async connect(): Promise<void> {
    this.stopPlaying();
    this.setState('connecting');
    this.setState('connected');
    if (this.options.playOnConnect ?? true) this.playFrom(0, this.timing.uptime());
  }

  async close(): Promise<void> {
    this.stopPlaying();
    this.setState('closed');
  }

  async send(_frame: Frame): Promise<void> {
    throw new Error(`transport "${this.id}" is a replay source and cannot transmit`);
  }

  /** Plays everything at once. */
  flush(): void {
    this.emitSlice(0, this.length);
  }

  /** Plays `count` entries at once and answers the place after them. */
  emitSlice(start: number, count: number): number {
    const first = Math.max(0, start);
    const end = Math.min(first + Math.max(0, count), this.length);
    for (const entry of this.entries.slice(first, end)) this.play(entry);
    return end;
  }

  private playFrom(place: number, startedAt: number): void {
    const entry = this.entries[place];
    // The end comes just after the last entry, so that whoever hears that one still finds the link connected.
    const offsetMs = entry ? entry.offsetMs / this.speed : (this.entries.at(-1)?.offsetMs ?? 0) / this.speed + 1;
    const wait = Math.max(0, startedAt + offsetMs - this.timing.uptime());
    this.timer = this.timing.setTimeout(() => {
      this.timer = null;
      if (entry) {
        this.play(entry);
        if (this.state === 'connected') this.playFrom(place + 1, startedAt);
      } else if (this.options.loop) {
        this.playFrom(0, this.timing.uptime());
      } else {
        this.setState('closed');
      }
    }, wait);
  }

  private get speed(): number {
    const { speed = 1 } = this.options;
    return speed > 0 ? speed : Number.POSITIVE_INFINITY;
  }

  private play(entry: ReplayEntry): void {
    if (this.state !== 'connected') return;
    const line = trimWireText(entry.line);
    if (line === '' || isServerComment(line)) return;
    const parsed = parseTnc2(line);
    if (!parsed.ok) {
      this.skipped.push(line);
      return;
    }
    const now = this.timing.now();
    const isRecorded = this.options.receivedAt === 'recorded' && entry.at !== undefined && entry.at > 0;
    // Where the clock ran ahead that stamped it, whatever is heard from now on would pass for older.
    const receivedAt = isRecorded ? Math.min(entry.at, now) : now;
    const { fromCapture, watched } = this.options;
    const origin = { ...(fromCapture && { fromCapture }), ...(watched && { watched }) };
    this.emitFrame(parsed.value.frame, this.meta(receivedAt, { ...origin, ...parsed.value.routing }));
  }

  private stopPlaying(): void {
    if (this.timer !== null) this.timing.clearTimeout(this.timer);
    this.timer = null;
  }
}

type TimedEntry = ReplayEntry & { readonly offsetMs: number };

/** Reads a capture: on each line the time of a packet, a tab and the packet. Lines without a time are packets too. */
export function parseCaptureFile(text: string): readonly ReplayEntry[] {
  let firstAt: number | null = null;
  return text.split('\n').flatMap((line): ReplayEntry[] => {
    const written = line.replace(/[ \t\r\v\f]+$/, '');
    if (written === '') return [];
    const tab = written.indexOf('\t');
    const at = tab > 0 ? Number.parseInt(written.slice(0, tab), 10) : Number.NaN;
    if (Number.isNaN(at)) return [{ line: written }];
    firstAt ??= at;
    return [{ line: written.slice(tab + 1), offsetMs: at - firstAt }];
  });
}

export function formatCaptureLine(receivedAt: number, frame: Frame): string {
  return `${receivedAt}\t${frame.raw}`;
}
