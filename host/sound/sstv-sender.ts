/*
 * Plays one picture at a time through a way out, with a copy for the speakers, and tells progress
 * and ending as events. The sender is taken first, then the speaker is readied, then playing
 * starts. A failure within PLAYS_AFTER_MS is thrown to the caller; every other ending becomes
 * onSstvSendFinished. The abort controller marks the sender as busy and carries a stop to the way
 * out.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import type { RgbPicture } from '../../modem/sstv-colour';
import type { SstvEvents } from '../../native/link-modules/api';
import { areOnOneCard, PLAYS_AFTER_MS, type SoundPieces } from './sound-card';
import type { WayOut } from './sound-channels';
import { SAMPLE_RATE } from './sound-system';
import { SpeakerCopy } from './speaker-copy';
import type { EmitSstv } from './sstv-listener';
import type { SstvTransmission } from './sstv-transmission';

type Outcome = Pick<SstvEvents['onSstvSendFinished'], 'result' | 'reason'>;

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
  async send(transmission: SstvTransmission, picture: RgbPicture, way: WayOut): Promise<void> {
    if (this.sending) throw new Error('Another picture is being sent.');
    const sending = new AbortController();
    // Set before the first await, so a second call is refused even while the speaker is still
    // being readied.
    this.sending = sending;
    const { output } = way;
    // A speaker that is the output itself gets no copy, nor does another one on the same card.
    await this.speaker.start((speaker) => {
      if (speaker.id === output.id) return 'on-speaker';
      return areOnOneCard(speaker, output) ? 'refused' : null;
    });
    const outcome = this.play(transmission, picture, way, sending.signal);
    // The timer yields undefined, so a picture still playing passes the next check. One stopped
    // this early passes too, and its ending is emitted below.
    const early = await Promise.race([outcome, sleep(PLAYS_AFTER_MS)]);
    if (early?.result === 'failed') throw new Error(early.reason);
    const { name: mode, height } = transmission.mode;
    void outcome.then((end) => {
      this.emit('onSstvSendFinished', { ...end, mode, linesSent: transmission.sent.linesSent, height });
    });
  }

  stop(): void {
    this.sending?.abort();
  }

  private async play(
    transmission: SstvTransmission,
    picture: RgbPicture,
    way: WayOut,
    signal: AbortSignal,
  ): Promise<Outcome> {
    const { height } = transmission.mode;
    const progress = () => this.emit('onSstvSendProgress', { ...transmission.sent, height });
    try {
      await way.send(this.copied(transmission.sound(picture, SAMPLE_RATE, progress)), transmission.seconds, signal);
      return { result: 'sent' };
    } catch (error) {
      // The signal decides, not the kind of error: whatever is thrown after an abort counts as
      // stopped.
      return signal.aborted ? { result: 'stopped' } : { result: 'failed', reason: (error as Error).message };
    } finally {
      // This runs before the outcome resolves, so isSending is already false when
      // onSstvSendFinished goes out.
      this.sending = null;
      this.speaker.stop();
    }
  }

  private *copied(sound: Iterable<Int16Array>): SoundPieces & Generator<Int16Array> {
    for (const piece of sound) {
      // Pieces reach the speaker only as the way out asks for them. A full speaker queue drops its
      // copy, so it never holds up the transmission.
      this.speaker.push(piece);
      yield piece;
    }
  }
}
