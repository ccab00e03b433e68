import { useState } from 'react';
import type { LayoutChangeEvent } from 'react-native';

interface Size {
  readonly width: number;
  readonly height: number;
}

/** The size that a view was given, in whole points; null before that. The function is its `onLayout`. */
export function useLaidOutSize(): [Size | null, (event: LayoutChangeEvent) => void] {
  const [size, setSize] = useState<Size | null>(null);
  return [
    size,
    ({ nativeEvent: { layout } }) => {
      const [width, height] = [Math.round(layout.width), Math.round(layout.height)];
      if (width !== size?.width || height !== size.height) setSize({ width, height });
    },
  ];
}
