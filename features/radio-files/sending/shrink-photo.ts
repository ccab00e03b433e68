/*
 * Makes smaller JPEG copies of a picked photo through the native module. canShrinkPhotos tells
 * beforehand whether the device can do that, and shrinkPhoto checks it again before it hands the
 * photo over with the side and quality for the wanted size.
 */
import { smallerPictures } from '../../../native/smaller-picture';
import type { SmallerCopy } from '../../../native/smaller-picture/api';
import { shrunkName } from '../file-names';
import { PHOTO_QUALITY, PHOTO_SIDES, type SmallerSize } from './photo-sizes';

export interface ShrunkPhoto extends Omit<SmallerCopy, 'bytes'> {
  readonly file: { readonly name: string; readonly mimeType: string; readonly bytes: Uint8Array<ArrayBuffer> };
}

export function canShrinkPhotos(): boolean {
  return smallerPictures.canShrink();
}

interface PickedPhoto {
  readonly name: string;
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly uri?: string;
}

/** Null for a picture that this device can't read. */
export async function shrinkPhoto(photo: PickedPhoto, size: SmallerSize): Promise<ShrunkPhoto | null> {
  if (!canShrinkPhotos()) return null;
  try {
    // The bytes move into `file`, next to their new name, and the other fields pass through
    // unchanged; that is why ShrunkPhoto omits `bytes`.
    const { bytes, ...sides } = await smallerPictures.shrink(photo, PHOTO_SIDES[size], PHOTO_QUALITY);
    return { file: { name: shrunkName(photo.name), mimeType: 'image/jpeg', bytes }, ...sides };
  } catch {
    // Any failure ends as null, so sizesOf skips this size and goes on with the next.
    return null;
  }
}
