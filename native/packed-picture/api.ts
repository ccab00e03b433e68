import type { ComponentType } from 'react';
import type { ImageRequireSource } from 'react-native';

interface PackedPictureProps {
  /** What importing the picture's file gives. */
  readonly source: ImageRequireSource;
  readonly size: number;
  /** Said by screen readers, which pass over a picture without one. */
  readonly label?: string;
}

/** A square picture that comes with the app. It shows at once, as rows that scroll into view need it. */
export type PackedPictureComponent = ComponentType<PackedPictureProps>;
