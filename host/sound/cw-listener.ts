/*
 * Turns blocks of sound into "cw-heard" events and keeps the figures that show how reception is
 * going. Blocks enter through hear, which moves a clock made of counted samples, updates the level
 * and passes the sound to the decoder. The decoder answers through tell, which converts its times
 * from seconds of sound to the time of day.
 */
import { timeOfDay } from '../../foundation/time/timing';
import type { DesktopCwStats } from '../../links/sound/desktop-cw';
import { MorseDecoder, type MorseOver } from '../../modem/morse-decoder';
import { fromPcm } from '../../modem/pcm';
import { levelAfter } from '../../modem/sound-level';
import type { EmitEvent } from '../command';
import { SAMPLE_RATE } from './sound-system';

/** Text out of the Morse code that a sound card hears. */
export class CwListener {
  /** How often some sound was lost. */
  overruns = 0;
  private readonly emit: EmitEvent;
  private readonly decoder: MorseDecoder;
  private level = 0;
  private heardSeconds = 0;
  private over = { number: 0, startedAt: 0 };

  constructor(band: { readonly minHz: number; readonly maxHz: number }, emit: EmitEvent) {
    this.emit = emit;
    this.decoder = new MorseDecoder({ ...band, sampleRate: SAMPLE_RATE, onText: (over) => this.tell(over) });
  }

  get stats(): Omit<DesktopCwStats, 'listening' | 'source' | 'inputRoute'> {
    const { hearing } = this.decoder;
    return {
      level: this.level,
      pitchHz: hearing?.pitchHz ?? 0,
      wpm: hearing?.wpm ?? 0,
      markMsAgo: hearing ? Math.round(hearing.markSecondsAgo * 1000) : -1,
      pattern: hearing?.pattern ?? '',
      droppedChunks: this.overruns,
    };
  }

  hear(samples: Int16Array): void {
    const sound = fromPcm(samples);
    // Counted before the decoder gets the block, so that text reported during the push is measured
    // against a clock that includes it.
    this.heardSeconds += sound.length / SAMPLE_RATE;
    this.level = levelAfter(this.level, sound, SAMPLE_RATE);
    this.decoder.push(sound);
  }

  stop(): void {
    this.decoder.end();
  }

  private tell({ number, text, isOver: final, startedAt, pitchHz, wpm }: MorseOver): void {
    // The start is worked out once for each over, so later reports of the same over carry the same
    // time. With 100 seconds heard and a start at 97.5, it lies 2500 ms before now.
    if (number !== this.over.number) {
      const secondsAgo = this.heardSeconds - startedAt;
      this.over = { number, startedAt: Math.round(timeOfDay() - secondsAgo * 1000) };
    }
    this.emit('cw-heard', { over: number, text, startedAt: this.over.startedAt, final, pitchHz, wpm });
  }
}
