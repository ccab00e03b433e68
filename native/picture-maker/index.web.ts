/*
 * Lets a page pick a photo and paint it into a picture on a canvas. The mode named in the order
 * sets the size; the photo or a plain colour goes down first, then the markup items in list order,
 * so that later ones cover earlier ones. Where things lie is worked out by placeIn and shapeOf,
 * while the drawing functions share one canvas context, whose settings last from one call to the
 * next. The result is a PNG as a data address, with the photo's own size beside it.
 */
import { look } from '../look';
import { pickBrowserFile } from '../outside-files/pick-browser-file';
import type { PictureFonts, PictureMaker } from './api';
import { placeIn, type SstvCrop } from './crop';
import type { SstvMarkupItem } from './markup';
import { type LetteringShape, shapeOf } from './markup-shapes';

/** What the bridge to the audio modem asks for. */
interface PictureOrder extends SstvCrop {
  /** The photo's address; empty for a card. */
  readonly source: string;
  readonly mode: string;
  readonly modesJson: string;
  readonly cardColour: number;
  readonly markupJson: string;
}

const LETTERS = look.fontFamily('Archivo_800ExtraBold', 'sans');
/** Other fonts have some emoji as well, in black and white. */
const EMOJI = `"Apple Color Emoji", "Segoe UI Emoji", "Noto Color Emoji", ${LETTERS}`;

export const pictureFonts: PictureFonts = { letters: { fontFamily: LETTERS }, emoji: { fontFamily: EMOJI } };

export const pictureMaker: PictureMaker = {
  async sstvPickPicture() {
    const file = await pickBrowserFile('image/*');
    return file && URL.createObjectURL(file);
  },

  async sstvMakePicture(options) {
    const order = options as unknown as PictureOrder;
    const canvas = document.createElement('canvas');
    // Comes before any drawing, since setting a canvas's width or height wipes it.
    Object.assign(canvas, sizeOf(order));
    const pen = canvas.getContext('2d')!;
    const photo = order.source === '' ? null : await loadPhoto(order.source);
    if (photo) drawPhoto(pen, photo, order);
    else fill(pen, `#${order.cardColour.toString(16).padStart(6, '0')}`);
    const items: readonly SstvMarkupItem[] = order.markupJson === '' ? [] : JSON.parse(order.markupJson);
    // Has to be done before the first item: letters drawn in a fallback font would stay that way.
    await loadLetters(items);
    for (const item of items) drawItem(pen, item);
    return {
      uri: canvas.toDataURL('image/png'),
      photoWidth: photo?.naturalWidth ?? 0,
      photoHeight: photo?.naturalHeight ?? 0,
    };
  },
};

function sizeOf({ mode, modesJson }: PictureOrder) {
  const modes: readonly { readonly name: string; readonly width: number; readonly height: number }[] =
    JSON.parse(modesJson);
  const found = modes.find(({ name }) => name === mode);
  if (!found) throw new Error(`There is no mode ${mode}`);
  return { width: found.width, height: found.height };
}

async function loadPhoto(address: string): Promise<HTMLImageElement> {
  const photo = new Image();
  photo.src = address;
  // What browsers say of a file that is no picture helps nobody.
  await photo.decode().catch(() => {
    throw new Error('This browser cannot read the picture');
  });
  return photo;
}

function drawPhoto(pen: CanvasRenderingContext2D, photo: HTMLImageElement, crop: SstvCrop): void {
  const { left, top, width, height } = placeIn(crop, pen.canvas, {
    width: photo.naturalWidth,
    height: photo.naturalHeight,
  });
  // Black shows wherever a zoom below 1 leaves the photo smaller than the frame.
  fill(pen, '#000000');
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(photo, left, top, width, height);
}

function fill(pen: CanvasRenderingContext2D, colour: string): void {
  pen.fillStyle = colour;
  pen.fillRect(0, 0, pen.canvas.width, pen.canvas.height);
}

/** A canvas draws with what the page has loaded, and fetches nothing. */
async function loadLetters(items: readonly SstvMarkupItem[]): Promise<void> {
  // The characters matter as well as the font: where a font is split by character ranges, only the
  // parts that these need are loaded.
  const text = items.map((item) => (item.kind === 'text' ? item.text : '')).join('');
  // Without its own letters the page draws with the system's.
  await document.fonts.load(`16px ${LETTERS}`, text).catch(() => []);
}

function drawItem(pen: CanvasRenderingContext2D, item: SstvMarkupItem): void {
  const shape = shapeOf(item, pen.canvas);
  switch (shape.kind) {
    case 'area':
      pen.fillStyle = shape.colour;
      pen.fillRect(shape.x, shape.y, shape.size.width, shape.size.height);
      break;
    case 'line':
      pen.globalAlpha = shape.opacity;
      pen.strokeStyle = shape.colour;
      pen.lineWidth = shape.width;
      pen.lineCap = 'round';
      pen.lineJoin = 'round';
      pen.stroke(new Path2D(shape.path));
      // Put back, or areas and letters drawn after a marker would be see-through too.
      pen.globalAlpha = 1;
      break;
    case 'lettering':
      drawLettering(pen, shape);
  }
}

function drawLettering(
  pen: CanvasRenderingContext2D,
  { text, x, y, align, size, colour, outline }: LetteringShape,
): void {
  pen.font = `${size}px ${outline ? LETTERS : EMOJI}`;
  pen.textAlign = align;
  // Half of the stroke runs inside the letters, where the fill painted afterwards covers it: of a
  // width of 4 pixels, 2 remain visible.
  if (outline) {
    pen.strokeStyle = outline.colour;
    pen.lineWidth = outline.width;
    pen.lineJoin = 'round';
    pen.strokeText(text, x, y);
  }
  pen.fillStyle = colour;
  pen.fillText(text, x, y);
}
