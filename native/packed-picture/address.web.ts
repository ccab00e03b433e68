/*
 * Gives an imported picture's source as text, without downloading anything.
 */
import type { ImageRequireSource } from 'react-native';

export const pictureAddress = async (source: ImageRequireSource): Promise<string> => String(source);
