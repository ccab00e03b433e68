import type { DrawWithSystemFonts } from './api';

/** Phones draw a face that they don't have with their system font anyway. */
export const drawWithSystemFonts: DrawWithSystemFonts = () => {};
