import { timeOfDay } from '../../../foundation/time/timing';
import {
  CHARACTER_WIDTH,
  type MarkupBox,
  type MarkupText,
  type SstvMarkupItem,
} from '../../../native/picture-maker/markup';

/** The colours, sizes and stickers that the editor offers, and what it does to the items of a picture. */

export const MARKUP_COLOURS = ['#FFFFFF', '#000000', '#FFE600', '#FF2D2D', '#00E5FF', '#2EE65A'] as const;

/** The small, the middle and the large one of each. */
export const SIZE_CHOICES = [0, 1, 2] as const;
export type SizeChoice = (typeof SIZE_CHOICES)[number];
export const PEN_WIDTHS = [0.014, 0.025, 0.045] as const;
export const MARKER_WIDTHS = [0.05, 0.085, 0.13] as const;
export const TEXT_SIZES = [0.075, 0.11, 0.15] as const;
export const STICKER_SIZES = [0.18, 0.28, 0.42] as const;

export const STICKERS: readonly string[] = `
  📻 📡 🛰️ 🚀 🌍 🌎 🌏 🌕
  ⭐ ✨ ☀️ 🌙 ⚡ 🌧️ ❄️ 🌈
  👋 👍 🙌 🎉 ❤️ 😀 😎 🤓
  🏔️ 🌲 🏕️ 🌊 🚗 ✈️ 🚁 🏠
  🎄 🎃 🦃 🐶 🐱 🦅 ☕ 🍕
  ✅ ❗ ❓ ➡️ ⬅️ ⬆️ ⬇️ 📍
`
  .trim()
  .split(/\s+/);

/** How far apart two points of a stroke are at least, as a share of the picture's height. */
export const MIN_POINT_STEP = 0.004;

const MIN_TEXT_SIZE = 0.045;
const MAX_TEXT_SIZE = 0.8;
const MIN_STROKE_WIDTH = 0.008;
const MAX_STROKE_WIDTH = 0.2;
const MIN_DRAWN_SIDE = 0.01;
const MIN_SCALED_SIDE = 0.02;
/** How many characters wide an emoji is: it is as wide as high. */
const STICKER_CHARACTERS = 1 / CHARACTER_WIDTH;
const ABOVE_BASELINE = 0.85;
const BELOW_BASELINE = 0.25;
/** A finger hits what it misses by this share of the picture's height. */
const TOLERANCE = 0.04;

export interface Point {
  readonly x: number;
  readonly y: number;
}

