export interface PictureSize {
  readonly width: number;
  readonly height: number;
}

/** The place of a picture whose size isn't known yet. */
export const THUMBNAIL_PLACEHOLDER: PictureSize = { width: 200, height: 150 };

const LEAST_SIDE = 64;

/** The size of a picture inside a box. It is never enlarged, but has to stay large enough for a finger. */
export function fitThumbnail(
  width: number,
  height: number,
  boxWidth: number,
  boxHeight: number,
  leastSide = LEAST_SIDE,
): PictureSize {
  if (!(width > 0 && height > 0 && boxWidth > 0 && boxHeight > 0)) return THUMBNAIL_PLACEHOLDER;
  const scale = Math.min(boxWidth / width, boxHeight / height, 1);
  const fitted = (side: number) => Math.max(leastSide, Math.round(side * scale));
  return { width: fitted(width), height: fitted(height) };
}
