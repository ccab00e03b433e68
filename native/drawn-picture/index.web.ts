import { toBlob } from 'html-to-image';
import type { DrawnPictures } from './api';

/** Only Safari needs more than one. A picture that changes that often has something in it that moves. */
const MOST_TIMES = navigator.vendor.startsWith('Apple') ? 5 : 1;

export const drawnPictures: DrawnPictures = {
  canDraw: () => true,
  async draw(view, { width, height }) {
    // On a page a view is its element.
    const element = view as unknown as HTMLElement;
    const options = {
      canvasWidth: width,
      canvasHeight: height,
      pixelRatio: 1,
      // Wherever it stands on the page, it fills the picture.
      style: { position: 'static', transform: 'none', margin: '0' },
    };
    let picture = await toBlob(element, options);
    // Safari leaves out the pictures in it until it has read them, and does not tell when that is.
    for (let times = 1; times < MOST_TIMES; times++) {
      const before = picture?.size;
      picture = await toBlob(element, options);
      if (picture?.size === before) break;
    }
    if (!picture) throw new Error('');
    return new Uint8Array(await picture.arrayBuffer());
  },
};
