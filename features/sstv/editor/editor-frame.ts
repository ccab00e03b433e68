import type { Placed, Size } from '../../../native/picture-maker/crop';
import type { Point } from './markup-edits';

/** Around the picture, on both sides together. */
const MARGIN = 40;

/** The picture as large as it has room in the middle of an area. Without any room its size is 0. */
export function frameIn(area: Size, aspect: number): Placed {
  const across = area.width - MARGIN;
  const down = area.height - MARGIN;
  const width = across <= 0 || down <= 0 ? 0 : Math.min(across, down * aspect);
  const height = width / aspect;
  return { width, height, left: (area.width - width) / 2, top: (area.height - height) / 2 };
}

/** A point of the area as shares of the picture, also beside it. */
export function pointIn(frame: Placed, { x, y }: Point): Point {
  'worklet';
  return { x: (x - frame.left) / frame.width, y: (y - frame.top) / frame.height };
}

/** Null for a point beside the picture. */
export function pointOn(frame: Placed, at: Point): Point | null {
  const { x, y } = pointIn(frame, at);
  return x >= 0 && x <= 1 && y >= 0 && y <= 1 ? { x, y } : null;
}
