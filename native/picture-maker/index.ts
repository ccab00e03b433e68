import type { PictureFonts, PictureMaker } from './api';

/** Phones have it in the module that sends the pictures. */
export const pictureMaker: PictureMaker | null = null;

export const pictureFonts: PictureFonts = { letters: { fontWeight: 'bold' }, emoji: {} };
