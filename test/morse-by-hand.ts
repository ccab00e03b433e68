import { signsOf } from '../modem/morse-code';
import { seededRandom } from './traffic';

export interface Hand {
  /** Words per minute at the beginning and at the end. */
  readonly speeds: readonly [number, number];
  /** How far dots, dashes and gaps stray from their length, as a share of it. */
  readonly unevenness?: number;
  /** How long a dash is, in dots. */
  readonly dash?: number;
  readonly pitchHz?: number;
  readonly seed?: number;
}

/** The sound of a text as people key it, who hold nothing equally long. */
export function keyedByHand(text: string, sampleRate: number, hand: Hand): Int16Array {
  const { speeds, unevenness = 0, dash = 3, pitchHz = 700, seed = 1 } = hand;
  const [first, last] = speeds;
  const random = seededRandom(seed);
  const signs = signsOf(text);
  const samples: number[] = [];
  const add = (isOn: boolean, seconds: number) => {
    // Three dice together fall like what people do: mostly in the middle.
    const stray = (2 * (random() + random() + random()) - 3) * unevenness;
    const end = samples.length + seconds * (1 + stray) * sampleRate;
    while (samples.length < end) {
      samples.push(isOn ? 8000 * Math.sin((2 * Math.PI * pitchHz * samples.length) / sampleRate) : 0);
    }
  };
  signs.forEach(({ pattern }, index) => {
    const unit = 1.2 / (first + ((last - first) * index) / signs.length);
    [...(pattern ?? '')].forEach((element, place) => {
      if (place > 0) add(false, unit);
      add(true, element === '-' ? dash * unit : unit);
    });
    add(false, pattern === undefined ? 4 * unit : 3 * unit);
  });
  return Int16Array.from(samples);
}
