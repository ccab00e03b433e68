/*
 * Shrinks a drawn picture in a real browser and looks at the pixels of the result. The drawing,
 * the shrinking and the measuring all happen inside one evaluate call, which hands back only plain
 * values for comparison. The last copy is made after the page's canvas has been spoiled, so it has
 * to come after the two good ones.
 */
import { expect, test } from 'vitest';
import type { SmallerPictures } from '../../native/smaller-picture/api';
import { openBrowser } from './browser';
import { serveModules } from './module-page';

declare global {
  var smallerPictures: SmallerPictures;
}

const PAGE = `
  import { smallerPictures } from './native/smaller-picture';
  globalThis.smallerPictures = smallerPictures;
`;

test('a smaller copy is a JPEG of the whole picture, white where that is transparent', async () => {
  const [browser, served] = await Promise.all([openBrowser(), serveModules(PAGE)]);
  const page = await browser.newPage();
  await page.goto(served.address);
  await page.waitForFunction(() => 'smallerPictures' in globalThis);
  const copies = await page.evaluate(async () => {
    // Its lower right quarter is red, the rest transparent.
    const source = new OffscreenCanvas(300, 100);
    const pen = source.getContext('2d')!;
    pen.fillStyle = '#ff0000';
    pen.fillRect(150, 50, 150, 50);
    // Without a type, the canvas is written as PNG, which keeps the transparent part.
    const bytes = new Uint8Array(await (await source.convertToBlob()).arrayBuffer());

    async function copy(longestSide: number) {
      const { bytes: jpeg, ...sides } = await smallerPictures.shrink({ bytes }, longestSide, 90);
      const blob = new Blob([jpeg], { type: 'image/jpeg' });
      const shown = await createImageBitmap(blob);
      const canvas = new OffscreenCanvas(shown.width, shown.height).getContext('2d')!;
      canvas.drawImage(shown, 0, 0);
      // The point is given as fractions of the sides, so one pair fits both sizes: 0.75 and 0.75
      // is pixel 22, 7 in the copy of 30 by 10. The bounds leave room for the small changes of
      // colour that JPEG makes.
      const isRed = (x: number, y: number) => {
        const [red = 0, green = 0] = canvas.getImageData(x * shown.width, y * shown.height, 1, 1).data;
        return red > 200 && green < 60;
      };
      return { ...sides, head: [...jpeg.subarray(0, 2)], red: [isRed(0.25, 0.25), isRed(0.75, 0.75)] };
    }
    const copies = [await copy(30), await copy(1000)];
    // Only the ordinary canvas is changed. The drawing and measuring here use OffscreenCanvas,
    // which has a prototype of its own.
    CanvasRenderingContext2D.prototype.getImageData = () =>
      new ImageData(new Uint8ClampedArray([226, 221, 130, 119]), 1);
    return [...copies, await copy(30).catch((error) => error.message)];
  });
  // A JPEG begins with the bytes ff d8. The sides shrink in proportion, from 300 by 100 to 30 by
  // 10, and a limit of 1000 enlarges nothing.
  const common = { sourceWidth: 300, sourceHeight: 100, head: [0xff, 0xd8], red: [false, true] };
  expect(copies).toEqual([
    { ...common, width: 30, height: 10 },
    { ...common, width: 300, height: 100 },
    // From a browser that hides from pages what they draw, nobody is sent the noise.
    'This browser hides pictures',
  ]);
  await browser.close();
  served.stop();
});
