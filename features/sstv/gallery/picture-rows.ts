/*
 * Turns pictures into one flat list, newest day first: a day's heading, then its pictures in lines
 * of up to three.
 */
import { byDay, type SstvPicture } from './sstv-gallery';

const PER_ROW = 3;

/** A line of the gallery: a day, or some of its pictures. */
export type PictureRow =
  | { readonly kind: 'day'; readonly key: string; readonly day: number }
  | { readonly kind: 'row'; readonly key: string; readonly pictures: readonly SstvPicture[] };

export function pictureRows(pictures: readonly SstvPicture[]): readonly PictureRow[] {
  return byDay(pictures).flatMap(({ day, pictures: ofDay }) => [
    { kind: 'day', key: `day-${day}`, day },
    ...Array.from({ length: Math.ceil(ofDay.length / PER_ROW) }, (_, i): PictureRow => {
      // Seven pictures make ceil(7 / 3) = 3 lines of 3, 3 and 1, so no line is empty and `row[0]`
      // exists.
      const row = ofDay.slice(i * PER_ROW, (i + 1) * PER_ROW);
      return { kind: 'row', key: `row-${row[0]!.id}`, pictures: row };
    }),
  ]);
}
