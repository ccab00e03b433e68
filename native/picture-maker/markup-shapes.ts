import type { Size } from './crop';
import type { MarkupText, SstvMarkupItem } from './markup';

/** What an item comes to on a picture of a certain size, in its pixels: for the editor, and for a page's canvas. */
type MarkupShape =
  | { readonly kind: 'area'; readonly x: number; readonly y: number; readonly size: Size; readonly colour: string }
  | {
      readonly kind: 'line';
      readonly path: string;
      readonly width: number;
      readonly colour: string;
      readonly opacity: number;
    }
  | LetteringShape;

export interface LetteringShape {
  readonly kind: 'lettering';
  readonly text: string;
  /** The left end or the middle of the baseline. */
  readonly x: number;
  readonly y: number;
  readonly align: MarkupText['align'];
  readonly size: number;
  readonly colour: string;
  /** Drawn first; null for an emoji, which needs none. */
  readonly outline: { readonly colour: string; readonly width: number } | null;
}

export const MARKER_OPACITY = 0.4;
const TEXT_OUTLINE = 0.14;
/** Below this a colour is too dark for a black outline. */
const DARK_LUMA = 96;
/** A line of no length has no ends to round. */
const DOT_LENGTH = 0.01;

export function shapeOf(item: SstvMarkupItem, { width, height }: Size): MarkupShape {
  const { colour } = item;
  switch (item.kind) {
    case 'box':
      return {
        kind: 'area',
        x: item.x * width,
        y: item.y * height,
        size: { width: item.w * width, height: item.h * height },
        colour,
      };
    case 'text': {
      const { text, align, sticker } = item;
      const size = item.size * height;
      const outline = { colour: outlineFor(colour), width: size * TEXT_OUTLINE };
      const place = { text, align, size, x: item.x * width, y: item.y * height };
      return sticker
        ? { kind: 'lettering', ...place, colour: '#FFFFFF', outline: null }
        : { kind: 'lettering', ...place, colour, outline };
    }
    case 'pen':
    case 'marker': {
      const opacity = item.kind === 'marker' ? MARKER_OPACITY : 1;
      return {
        kind: 'line',
        path: strokePath(item.points, { width, height }),
        width: item.width * height,
        colour,
        opacity,
      };
    }
  }
}

/** White around the dark colours, black around the others. */
export function outlineFor(colour: string): string {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((at) => Number.parseInt(colour.slice(at, at + 2), 16));
  return 0.299 * red + 0.587 * green + 0.114 * blue < DARK_LUMA ? '#FFFFFF' : '#000000';
}

/** As SVG has it. Also drawn on the interface thread, while the finger draws. */
export function strokePath(points: readonly number[], { width, height }: Size): string {
  'worklet';
  let path = '';
  for (let i = 0; i + 1 < points.length; i += 2) {
    path += `${i === 0 ? 'M' : 'L'}${points[i]! * width} ${points[i + 1]! * height}`;
  }
  return points.length === 2 ? `${path}h${DOT_LENGTH}` : path;
}
