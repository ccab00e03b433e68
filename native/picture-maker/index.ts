import type { PictureFont, PictureMaker } from './api';

/** Phones have it in the module that sends the pictures. */
export const pictureMaker: PictureMaker | null = null;

export const pictureFont: PictureFont = { fontWeight: 'bold' };
