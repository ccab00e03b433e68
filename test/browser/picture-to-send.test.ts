/*
 * Makes pictures with the app's picture maker in a real browser and compares the colours of single
 * pixels. The page draws a photo that is half red and half green, so a colour tells which part of
 * it is shown. Each case changes a few fields of one common order, and colourAt() returns the size
 * of the photo followed by the colours found.
 */
import { expect, test } from 'vitest';
import type { PictureMaker } from '../../native/picture-maker/api';
import type { SstvMarkupItem } from '../../native/picture-maker/markup';
import { openBrowser } from './browser';
import { serveModules } from './module-page';

declare global {
  var pictureMaker: PictureMaker;
}

const PAGE = `
  import { pictureMaker } from './native/picture-maker';
  globalThis.pictureMaker = pictureMaker;
`;

/**
 * Places and sizes are fractions of the picture. At 320 × 240 the box covers x 32 to 96 and y 24
 * to 72, so the point 0.2, 0.2 is its middle. The pen has a single point and must still leave a
 * dot.
 */
const MARKUP: readonly SstvMarkupItem[] = [
  { kind: 'box', id: 'a', x: 0.1, y: 0.1, w: 0.2, h: 0.2, colour: '#00E5FF' },
  { kind: 'marker', id: 'b', points: [0.6, 0.2, 0.9, 0.2], width: 0.1, colour: '#000000' },
  { kind: 'pen', id: 'c', points: [0.2, 0.8], width: 0.1, colour: '#FFE600' },
  { kind: 'text', id: 'd', text: 'I', x: 0.5, y: 0.8, size: 0.8, colour: '#000000', align: 'center' },
];

test('a picture shows its part of the photo, and over it what was drawn, each in its place', async () => {
  const [browser, served] = await Promise.all([openBrowser(), serveModules(PAGE)]);
  const page = await browser.newPage();
  await page.goto(served.address);
  await page.waitForFunction(() => 'pictureMaker' in globalThis);
  // This function runs in the page and can't see the constants of the test, so the markup is
  // passed as an argument.
  const colours = await page.evaluate(async (markup) => {
    // Its left half is red, its right half green.
    const photo = document.createElement('canvas');
    // At zoom 1 the photo fills the picture: 200 pixels of height become 240, the width becomes
    // 960, and a third of it is seen. Around the middle that is 267 to 533, red and green; around
    // 0.75 it is 467 to 733, all green.
    Object.assign(photo, { width: 800, height: 200 });
    const paint = photo.getContext('2d')!;
    paint.fillStyle = '#ff0000';
    paint.fillRect(0, 0, 400, 200);
    paint.fillStyle = '#00ff00';
    paint.fillRect(400, 0, 400, 200);
    const order = {
      mode: 'Small',
      modesJson: JSON.stringify([{ name: 'Small', width: 320, height: 240 }]),
      source: photo.toDataURL(),
      cardColour: 0x1f3a5f,
      markupJson: '',
      zoom: 1,
      centreX: 0.5,
      centreY: 0.5,
    };

    async function colourAt(points: readonly (readonly [number, number])[], changes: Partial<typeof order>) {
      const made = await pictureMaker.sstvMakePicture({ ...order, ...changes });
      if (typeof made === 'string') throw new Error('The size of the photo is missing');
      const shown = new Image();
      shown.src = made.uri;
      await shown.decode();
      const pen = new OffscreenCanvas(320, 240).getContext('2d')!;
      pen.drawImage(shown, 0, 0);
      // Points are fractions too: 0.95, 0.5 reads the pixel at 304, 120. Opacity is left out.
      const found = points.map(([x, y]) => [...pen.getImageData(x * 320, y * 240, 1, 1).data].slice(0, 3).join(' '));
      return [`${made.photoWidth} × ${made.photoHeight}`, ...found];
    }

    const sides = [
      [0.05, 0.5],
      [0.95, 0.5],
    ] as const;
    return {
      whole: await colourAt(sides, {}),
      rightHalf: await colourAt(sides, { centreX: 0.75 }),
      // Smaller than the picture, with a band above.
      fitted: await colourAt([[0.05, 0.1], ...sides], { zoom: 1 / 3 }),
      card: await colourAt(sides, { source: '' }),
      drawnOver: await colourAt(
        [
          [0.2, 0.2],
          [0.75, 0.2],
          [0.2, 0.8],
          [0.5, 0.6],
        ],
        { markupJson: JSON.stringify(markup), centreX: 0.25 },
      ),
    };
  }, MARKUP);
  const [red, green] = ['255 0 0', '0 255 0'];
  // At zoom 1/3 the photo is 80 pixels high and starts at 80, so y 24 is in the black band. The
  // card colour 0x1f3a5f is 31 58 95. The black marker lets the red through at 0.6 of its
  // strength, 153 of 255, while the other marks cover it fully.
  expect(colours).toEqual({
    whole: ['800 × 200', red, green],
    rightHalf: ['800 × 200', green, green],
    fitted: ['800 × 200', '0 0 0', red, green],
    card: ['0 × 0', '31 58 95', '31 58 95'],
    drawnOver: ['800 × 200', '0 229 255', '153 0 0', '255 230 0', '0 0 0'],
  });
  await browser.close();
  served.stop();
});
