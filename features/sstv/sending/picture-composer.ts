import { asError } from '../../../foundation/as-error';
import { noteApp } from '../../../foundation/logs/app-log';
import { makeSstvPicture, pickSstvPicture, provideSstvModes } from '../../../links/sound/sstv';
import { DEFAULT_CROP, type SstvCrop } from '../../../native/picture-maker/crop';
import { defaultMarkup, resolveMarkup, type SstvMarkupItem } from '../../../native/picture-maker/markup';
import { Published } from '../../../seam/service';
import { SSTV_MODES, sstvModesJson } from '../sstv-modes';

/** What the picture to send is made from. */
export interface SstvSource {
  readonly kind: 'photo' | 'received' | 'card';
  /** Empty for a card. */
  readonly uri: string;
}

/** What the configuration says of the picture. */
export interface SstvSendLook {
  /** The name of its mode. */
  readonly mode: string;
  /** Empty when none goes on the picture. */
  readonly callsign: string;
  readonly text: string;
  /** 24 bits of red, green and blue. */
  readonly cardColour: number;
}

export interface SstvComposition {
  readonly source: SstvSource | null;
  /** The picture just as it will be sent. */
  readonly preview: string | null;
  readonly crop: SstvCrop;
  /** The size of the photo in pixels, where that is known. */
  readonly photo: { readonly width: number; readonly height: number } | null;
  readonly markup: readonly SstvMarkupItem[];
  readonly cardColour: number;
  readonly making: boolean;
  readonly problem: string | null;
}

export const SSTV_CARD_COLOURS: readonly [number, ...number[]] = [0x1f3a5f, 0x7a1f1f, 0x1f5f3a, 0x5a2a6e, 0x202020];

interface PictureMaking {
  readonly make: typeof makeSstvPicture;
  readonly pick: typeof pickSstvPicture;
}

/** Makes the picture to send. It belongs to the window, which has the photos and the eyes. */
export class PictureComposer {
  readonly composition = new Published<SstvComposition>({
    source: null,
    preview: null,
    crop: DEFAULT_CROP,
    photo: null,
    markup: [],
    cardColour: SSTV_CARD_COLOURS[0],
    making: false,
    problem: null,
  });
  private readonly making: PictureMaking;
  private attempts = 0;

  constructor(making: PictureMaking) {
    this.making = making;
  }

  /** Null when the operator backs out, or there is a problem, which then shows. */
  async pickPhoto(from: 'photos' | 'camera'): Promise<SstvSource | null> {
    try {
      const uri = await this.making.pick(from);
      return uri === null ? null : { kind: 'photo', uri };
    } catch (error) {
      const problem = asError(error).message;
      noteApp('sstv', `no picture from the ${from}: ${problem}`);
      this.change({ problem });
      return null;
    }
  }

  async chooseSource(source: SstvSource, look: SstvSendLook): Promise<void> {
    const markup = defaultMarkup(source.kind === 'card', aspectOf(look.mode), look.text);
    this.change({ source, markup, crop: DEFAULT_CROP, photo: null, problem: null });
    await this.remake(look);
  }

  async applyEdit(crop: SstvCrop, markup: readonly SstvMarkupItem[], look: SstvSendLook): Promise<void> {
    this.change({ crop, markup });
    await this.remake(look);
  }

  /** The look has it as well: whoever follows that has the picture made again. */
  setCardColour(cardColour: number): void {
    this.change({ cardColour });
  }

  /** Of several at a time only the last one counts. */
  async remake(look: SstvSendLook): Promise<void> {
    const { source, crop, markup } = this.composition.get();
    if (!source) return;
    const attempt = ++this.attempts;
    this.change({ making: true });
    try {
      const made = await this.making.make({
        source: source.uri,
        ...look,
        ...crop,
        markupJson: markup.length > 0 ? markupJson(markup, look) : '',
      });
      if (attempt !== this.attempts) return;
      const { uri: preview, photoWidth: width, photoHeight: height } = made;
      this.change({ preview, photo: width > 0 && height > 0 ? { width, height } : null, making: false, problem: null });
    } catch (error) {
      const problem = asError(error).message;
      noteApp('sstv', `picture to send not made: ${problem}`);
      if (attempt === this.attempts) this.change({ preview: null, making: false, problem });
    }
  }

  /** What went wrong with the picture has been seen. */
  clearSendProblem(): void {
    this.change({ problem: null });
  }

  private change(change: Partial<SstvComposition>): void {
    this.composition.update((composition) => ({ ...composition, ...change }));
  }
}

/** The markup as the picture maker draws it. */
export function markupJson(markup: readonly SstvMarkupItem[], { mode, callsign, text }: SstvSendLook): string {
  return JSON.stringify(resolveMarkup(markup, { callsign, line: text }, aspectOf(mode)));
}

function aspectOf(name: string): number {
  const mode = SSTV_MODES.find((one) => one.name === name);
  return mode ? mode.width / mode.height : 4 / 3;
}

provideSstvModes(sstvModesJson);

/** The one of this window. */
export const pictureComposer = new PictureComposer({ make: makeSstvPicture, pick: pickSstvPicture });
