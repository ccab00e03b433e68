import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { PbfWriter } from 'pbf';
import { chromium } from 'playwright-core';
import { command, Failure } from './command.mjs';
import { findChromium } from './find-chromium.mjs';
import { PROJECT } from './project.mjs';

/**
 * Draws the letters anew that the map of the phones writes with; a page draws them by itself:
 *
 *     node scripts/draw-map-letters.mjs
 *
 * The files are part of the project, so nobody needs this to build it.
 */

const FOLDER = join(PROJECT, 'assets/basemap/fonts');
const PACKAGE = join(PROJECT, 'node_modules/@fontsource/noto-sans');
const FONTS = {
  'Noto Sans Regular': '400-normal',
  'Noto Sans Medium': '500-normal',
  'Noto Sans Italic': '400-italic',
};
const SCRIPTS = ['latin', 'latin-ext', 'vietnamese', 'greek', 'cyrillic'];

/** One file holds this many characters. */
const RANGE = 256;
/** What the map expects: the size of the letters, the edge around them, and how far down their line begins. */
const SIZE = 24;
const EDGE = 3;
const LINE_TOP = 27;

await command(async () => {
  const executablePath = findChromium();
  if (!executablePath) throw new Failure('Drawing needs Chromium or Chrome. CHROMIUM may name the program.');
  const browser = await chromium.launch({ executablePath });
  try {
    const page = await browser.newPage();
    const library = readFileSync(join(PROJECT, 'node_modules/@mapbox/tiny-sdf/index.js'), 'utf8');
    await page.addScriptTag({ type: 'module', content: `${library}\nglobalThis.TinySDF = TinySDF;` });
    rmSync(FOLDER, { recursive: true, force: true });
    for (const [name, face] of Object.entries(FONTS)) await drawFont(page, name, face);
  } finally {
    await browser.close();
  }
});

async function drawFont(page, name, face) {
  const covered = JSON.parse(readFileSync(join(PACKAGE, 'unicode.json'), 'utf8'));
  const files = SCRIPTS.map((script) => ({
    unicodeRange: covered[script],
    bytes: readFileSync(join(PACKAGE, `files/noto-sans-${script}-${face}.woff2`)).toString('base64'),
  }));
  const characters = [...new Set(SCRIPTS.flatMap((script) => charactersOf(covered[script])))].sort((a, b) => a - b);
  const letters = await page.evaluate(drawn, { name, files, characters, size: SIZE, edge: EDGE });
  mkdirSync(join(FOLDER, name), { recursive: true });
  const rangeOf = ({ id }) => Math.floor(id / RANGE) * RANGE;
  const ranges = new Set(letters.map(rangeOf));
  let bytes = 0;
  for (const first of ranges) {
    const range = `${first}-${first + RANGE - 1}`;
    const file = encoded(
      name,
      range,
      letters.filter((letter) => rangeOf(letter) === first),
    );
    writeFileSync(join(FOLDER, name, `${range}.pbf`), file);
    bytes += file.length;
  }
  console.log(`${name}: ${letters.length} letters in ${ranges.size} files, ${Math.ceil(bytes / 1024)} KB`);
}

/** "U+0000-00FF,U+0131" */
function charactersOf(ranges) {
  return ranges.split(',').flatMap((range) => {
    const [first, last = first] = range
      .replace('U+', '')
      .split('-')
      .map((code) => Number.parseInt(code, 16));
    return Array.from({ length: last - first + 1 }, (_, index) => first + index);
  });
}

/** Runs in the browser. */
async function drawn({ name, files, characters, size, edge }) {
  for (const { unicodeRange, bytes } of files) {
    const face = new FontFace(name, `url(data:font/woff2;base64,${bytes})`, { unicodeRange });
    document.fonts.add(await face.load());
  }
  const pen = new globalThis.TinySDF({
    fontSize: size,
    buffer: edge,
    radius: 8,
    cutoff: 0.25,
    fontFamily: `"${name}"`,
  });
  return characters.map((id) => {
    const { data, ...letter } = pen.draw(String.fromCodePoint(id));
    return { id, ...letter, data: [...data] };
  });
}

function encoded(name, range, letters) {
  const file = new PbfWriter();
  file.writeMessage(1, (_, stack) => {
    stack.writeStringField(1, name);
    stack.writeStringField(2, range);
    for (const letter of letters) stack.writeMessage(3, writeLetter, letter);
  });
  return file.finish();
}

function writeLetter({ id, data, glyphWidth, glyphHeight, glyphLeft, glyphTop, glyphAdvance }, glyph) {
  glyph.writeVarintField(1, id);
  if (glyphWidth > 0 && glyphHeight > 0) glyph.writeBytesField(2, Uint8Array.from(data));
  glyph.writeVarintField(3, glyphWidth);
  glyph.writeVarintField(4, glyphHeight);
  glyph.writeSVarintField(5, glyphLeft);
  glyph.writeSVarintField(6, glyphTop - LINE_TOP);
  glyph.writeVarintField(7, Math.round(glyphAdvance));
}
