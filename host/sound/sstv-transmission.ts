import { MorseKeyer } from '../../modem/morse-keyer';
import type { RgbPicture } from '../../modem/sstv-colour';
import { sstvSeconds, sstvSound } from '../../modem/sstv-encoder';
import type { SstvMode } from '../../modem/sstv-mode';
import type { Arguments } from '../command';
import { decodePng } from './png';

/** So that nobody takes the first dot for a part of the picture, and short enough for a VOX to hold. */
const PAUSE_SECONDS = 0.3;

interface SentSoFar {
  readonly linesSent: number;
  readonly part: 'picture' | 'id';
}

/** A picture on its way out, with the callsign in Morse code behind it. */
export class SstvTransmission {
  readonly mode: SstvMode;
  readonly seconds: number;
  sent: SentSoFar = { linesSent: 0, part: 'picture' };
  private readonly keyer: MorseKeyer | null;

  constructor(options: Arguments) {
    const modes: readonly SstvMode[] = JSON.parse(options.text('modesJson'));
    const name = options.text('mode');
    const mode = modes.find((one) => one.name === name);
    if (!mode) throw new Error(`There is no mode “${name}”.`);
    this.mode = mode;
    this.keyer = keyerFor(options);
    this.seconds = sstvSeconds(mode) + (this.keyer ? PAUSE_SECONDS + this.keyer.seconds : 0);
  }

  /** The picture out of a PNG file, which has to be of the mode's size. */
  async read(file: Uint8Array): Promise<RgbPicture> {
    const { name, width, height } = this.mode;
    const picture = await decodePng(file);
    if (picture.width === width && picture.height === height) return picture;
    throw new Error(`The picture is ${picture.width} × ${picture.height}, and ${name} takes ${width} × ${height}.`);
  }

  /** A few pieces are asked for ahead of their time, so progress is told a second early. */
  *sound(picture: RgbPicture, sampleRate: number, progress: () => void = () => {}): Generator<Int16Array<ArrayBuffer>> {
    const { mode, keyer } = this;
    let scans = -1;
    for (const piece of sstvSound(picture, mode, sampleRate)) {
      yield piece;
      scans++;
      this.sent = { linesSent: scans * mode.linesPerScan, part: 'picture' };
      progress();
    }
    if (!keyer) return;
    this.sent = { linesSent: mode.height, part: 'id' };
    progress();
    yield new Int16Array(PAUSE_SECONDS * sampleRate);
    yield* keyer.sound(sampleRate);
  }
}

function keyerFor(options: Arguments): MorseKeyer | null {
  const text = options.text('cwId');
  if (text === '') return null;
  const hold = options.flag('cwHold') ? Number(options.value('cwHoldLevel') ?? 0.1) : 0;
  const wpm = options.integer('cwWpm', 5, 60);
  return new MorseKeyer({ text, wpm, spacingWpm: 0, pitchHz: options.integer('cwPitchHz', 300, 2500), hold });
}
