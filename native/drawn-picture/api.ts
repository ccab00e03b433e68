import type { View } from 'react-native';

interface PictureSize {
  readonly width: number;
  readonly height: number;
}

/** Makes pictures of what is on the screen. */
export interface DrawnPictures {
  /** False in a build from before this ability was added. */
  canDraw(): boolean;
  /** The view as the bytes of a PNG of that many pixels. */
  draw(view: View, pixels: PictureSize): Promise<Uint8Array<ArrayBuffer>>;
}
