/*
 * Draws a picture as a square at once, without the fade that Android adds to images.
 */
import { Image } from 'react-native';
import type { PackedPictureComponent } from './api';

export const PackedPicture: PackedPictureComponent = ({ source, size, label }) => (
  <Image
    source={source}
    fadeDuration={0}
    style={{ width: size, height: size }}
    accessible={label !== undefined}
    accessibilityLabel={label}
  />
);
