/**
 * What lies over a picture to send. Places are shares of its width and height, sizes and widths shares of its height, so
 * one list suits every mode and every screen. The last item lies on top.
 */
export type SstvMarkupItem = MarkupText | MarkupStroke | MarkupBox;

/** One line of text, or an emoji. */
export interface MarkupText {
  readonly kind: 'text';
  readonly id: string;
  /** Empty where a role stands for it. */
  readonly text: string;
  /** Its left end or its middle. */
  readonly x: number;
  /** Its baseline. */
  readonly y: number;
  readonly size: number;
  /** "#FFE600", as every colour here. */
  readonly colour: string;
  readonly align: 'left' | 'center';
  /** Shows the station's callsign, or the operator's line. */
  readonly role?: 'callsign' | 'line';
  /** The size follows from the length of what the role shows. */
  readonly autoSize?: boolean;
  readonly sticker?: true;
}

interface MarkupStroke {
  /** A marker lets the picture shine through. */
  readonly kind: 'pen' | 'marker';
  readonly id: string;
  /** x and y in turns; a single point is a dot. */
  readonly points: readonly number[];
  readonly width: number;
  readonly colour: string;
}

export interface MarkupBox {
  readonly kind: 'box';
  readonly id: string;
  /** The upper left corner. */
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
  readonly colour: string;
}

/** What the roles stand for. */
export interface MarkupWords {
  /** Empty when none goes on the picture. */
  readonly callsign: string;
  readonly line: string;
}

/** A character is taken to be this share of its size wide. */
export const CHARACTER_WIDTH = 0.6;
/** As much of the width as a text that sizes itself fills. */
const FILL = 0.92;
const CARD_LINE_SIZE = 0.09;
const PHOTO_LINE_SIZE = 0.075;
const PHOTO_INSET = 0.04;

/** The largest size up to `base` at which the text has room. `aspect` is the picture's width by its height. */
export function fittedSize(text: string, base: number, aspect: number, fill = FILL): number {
  return Math.min(base, (fill * aspect) / (Math.max(1, text.length) * CHARACTER_WIDTH));
}

/** What a new picture begins with: the callsign and the operator's line. */
export function defaultMarkup(isCard: boolean, aspect: number, line: string): readonly SstvMarkupItem[] {
  const common = { kind: 'text', text: '', colour: '#FFFFFF' } as const;
  const callsign = { ...common, id: 'callsign', role: 'callsign' } as const;
  const words = { ...common, id: 'line', role: 'line', autoSize: true } as const;
  if (isCard) {
    return [
      { ...callsign, x: 0.5, y: 0.566, size: 0.22, align: 'center' },
      { ...words, x: 0.5, y: 0.71, size: fittedSize(line, CARD_LINE_SIZE, aspect, 0.9), align: 'center' },
    ];
  }
  const x = PHOTO_INSET / aspect;
  return [
    { ...callsign, x, y: 0.1505, size: 0.13, align: 'left' },
    { ...words, x, y: 1 - PHOTO_INSET, size: fittedSize(line, PHOTO_LINE_SIZE, aspect), align: 'left' },
  ];
}

/** The items as they are drawn: roles have their words, and those without any are left out. */
export function resolveMarkup(
  items: readonly SstvMarkupItem[],
  words: MarkupWords,
  aspect: number,
): readonly SstvMarkupItem[] {
  return items.flatMap((item) => {
    if (item.kind !== 'text' || !item.role) return [item];
    const text = words[item.role].trim();
    if (text === '') return [];
    return [{ ...item, text, size: item.autoSize ? fittedSize(text, largestSize(item), aspect) : item.size }];
  });
}

function largestSize({ role, align, size }: MarkupText): number {
  if (role === 'callsign') return size;
  return align === 'center' ? CARD_LINE_SIZE : PHOTO_LINE_SIZE;
}
