/*
 * Appends a style sheet to the page's head that maps the given faces to local fonts.
 */
import type { DrawWithSystemFonts } from './api';
import { systemFontCss } from './font-faces';

export const drawWithSystemFonts: DrawWithSystemFonts = (faces) => {
  const sheet = document.createElement('style');
  sheet.textContent = systemFontCss(faces);
  document.head.append(sheet);
};