interface Bounds {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

let made = 0;

export function newId(): string {
  made++;
  return `m${timeOfDay().toString(36)}${made}`;
}

/** Finer than any pixel, in fewer digits. */
export function rounded(value: number): number {
  return Math.round(value * 10_000) / 10_000;
}

/** In the middle of the picture. */
export function stickerItem(emoji: string): MarkupText {
  const size = STICKER_SIZES[1];
  const y = 0.5 + 0.35 * size;
  const look = { size, colour: '#FFFFFF', align: 'center', sticker: true } as const;
  return { kind: 'text', id: newId(), text: emoji, x: 0.5, y, ...look };
}

export function boxFrom(id: string, from: Point, to: Point, colour: string): MarkupBox {
  return {
    kind: 'box',
    id,
    x: Math.min(from.x, to.x),
    y: Math.min(from.y, to.y),
    w: Math.max(MIN_DRAWN_SIDE, Math.abs(to.x - from.x)),
    h: Math.max(MIN_DRAWN_SIDE, Math.abs(to.y - from.y)),
    colour,
  };
}

/** Where a text stands, as far as its length tells. */
export function textBounds({ text, x, y, size, align, sticker }: MarkupText, aspect: number): Bounds {
  const characters = sticker ? STICKER_CHARACTERS : Math.max(1, text.length);
  const width = (characters * CHARACTER_WIDTH * size) / aspect;
  const left = align === 'center' ? x - width / 2 : x;
  return { left, right: left + width, top: y - ABOVE_BASELINE * size, bottom: y + BELOW_BASELINE * size };
}

/** What the editor frames when the item is selected. */
export function boundsOf(item: SstvMarkupItem, aspect: number): Bounds {
  switch (item.kind) {
    case 'text':
      return textBounds(item, aspect);
    case 'box':
      return { left: item.x, top: item.y, right: item.x + item.w, bottom: item.y + item.h };
    default: {
      const { left, top, right, bottom } = extentOf(item.points);
      const half = item.width / 2;
      return { left: left - half / aspect, top: top - half, right: right + half / aspect, bottom: bottom + half };
    }
  }
}

/** The topmost item at a point. */
export function itemAt(
  items: readonly SstvMarkupItem[],
  point: Point,
  aspect: number,
  tolerance = TOLERANCE,
): SstvMarkupItem | undefined {
  return items.findLast((item) => isAt(item, point, aspect, tolerance));
}

function isAt(item: SstvMarkupItem, { x, y }: Point, aspect: number, tolerance: number): boolean {
  if (item.kind === 'pen' || item.kind === 'marker') {
    return distanceTo(item.points, { x, y }, aspect) <= item.width / 2 + tolerance;
  }
  const spare = item.kind === 'text' ? tolerance / 2 : 0;
  const { left, top, right, bottom } = boundsOf(item, aspect);
  return x >= left - spare / aspect && x <= right + spare / aspect && y >= top - spare && y <= bottom + spare;
}

/** From a point to the nearest one of a stroke, as a share of the picture's height. */
function distanceTo(points: readonly number[], { x, y }: Point, aspect: number): number {
  let nearest = Number.POSITIVE_INFINITY;
  for (let i = 0; i < points.length; i += 2) {
    const next = Math.min(i + 2, points.length - 2);
    const [fromX, fromY] = [points[i]! * aspect, points[i + 1]!];
    const [alongX, alongY] = [points[next]! * aspect - fromX, points[next + 1]! - fromY];
    const [offX, offY] = [x * aspect - fromX, y - fromY];
    const length = alongX ** 2 + alongY ** 2;
    const share = length === 0 ? 0 : clamp((offX * alongX + offY * alongY) / length, 0, 1);
    nearest = Math.min(nearest, Math.hypot(offX - share * alongX, offY - share * alongY));
  }
  return nearest;
}

export function moved<Item extends SstvMarkupItem>(item: Item, dx: number, dy: number): Item;
export function moved(item: SstvMarkupItem, dx: number, dy: number): SstvMarkupItem {
  if (item.kind === 'text' || item.kind === 'box') return { ...item, x: item.x + dx, y: item.y + dy };
  return { ...item, points: item.points.map((value, i) => value + (i % 2 === 0 ? dx : dy)) };
}

/** A text grows from its anchor, everything else from its middle. */
export function scaled(item: SstvMarkupItem, factor: number): SstvMarkupItem {
  switch (item.kind) {
    case 'text':
      return { ...item, size: clamp(item.size * factor, MIN_TEXT_SIZE, MAX_TEXT_SIZE), autoSize: false };
    case 'box': {
      const w = Math.max(MIN_SCALED_SIDE, item.w * factor);
      const h = Math.max(MIN_SCALED_SIDE, item.h * factor);
      return { ...item, x: item.x + (item.w - w) / 2, y: item.y + (item.h - h) / 2, w, h };
    }
    default: {
      const { left, top, right, bottom } = extentOf(item.points);
      const middle = [(left + right) / 2, (top + bottom) / 2] as const;
      const points = item.points.map((value, i) => {
        const centre = middle[i % 2 === 0 ? 0 : 1];
        return centre + (value - centre) * factor;
      });
      return { ...item, points, width: clamp(item.width * factor, MIN_STROKE_WIDTH, MAX_STROKE_WIDTH) };
    }
  }
}

function extentOf(points: readonly number[]): Bounds {
  const across = points.filter((_, i) => i % 2 === 0);
  const down = points.filter((_, i) => i % 2 === 1);
  // A long stroke has more points than a call may have arguments.
  const least = (values: readonly number[]) => values.reduce((a, b) => Math.min(a, b));
  const most = (values: readonly number[]) => values.reduce((a, b) => Math.max(a, b));
  return { left: least(across), top: least(down), right: most(across), bottom: most(down) };
}

function clamp(value: number, least: number, most: number): number {
  return Math.min(most, Math.max(least, value));
}

/** The list with another version of one of its items, at the same place. */
export function replaced(items: readonly SstvMarkupItem[], item: SstvMarkupItem): readonly SstvMarkupItem[] {
  return items.map((one) => (one.id === item.id ? item : one));
}
