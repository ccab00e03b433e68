/*
 * Lists, for each of three font names, four files of Noto Sans, each with the Unicode ranges it is
 * meant for. `faces` builds the four entries of a name, and the ranges are the same for all names.
 */
import cyrillicItalic from '@fontsource/noto-sans/files/noto-sans-cyrillic-400-italic.woff2';
import cyrillicRegular from '@fontsource/noto-sans/files/noto-sans-cyrillic-400-normal.woff2';
import cyrillicMedium from '@fontsource/noto-sans/files/noto-sans-cyrillic-500-normal.woff2';
import greekItalic from '@fontsource/noto-sans/files/noto-sans-greek-400-italic.woff2';
import greekRegular from '@fontsource/noto-sans/files/noto-sans-greek-400-normal.woff2';
import greekMedium from '@fontsource/noto-sans/files/noto-sans-greek-500-normal.woff2';
import latinItalic from '@fontsource/noto-sans/files/noto-sans-latin-400-italic.woff2';
import latinRegular from '@fontsource/noto-sans/files/noto-sans-latin-400-normal.woff2';
import latinMedium from '@fontsource/noto-sans/files/noto-sans-latin-500-normal.woff2';
import extendedItalic from '@fontsource/noto-sans/files/noto-sans-latin-ext-400-italic.woff2';
import extendedRegular from '@fontsource/noto-sans/files/noto-sans-latin-ext-400-normal.woff2';
import extendedMedium from '@fontsource/noto-sans/files/noto-sans-latin-ext-500-normal.woff2';

/**
 * Ranges are hexadecimal and include both ends: "é" (U+E9) belongs here, "ő" (U+151) to the
 * extended file. U+131 and U+152-153 stand in both lists.
 */
const LATIN = ['U+0-FF', 'U+131', 'U+152-153', 'U+2C6', 'U+2DA', 'U+2DC', 'U+2000-206F', 'U+20AC', 'U+2122', 'U+2212'];
const EXTENDED = ['U+100-2BA', 'U+2BD-2C5', 'U+2C7-2CC', 'U+1E00-1E9F', 'U+1EF2-1EFF'];
/**
 * U+2116 is the numero sign "№", which lies far from the Cyrillic letters themselves.
 */
const CYRILLIC = ['U+400-45F', 'U+490-491', 'U+4B0-4B1', 'U+2116'];
const GREEK = ['U+370-3FF'];

/** The fonts that layers name. The browser's own stand in for every other script. */
export const PAGE_FONTS = {
  'Noto Sans Regular': faces(latinRegular, extendedRegular, cyrillicRegular, greekRegular),
  'Noto Sans Medium': faces(latinMedium, extendedMedium, cyrillicMedium, greekMedium),
  'Noto Sans Italic': faces(latinItalic, extendedItalic, cyrillicItalic, greekItalic),
};

/**
 * The order of the arguments decides which ranges a file gets. As all four are `unknown`, the type
 * checker wouldn't notice two of them swapped.
 */
function faces(latin: unknown, extended: unknown, cyrillic: unknown, greek: unknown) {
  return [
    { url: String(latin), 'unicode-range': LATIN },
    { url: String(extended), 'unicode-range': EXTENDED },
    { url: String(cyrillic), 'unicode-range': CYRILLIC },
    { url: String(greek), 'unicode-range': GREEK },
  ];
}
