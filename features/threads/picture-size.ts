import { useEffect, useState } from 'react';
import { Image } from 'react-native';
import type { PictureSize } from './thumbnail';

/** By address. A picture keeps its size, and rows come back into sight many times. */
const sizes = new Map<string, PictureSize>();

/** The size of a picture in pixels; null when it can't be read. Never rejects. */
export async function pictureSize(uri: string): Promise<PictureSize | null> {
  const known = sizes.get(uri);
  if (known) return known;
  const size = await new Promise<PictureSize | null>((resolve) => {
    Image.getSize(
      uri,
      (width, height) => resolve({ width, height }),
      () => resolve(null),
    );
  });
  if (size) sizes.set(uri, size);
  return size;
}

/** Null until it is known. */
export function usePictureSize(uri: string | null): PictureSize | null {
  const [read, setRead] = useState<{ readonly uri: string; readonly size: PictureSize | null } | null>(null);
  useEffect(() => {
    if (uri === null || sizes.has(uri)) return;
    let wanted = true;
    void pictureSize(uri).then((size) => wanted && setRead({ uri, size }));
    return () => {
      wanted = false;
    };
  }, [uri]);
  if (uri === null) return null;
  return sizes.get(uri) ?? (read?.uri === uri ? read.size : null);
}
