import { bytesToLatin1 } from '../../../core';
import { LineSplitter } from '../../../links/streams/line-splitter';
import { GpsdTracker, type GpsReport } from './gpsd-reports';
import { NmeaFixTracker } from './nmea-fixes';
import { LONGEST_SENTENCE, nmeaChecksumOk, parseNmeaSentence } from './nmea-sentences';

/** Makes reports of what comes in, whichever language the other side speaks. */
export interface GpsReader {
  readonly hasFix: boolean;
  readonly satellites: number | null;
  read(bytes: Uint8Array, now: number): readonly GpsReport[];
  /** A new connection: what the last one left unfinished is worth nothing. */
  reconnected(): void;
}

const LONGEST_REPORT = 65_536;

export class NmeaReader implements GpsReader {
  private readonly tracker = new NmeaFixTracker();
  /** Receivers that speak a binary language besides begin a sentence right behind it. */
  private readonly lines = new Lines(LONGEST_SENTENCE, /\r|(?=\$)/g);

  get hasFix(): boolean {
    return this.tracker.hasFix;
  }

  get satellites(): number | null {
    return this.tracker.satellites;
  }

  read(bytes: Uint8Array): readonly GpsReport[] {
    return this.lines
      .of(bytes)
      .filter(nmeaChecksumOk)
      .map((line) => {
        const sentence = parseNmeaSentence(line);
        return { fromReceiver: true, fix: sentence && this.tracker.accept(sentence), note: null };
      });
  }

  reconnected(): void {
    this.lines.reset();
  }
}

export class GpsdReader implements GpsReader {
  private tracker = new GpsdTracker();
  private readonly lines = new Lines(LONGEST_REPORT);

  get hasFix(): boolean {
    return this.tracker.hasFix;
  }

  get satellites(): number | null {
    return this.tracker.satellites;
  }

  read(bytes: Uint8Array, now: number): readonly GpsReport[] {
    return this.lines.of(bytes).flatMap((line) => this.tracker.accept(line, now) ?? []);
  }

  reconnected(): void {
    this.lines.reset();
    this.tracker = new GpsdTracker();
  }
}

class Lines {
  private readonly splitter: LineSplitter;
  private readonly ends: RegExp;

  /** Some receivers end their lines with a CR alone. */
  constructor(longest: number, ends = /\r/g) {
    this.ends = ends;
    this.splitter = new LineSplitter(longest, () => {
      // Noise, as a wrong line speed makes it.
    });
  }

  of(bytes: Uint8Array): readonly string[] {
    return this.splitter.push(bytesToLatin1(bytes).replaceAll(this.ends, '\n'));
  }

  reset(): void {
    this.splitter.reset();
  }
}
