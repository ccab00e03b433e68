import { AMPLITUDE } from './modulator';
import { signsOf } from './morse-code';

interface MorseText {
  readonly text: string;
  readonly wpm: number;
  /** The overall speed where the gaps between letters and words are longer; 0 for none. */
  readonly spacingWpm: number;
  readonly pitchHz: number;
  /** How loud the tone is that fills the gaps and so keeps a VOX from dropping, as a share of the Morse; 0 for silence. */
  readonly hold: number;
}

/** A VOX opens late, so the tone that holds it also goes before the first dot. */
const VOX_SECONDS = 0.4;
/** Above the band in which Morse is read, and still within what radios pass. */
const HOLD_HZ = 2700;
/** A tone that sets in at once clicks all over the band. */
const RISE_SECONDS = 0.005;

/** The word that speeds are measured by: "PARIS" has so many units within its letters, and so many between them. */
const UNITS_IN_LETTERS = 31;
const UNITS_BETWEEN = 19;

interface Stretch {
  readonly isOn: boolean;
  readonly endsAt: number;
}

/** A text as sound. Characters without a sign are left out, and "<SK>" goes out as one sign. */
export class MorseKeyer {
  readonly seconds: number;
  private readonly keying: MorseText;
  private readonly stretches: readonly Stretch[];
  private readonly signEnds: readonly { readonly at: number; readonly position: number }[];

  constructor(keying: MorseText) {
    const { text, wpm, spacingWpm, hold } = keying;
    const signs = signsOf(text);
    const unit = 1.2 / wpm;
    const gapUnit =
      spacingWpm > 0 && spacingWpm < wpm ? (60 / spacingWpm - UNITS_IN_LETTERS * unit) / UNITS_BETWEEN : unit;
    const stretches: Stretch[] = [];
    const signEnds: { at: number; position: number }[] = [];
    let now = 0;
    const add = (isOn: boolean, seconds: number) => {
      now += seconds;
      stretches.push({ isOn, endsAt: now });
    };
    if (hold > 0 && signs.length > 0) add(false, VOX_SECONDS);
    for (const sign of signs) {
      if (sign.pattern === undefined) {
        // The last letter's own gap is a part of it.
        add(false, 4 * gapUnit);
        continue;
      }
      [...sign.pattern].forEach((element, index) => {
        if (index > 0) add(false, unit);
        add(true, element === '-' ? 3 * unit : unit);
      });
      signEnds.push({ at: now, position: sign.to });
      add(false, 3 * gapUnit);
    }
    this.keying = keying;
    this.stretches = stretches;
    this.signEnds = signEnds;
    this.seconds = now;
  }

  /** How many characters of the text have gone out after so many seconds. */
  positionAt(seconds: number): number {
    return this.signEnds.findLast(({ at }) => at <= seconds)?.position ?? 0;
  }

  /** Made piece by piece, because a long text at low speed fills hours. */
  *sound(sampleRate: number): Generator<Int16Array<ArrayBuffer>> {
    const { pitchHz, hold } = this.keying;
    const tone = (2 * Math.PI * pitchHz) / sampleRate;
    const holdTone = (2 * Math.PI * HOLD_HZ) / sampleRate;
    const step = 1 / (RISE_SECONDS * sampleRate);
    let done = 0;
    let ramp = 0;
    for (const { isOn, endsAt } of this.stretches) {
      const piece = new Int16Array(Math.round(endsAt * sampleRate) - done);
      for (let i = 0; i < piece.length; i++, done++) {
        ramp = isOn ? Math.min(1, ramp + step) : Math.max(0, ramp - step);
        const share = (1 - Math.cos(Math.PI * ramp)) / 2;
        const sample = share * Math.sin(tone * done) + (1 - share) * hold * Math.sin(holdTone * done);
        piece[i] = Math.round(sample * AMPLITUDE * 32_767);
      }
      yield piece;
    }
  }
}
