import { isDesktop } from '../../../foundation/desktop';
import { isAudioChannelRunning } from '../../../links/sound/audio-modem';

const TRY_EVERY_MS = 5000;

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
    clearTimeout(this.timer);
    this.source = source;
    this.timer = setTimeout(() => void this.tryAgain(source), TRY_EVERY_MS);
  }

  end(): void {
    this.source = null;
    clearTimeout(this.timer);
  }

  private async tryAgain(source: string): Promise<void> {
    // Until the audio channel has its sound card again, the computer's own microphone would be heard in its place.
    const isThere = source !== 'audio-channel' || isAudioChannelRunning();
    const isBack = isThere && (await this.listen());
    if (!isBack && this.isAwaited) this.waitFor(source);
  }
}
