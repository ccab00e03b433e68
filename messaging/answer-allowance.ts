import { noteApp } from '../foundation/logs/app-log';
import { MINUTE_MS } from '../foundation/time/durations';

/** Whether the station's own radio heard what an answer is to, or the internet alone brought it. */
export type AskedBy = 'radio' | 'internet';

/**
 * The most that one radio sends within a minute, at some 0.6 seconds each. A sender on the air uses up the channel
 * himself; from the internet anybody could have it filled for nothing, and an internet link answers him as well.
 */
const ANSWERS_PER_MINUTE: Readonly<Record<AskedBy, number>> = { radio: 20, internet: 5 };

/** Keeps strangers from filling a channel with the answers that the station sends by itself. */
export class AnswerAllowance {
  private readonly nameOf: (radio: string) => string;
  private readonly radios = new Map<string, { readonly sentAt: readonly number[]; readonly heldBack: number }>();

  constructor(nameOf: (radio: string) => string) {
    this.nameOf = nameOf;
  }

  /** Whether this radio may send one more answer now; one that it may send is counted. */
  take(radio: string, askedBy: AskedBy, now: number): boolean {
    const { sentAt, heldBack } = this.radios.get(radio) ?? { sentAt: [], heldBack: 0 };
    const lately = sentAt.filter((at) => now - at < MINUTE_MS);
    if (lately.length >= ANSWERS_PER_MINUTE[askedBy]) {
      if (heldBack === 0) this.note(radio, `sent ${lately.length} answers within a minute, holds back more`);
      this.radios.set(radio, { sentAt: lately, heldBack: heldBack + 1 });
      return false;
    }
    if (heldBack > 0) this.note(radio, `answers again; ${heldBack} answers were held back`);
    this.radios.set(radio, { sentAt: [...lately, now], heldBack: 0 });
    return true;
  }

  private note(radio: string, text: string): void {
    noteApp('message', `${this.nameOf(radio)}: ${text}`);
  }
}
