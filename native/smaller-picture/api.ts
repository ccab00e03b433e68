interface SourcePicture {
  readonly bytes: Uint8Array<ArrayBuffer>;
  /** Where it lies already, for a phone. */
  readonly uri?: string;
}

export interface SmallerCopy {
  /** A JPEG. */
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly width: number;
  readonly height: number;
  readonly sourceWidth: number;
  readonly sourceHeight: number;
}

/** Makes pictures smaller, upright as people see them. */
export interface SmallerPictures {
  /** False in a build from before this ability was added. */
  canShrink(): boolean;
  /** A copy whose longer side has at most so many pixels. The quality is a percentage, as JPEG counts it. */
  shrink(picture: SourcePicture, longestSide: number, quality: number): Promise<SmallerCopy>;
}
