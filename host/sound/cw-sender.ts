/*
 * Plays keyed Morse code through a way out and reports its progress and its end as events. A send
 * takes the only slot, starts playing and waits a short while: a failure in that time is thrown to
 * the caller, while any other end arrives later as "cw-send-finished". Stopping aborts the signal
 * that the way out was given, and playing frees the slot however it ends.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { uptime } from '../../foundation/time/uptime';
import type { MorseKeyer } from '../../modem/morse-keyer';
import type { AudioModemEvents } from '../../native/link-modules/api';
import type { EmitEvent } from '../command';
import { PLAYS_AFTER_MS } from './sound-card';
import type { WayOut } from './sound-channels';
import { SAMPLE_RATE } from './sound-system';

const PROGRESS_EVERY_MS = 100;

type Outcome = Pick<AudioModemEvents['onCwSendFinished'], 'result' | 'position' | 'reason'>;

/** Sends one text at a time. */
export class CwSender {
  private readonly emit: EmitEvent;
  private sending: AbortController | null = null;

  constructor(emit: EmitEvent) {
    this.emit = emit;
  }

  get isSending(): boolean {
    return this.sending !== null;
  }

  /** Completes when the text is on its way. How it ends is an event. */
  async send(text: string, keyer: MorseKeyer, way: WayOut): Promise<void> {
    if (this.sending) throw new Error('Another text is being sent.');
    const sending = new AbortController();
    // Set before anything is awaited, so a second call is refused even while the first is still
    // starting.
    this.sending = sending;
    const outcome = this.play(text, keyer, way, sending.signal);
    // Undefined if the sleep wins, which counts as being on its way. An early failure rejects here
    // and emits no event, so it is told only once.
    const early = await Promise.race([outcome, sleep(PLAYS_AFTER_MS)]);
    if (early?.result === 'failed') throw new Error(early.reason);
    void outcome.then((end) => this.emit('cw-send-finished', { ...end, via: way.name, length: text.length }));
  }

  stop(): void {
    this.sending?.abort();
  }

  private async play(text: string, keyer: MorseKeyer, way: WayOut, signal: AbortSignal): Promise<Outcome> {
    let beganAt = Number.POSITIVE_INFINITY;
    // The player asks for much of the sound ahead of its time, so the clock tells how far it is.
    const positionNow = () => keyer.positionAt((uptime() - beganAt) / 1000);
    // A generator runs nothing until its first value is asked for, so the clock starts when the
    // player begins to fetch, not when it is called.
    function* sound() {
      beganAt = uptime();
      yield* keyer.sound(SAMPLE_RATE);
    }
    let told = 0;
    const telling = setInterval(() => {
      const position = positionNow();
      if (position !== told) this.emit('cw-send-progress', { position });
      told = position;
    }, PROGRESS_EVERY_MS);
    try {
      await way.send(sound(), keyer.seconds, signal);
      return { result: 'sent', position: text.length, reason: '' };
    } catch (error) {
      const position = positionNow();
      // An abort makes the way out fail too, so the signal decides whether this was a stop,
      // whatever the error says.
      if (signal.aborted) return { result: 'stopped', position, reason: '' };
      return { result: 'failed', position, reason: (error as Error).message };
    } finally {
      clearInterval(telling);
      this.sending = null;
    }
  }
}
