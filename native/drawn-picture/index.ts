/*
 * Captures a view natively as base64 text and decodes that into the PNG's bytes.
 */
import { TurboModuleRegistry } from 'react-native';
import { captureRef } from 'react-native-view-shot';
import { base64ToBytes } from '../../foundation/base64';
import type { DrawnPictures } from './api';

export const drawnPictures: DrawnPictures = {
  // The registry answers null for a module the build lacks.
  canDraw: () => TurboModuleRegistry.get('RNViewShot') !== null,
  draw: async (view, pixels) =>
    base64ToBytes(await captureRef(view, { ...pixels, format: 'png', quality: 1, result: 'base64' })),
};
