import { MorseDecoder, type MorseOver } from '../../modem/morse-decoder';
import type { SstvEvents } from '../../native/link-modules/api';
import { SAMPLE_RATE } from './sound-system';

interface PlacedPicture {
  /** Empty where it wasn't worth keeping. */
  readonly uri: string;
  /** When it began or ended, in seconds of sound. */
  readonly at: number;
}

/** Senders give their callsign in a tone below those of the picture. */
const BAND = { minHz: 400, maxHz: 1100 };
/** What is sent later has nothing to do with the picture. */
const AFTER_SECONDS = 15;
/** The last lines of a picture tick in this band as well, which reads as a row of dots. */
const TICKS = /^(?:E+(?: |$))+/;
/** How early a tone behind a picture may be taken to begin. */
const TOLERANCE_SECONDS = 1;

/** Reads the Morse code around pictures, and tells which picture it belongs to. */
export class PictureIds {
  /** In seconds of sound. */
  now = 0;
  private readonly tell: (id: SstvEvents['onSstvId']) => void;
  private readonly decoder: MorseDecoder;
  private current: PlacedPicture | null = null;
  private last: PlacedPicture | null = null;
  /** It began in the time of a picture, which must have ended unnoticed. */
  private early: MorseOver | null = null;

  constructor(tell: (id: SstvEvents['onSstvId']) => void) {
    this.tell = tell;
    this.decoder = new MorseDecoder({ ...BAND, sampleRate: SAMPLE_RATE, onText: (over) => this.place(over) });
  }

  push(block: Float32Array): void {
    this.now += block.length / SAMPLE_RATE;
    this.decoder.push(block);
  }

  pictureBegan(uri: string, at: number): void {
    this.current = { uri, at };
  }

  pictureEnded(uri: string, at: number): void {
    this.current = null;
    this.last = { uri, at };
    const { early } = this;
    this.early = null;
    if (early) this.place(early);
  }

  /** Nothing more will be heard. */
  end(): void {
    this.decoder.end();
  }

  private place(over: MorseOver): void {
    const { current, last } = this;
    const { isOver, startedAt, pitchHz, wpm } = over;
    const text = over.text.replace(TICKS, '');
    if (text === '') return;
    if (current && startedAt > current.at + TOLERANCE_SECONDS) {
      this.early = over;
      return;
    }
    // What follows the ticks begins when the picture has ended.
    const beganAt = last && text !== over.text ? last.at : startedAt;
    const sinceLast = last ? beganAt - last.at : AFTER_SECONDS;
    const after = sinceLast > -TOLERANCE_SECONDS && sinceLast < AFTER_SECONDS;
    const picture = (after ? last : current)?.uri ?? '';
    this.tell({ text, final: isOver, after: after && picture !== '', pitchHz, wpm, picture });
  }
}
