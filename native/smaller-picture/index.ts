/*
 * Shrinks pictures through a native module and returns the JPEG's bytes with both sizes. The
 * module works on files, so bytes that come without an address are written to the cache first.
 * Both temporary files are deleted, also after a failure.
 */
import { File, Paths } from 'expo-file-system';
import { linkModules } from '../link-modules';
import type { SmallerPictures } from './api';

const shrinker = linkModules.audioModem;

export const smallerPictures: SmallerPictures = {
  canShrink: () => typeof shrinker?.shrinkPicture === 'function',

  async shrink({ bytes, uri }, longestSide, quality) {
    if (!shrinker?.shrinkPicture) throw new Error('This build cannot make pictures smaller');
    // Null when the caller's own file is used, so the finally block never deletes that one.
    const source = uri === undefined ? writeSource(bytes) : null;
    try {
      const made = await shrinker.shrinkPicture(source?.uri ?? uri!, longestSide, quality);
      const { width, height, sourceWidth, sourceHeight } = made;
      const copy = new File(made.uri);
      const jpeg = await copy.bytes().finally(() => copy.delete());
      return { bytes: jpeg, width, height, sourceWidth, sourceHeight };
    } finally {
      source?.delete();
    }
  },
};

function writeSource(bytes: Uint8Array): File {
  const file = new File(Paths.cache, `radio-photo-${Date.now()}`);
  file.create({ overwrite: true });
  file.write(bytes);
  return file;
}
