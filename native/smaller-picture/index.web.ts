import type { SmallerPictures } from './api';

export const smallerPictures: SmallerPictures = {
  canShrink: () => true,

  async shrink({ bytes }, longestSide, quality) {
    const source = await createImageBitmap(new Blob([bytes]));
    const { width: sourceWidth, height: sourceHeight } = source;
    const scale = Math.min(1, longestSide / Math.max(sourceWidth, sourceHeight));
    const [width, height] = [sourceWidth, sourceHeight].map((side) => Math.max(1, Math.round(side * scale))) as [
      number,
      number,
    ];
    const canvas = document.createElement('canvas');
    Object.assign(canvas, { width, height });
    const pen = canvas.getContext('2d')!;
    // Told to resist fingerprinting, Firefox gives a page noise in place of what it has drawn, older ones white.
    if (pen.getImageData(0, 0, 8, 8).data.some((value) => value > 8)) throw new Error('This browser hides pictures');
    // A JPEG has no transparency, and what is left empty turns black.
    pen.fillStyle = '#ffffff';
    pen.fillRect(0, 0, width, height);
    pen.imageSmoothingQuality = 'high';
    pen.drawImage(source, 0, 0, width, height);
    source.close();
    const jpeg = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', quality / 100));
    if (!jpeg) throw new Error('This browser makes no JPEG');
    return { bytes: new Uint8Array(await jpeg.arrayBuffer()), width, height, sourceWidth, sourceHeight };
  },
};
