/** The arithmetic of a picture that is enlarged and moved with the fingers. Gestures call it on the interface thread. */

export interface Size {
  readonly width: number;
  readonly height: number;
}

export const MAX_SCALE = 5;
/** How far a pinch may go before it is brought back: a quarter beyond each end. */
export const PINCH_MIN = 0.8;
export const PINCH_MAX = 6.25;
export const DOUBLE_TAP_SCALE = 2.5;

/** The picture fitted whole into the frame. One without a size yet counts as filling it. */
export function containedSize(picture: Size | null, frame: Size): Size {
  'worklet';
  if (!picture || !(picture.width > 0) || !(picture.height > 0)) return frame;
  const scale = Math.min(frame.width / picture.width, frame.height / picture.height);
  return { width: picture.width * scale, height: picture.height * scale };
}

/** How far the picture may be moved each way before an edge of it comes into view. */
export function panLimit(drawn: Size, frame: Size, scale: number): { x: number; y: number } {
  'worklet';
  return {
    x: Math.max(0, (drawn.width * scale - frame.width) / 2),
    y: Math.max(0, (drawn.height * scale - frame.height) / 2),
  };
}

export function clampOffset(offset: number, limit: number): number {
  'worklet';
  return Math.min(limit, Math.max(-limit, offset));
}

/** Beyond the limit the picture follows the finger by a third. */
export function rubberBand(offset: number, limit: number): number {
  'worklet';
  const beyond = Math.abs(offset) - limit;
  return beyond <= 0 ? offset : Math.sign(offset) * (limit + beyond / 3);
}

/** The offset, on one axis, that keeps the point under the fingers there while the scale changes. */
export function anchoredOffset(
  startOffset: number,
  startScale: number,
  startFocal: number,
  scale: number,
  focal: number,
): number {
  'worklet';
  return focal - (scale / startScale) * (startFocal - startOffset);
}
