/** Draws with the machine's own fonts what was to be drawn with these faces, which would not load. */
export type DrawWithSystemFonts = (faces: readonly string[]) => void;
