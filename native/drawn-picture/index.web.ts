import { toBlob } from 'html-to-image';
import type { DrawnPictures } from './api';

export const drawnPictures: DrawnPictures = {
  canDraw: () => true,
  async draw(view, { width, height }) {
    // On a page a view is its element.
    const element = view as unknown as HTMLElement;
    const picture = await toBlob(element, {
      canvasWidth: width,
      canvasHeight: height,
      pixelRatio: 1,
      // Wherever it stands on the page, it fills the picture.
      style: { position: 'static', transform: 'none', margin: '0' },
    });
    if (!picture) throw new Error('');
    return new Uint8Array(await picture.arrayBuffer());
  },
};
