import type { SstvChannel } from './sstv-mode';

export interface RgbPicture {
  readonly width: number;
  readonly height: number;
  /** Three bytes for each pixel, line by line from the top. */
  readonly pixels: Uint8Array;
}

// Brightness and colour differences as television has them: black is 16, white 235, and grey has differences of 128.

const WEIGHTS: Readonly<Record<SstvChannel, readonly [red: number, green: number, blue: number, base: number]>> = {
  R: [1, 0, 0, 0],
  G: [0, 1, 0, 0],
  B: [0, 0, 1, 0],
  Y: [0.25679, 0.50413, 0.09791, 16],
  Y2: [0.25679, 0.50413, 0.09791, 16],
  U: [-0.14822, -0.29099, 0.43922, 128],
  V: [0.43922, -0.36779, -0.07143, 128],
};

/** One channel of a line, from 0 to 255. */
export function channelOf({ width, pixels }: RgbPicture, line: number, channel: SstvChannel): Float32Array {
  const [red, green, blue, base] = WEIGHTS[channel];
  const values = new Float32Array(width);
  for (let x = 0, at = line * width * 3; x < width; x++, at += 3) {
    values[x] = base + red * pixels[at]! + green * pixels[at + 1]! + blue * pixels[at + 2]!;
  }
  return values;
}

/** Writes a line's colours where its pixels begin. */
export function paintRgb(pixels: Uint8Array, at: number, red: Float32Array, green: Float32Array, blue: Float32Array) {
  for (let x = 0; x < red.length; x++, at += 3) {
    pixels[at] = toByte(red[x]!);
    pixels[at + 1] = toByte(green[x]!);
    pixels[at + 2] = toByte(blue[x]!);
  }
}

export function paintYuv(pixels: Uint8Array, at: number, y: Float32Array, u: Float32Array, v: Float32Array) {
  for (let x = 0; x < y.length; x++, at += 3) {
    const grey = 1.16438 * (y[x]! - 16);
    const [blueDifference, redDifference] = [u[x]! - 128, v[x]! - 128];
    pixels[at] = toByte(grey + 1.59603 * redDifference);
    pixels[at + 1] = toByte(grey - 0.39176 * blueDifference - 0.81297 * redDifference);
    pixels[at + 2] = toByte(grey + 2.01723 * blueDifference);
  }
}

function toByte(value: number): number {
  return value <= 0 ? 0 : value >= 255 ? 255 : Math.round(value);
}
