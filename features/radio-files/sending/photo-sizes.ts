import type { PhotoSize } from '../transfers/radio-files-state';

export type SmallerSize = Exclude<PhotoSize, 'original'>;

/** The longest side of each smaller copy of a photo, in pixels. */
export const PHOTO_SIDES: Readonly<Record<SmallerSize, number>> = { small: 480, medium: 800, large: 1280 };
export const SMALLER_SIZES: readonly SmallerSize[] = ['small', 'medium', 'large'];
/** As JPEG counts it. */
export const PHOTO_QUALITY = 72;
export const DEFAULT_PHOTO_SIZE: PhotoSize = 'small';

const LARGEST_FIRST: readonly PhotoSize[] = ['original', 'large', 'medium', 'small'];

interface SourcePhoto {
  readonly width: number;
  readonly height: number;
  readonly bytes: number;
}

/** Whether a copy saves anything. */
export function worthOffering(size: SmallerSize, source: SourcePhoto, copyBytes: number): boolean {
  return PHOTO_SIDES[size] < Math.max(source.width, source.height) && copyBytes < source.bytes;
}

/** The size that was chosen last, or where it isn't offered, the next smaller one. */
export function startingSize(stored: PhotoSize, offered: readonly PhotoSize[]): PhotoSize {
  const upToStored = LARGEST_FIRST.slice(LARGEST_FIRST.indexOf(stored));
  return upToStored.find((size) => offered.includes(size)) ?? offered.find((size) => size !== 'original') ?? 'original';
}
