import { isRecord, parseJson } from '../../../foundation/json';

/** Where a floating button lies: how far its own edges are from the right and bottom edges of its area. */
export interface FloatPosition {
  readonly right: number;
  readonly bottom: number;
}

export interface FloatArea {
  readonly width: number;
  readonly height: number;
}

/** The nearest place at which the button is whole and keeps the gutter, as far as the area has room for that. */
export function clampFloat(position: FloatPosition, area: FloatArea, size: number, gutter: number): FloatPosition {
  'worklet';
  const within = (distance: number, length: number) =>
    Math.max(gutter, Math.min(distance, Math.max(gutter, length - size - gutter)));
  return { right: within(position.right, area.width), bottom: within(position.bottom, area.height) };
}

/** Moves to the right and downwards bring it nearer to those edges. */
export function movedFloat({ right, bottom }: FloatPosition, dx: number, dy: number): FloatPosition {
  'worklet';
  return { right: right - dx, bottom: bottom - dy };
}

/** Whether the middle of the button lies in the left half. */
export function floatOnLeft({ right }: FloatPosition, { width }: FloatArea, size: number): boolean {
  return width > 0 && right + size / 2 > width / 2;
}

export function floatOnTop({ bottom }: FloatPosition, { height }: FloatArea, size: number): boolean {
  return height > 0 && bottom + size / 2 > height / 2;
}

/** Null for a text that holds no position. */
export function parseFloatPosition(text: string): FloatPosition | null {
  const stored = parseJson(text);
  if (!isRecord(stored)) return null;
  const { right, bottom } = stored;
  return isDistance(right) && isDistance(bottom) ? { right, bottom } : null;
}

function isDistance(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value >= 0;
}
