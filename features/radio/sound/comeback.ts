import { isDesktop } from '../../../foundation/desktop';
import { uptime } from '../../../foundation/time/uptime';
import { isAudioChannelRunning } from '../../../links/sound/audio-modem';

const TRY_EVERY_MS = 5000;
/** Longer than a night. Whoever has put the card away doesn't expect a station to listen days later, or to miss its updates. */
const LONGEST_WAIT_MS = 43_200_000;

/**
 * Goes on listening when sound that was lost is back, as after a card was plugged in again: whoever waits for a picture
 * at night isn't there to press the button.
 */
export class Comeback {
  /** Answers whether there is sound again. */
  private readonly listen: () => Promise<boolean>;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** What the sound came through; null while none is awaited. */
  private source: string | null = null;
  private givesUpAt = 0;

  constructor(listen: () => Promise<boolean>) {
    this.listen = listen;
  }

  get isAwaited(): boolean {
    return this.source !== null;
  }

  /** Tries until there is sound again, or nobody wants it any more. */
  waitFor(source: string): void {
    // On phones it may be a call that has taken the microphone.
    if (!isDesktop()) return;
    this.source = source;
    this.givesUpAt = uptime() + LONGEST_WAIT_MS;
    this.tryLater();
  }

  end(): void {
    this.source = null;
    clearTimeout(this.timer);
  }

  private tryLater(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => void this.tryAgain(), TRY_EVERY_MS);
  }

  private async tryAgain(): Promise<void> {
    // Until the audio channel has its sound card again, the computer's own microphone would be heard in its place.
    const isThere = this.source !== 'audio-channel' || isAudioChannelRunning();
    const isBack = isThere && (await this.listen());
    if (isBack || !this.isAwaited) return;
    if (uptime() < this.givesUpAt) this.tryLater();
    else this.end();
  }
}
