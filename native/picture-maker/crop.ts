/** How a photo lies in the picture. The editor's gestures work it out on the interface thread. */
export interface SstvCrop {
  /** At 1 the photo just covers the picture. */
  readonly zoom: number;
  /** The point of the photo that lies in the middle, as shares of its width and height. */
  readonly centreX: number;
  readonly centreY: number;
}

export interface Size {
  readonly width: number;
  readonly height: number;
}

export interface Placed extends Size {
  readonly left: number;
  readonly top: number;
}

const MAX_ZOOM = 4;
export const DEFAULT_CROP: SstvCrop = { zoom: 1, centreX: 0.5, centreY: 0.5 };

/** Where the whole photo lies, from the frame's upper left corner. */
export function placeIn({ zoom, centreX, centreY }: SstvCrop, frame: Size, photo: Size): Placed {
  'worklet';
  const scale = Math.max(frame.width / photo.width, frame.height / photo.height) * zoom;
  const width = photo.width * scale;
  const height = photo.height * scale;
  return { width, height, left: frame.width / 2 - centreX * width, top: frame.height / 2 - centreY * height };
}

/** The zoom at which the whole photo just has room. */
export function fitZoom(frame: Size, photo: Size): number {
  'worklet';
  const across = frame.width / photo.width;
  const down = frame.height / photo.height;
  return Math.min(across, down) / Math.max(across, down);
}

// Before its first use: what may run on the interface thread is not hoisted.
function clampCentre(centre: number, frame: number, shown: number): number {
  'worklet';
  if (shown <= frame) return 0.5;
  const half = frame / (2 * shown);
  return Math.min(1 - half, Math.max(half, centre));
}

/** The nearest crop that leaves no band beside the photo, except where the photo is too small to fill the frame. */
export function clampCrop(crop: SstvCrop, frame: Size, photo: Size): SstvCrop {
  'worklet';
  const zoom = Math.min(MAX_ZOOM, Math.max(fitZoom(frame, photo), crop.zoom));
  const { width, height } = placeIn({ ...crop, zoom }, frame, photo);
  return {
    zoom,
    centreX: clampCentre(crop.centreX, frame.width, width),
    centreY: clampCentre(crop.centreY, frame.height, height),
  };
}
