import { once } from 'node:events';
import { PNG } from 'pngjs';
import type { RgbPicture } from '../../modem/sstv-colour';

/** Packed for speed: these pictures are full of noise, which nothing makes smaller. */
const PACKING = { colorType: 2, inputColorType: 2, inputHasAlpha: false, filterType: 2, deflateLevel: 1 } as const;

/** The pixels are free for others as soon as it is called. */
export async function encodePng({ width, height, pixels }: RgbPicture): Promise<Buffer> {
  const png = new PNG({ width, height, ...PACKING });
  png.data = Buffer.from(pixels);
  const pieces: Buffer[] = [];
  png.pack().on('data', (piece: Buffer) => pieces.push(piece));
  await once(png, 'end');
  return Buffer.concat(pieces);
}

export async function decodePng(file: Uint8Array): Promise<RgbPicture> {
  const { width, height, data } = await new Promise<PNG>((resolve, reject) => {
    new PNG().parse(Buffer.from(file), (error, png) => (error ? reject(error) : resolve(png)));
  });
  const pixels = new Uint8Array(width * height * 3);
  for (let from = 0, to = 0; from < data.length; from += 4) {
    pixels[to++] = data[from]!;
    pixels[to++] = data[from + 1]!;
    pixels[to++] = data[from + 2]!;
  }
  return { width, height, pixels };
}
