/*
 * Plays one picture at a time through a way out and copies it to the speakers. The promise of
 * sending settles at the first progress or at the end of the sound, whichever comes first. From
 * the first progress on, the ending is told as an event. The abort controller both marks the
 * sender as busy and lets a stop reach the way out.
 */
import type { RgbPicture } from '../modem/sstv-colour';
import type { SstvEvents } from '../native/link-modules/api';
import { areOnOneCard, SAMPLE_RATE, type SoundPieces } from './sound-card';
import type { WayOut } from './sound-channels';
import { SpeakerCopy } from './speaker-copy';
import type { EmitSstv } from './sstv-listener';
import type { SstvTransmission } from './sstv-transmission';

/** Sends one picture at a time. */
export class SstvSender {
  readonly speaker: SpeakerCopy;
  private readonly emit: EmitSstv;
  private sending: AbortController | null = null;

  constructor(emit: EmitSstv) {
    this.emit = emit;
    this.speaker = new SpeakerCopy((state, detail) => emit('onSstvSpeaker', { part: 'send', state, detail }));
  }

  get isSending(): boolean {
    return this.sending !== null;
  }

  /** Completes when the picture is on its way. How it ends is an event. */
  async send(transmission: SstvTransmission, picture: RgbPicture, { output, send: sendSound }: WayOut): Promise<void> {
    if (this.sending) throw new Error('Another picture is being sent.');
    const sending = new AbortController();
    // Taken before the first await, so that a second call can't slip in while the speaker opens.
    this.sending = sending;
    await this.speaker.start((speaker) => {
      if (speaker.id === output.id) return 'on-speaker';
      return areOnOneCard(speaker, output) ? 'refused' : null;
    });
    const { height } = transmission.mode;
    // A promise settles once: after the first progress, a later begin or fail changes nothing for
    // the caller.
    await new Promise<void>((begin, fail) => {
      let hasBegun = false;
      // First called when the second piece is asked for, with linesSent still 0, because the scan
      // count starts at -1.
      const progress = () => {
        hasBegun = true;
        begin();
        this.emit('onSstvSendProgress', { ...transmission.sent, height });
      };
      const sound = this.copied(transmission.sound(picture, SAMPLE_RATE, progress));
      const end = (outcome: Pick<SstvEvents['onSstvSendFinished'], 'result' | 'reason'>) => {
        // Freed before the event goes out, so a listener may send the next picture at once.
        this.sending = null;
        this.speaker.stop();
        const { linesSent } = transmission.sent;
        // When a failure comes before any progress, the rejected promise tells the caller, and no
        // event is emitted.
        if (hasBegun) this.emit('onSstvSendFinished', { ...outcome, mode: transmission.mode.name, linesSent, height });
      };
      const { signal } = sending;
      sendSound(sound, transmission.seconds, signal).then(
        () => {
          end({ result: 'sent' });
          // Lets the caller go on even if the way out completed without any progress.
          begin();
        },
        (error: Error) => {
          end(signal.aborted ? { result: 'stopped' } : { result: 'failed', reason: error.message });
          fail(error);
        },
      );
    });
  }

  stop(): void {
    this.sending?.abort();
  }

  private *copied(sound: Iterable<Int16Array>): SoundPieces & Generator<Int16Array> {
    for (const piece of sound) {
      this.speaker.push(piece);
      yield piece;
    }
  }
}
