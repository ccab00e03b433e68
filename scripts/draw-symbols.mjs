import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { command } from './command.mjs';
import { PROJECT } from './project.mjs';
import { withPainter } from './svg-painter.mjs';
import { alternate } from './symbols/alternate.mjs';
import { framed, INK, letters, WHITE } from './symbols/pen.mjs';
import { primary } from './symbols/primary.mjs';

/**
 * Draws the map symbols anew, after a change of their figures in `symbols/`:
 *
 *     node scripts/draw-symbols.mjs
 *
 * The pictures are part of the project, so nobody needs this to build it.
 */

const PIXELS = 72;
const FOLDER = join(PROJECT, 'assets/symbols');
const CHARACTERS = Array.from({ length: 94 }, (_, index) => String.fromCharCode(0x21 + index));

const SETS = {
  primary: (character) => primary[character] ?? framed(character),
  alternate: (character) => alternate[character] ?? framed(character),
  // On a figure a letter needs a wider edge than a figure on a map.
  overlay: (character) =>
    `<g stroke="${WHITE}" stroke-width="4" stroke-linejoin="round" paint-order="stroke">${letters(character, 32, 44, 34)}</g>`,
};

await command(async () => {
  await withPainter(['heading'], draw);
  writeFileSync(join(FOLDER, 'index.ts'), cellLists());
});

async function draw(paint) {
  rmSync(join(FOLDER, 'cells'), { recursive: true, force: true });
  mkdirSync(join(FOLDER, 'cells'), { recursive: true });
  let size = 0;
  for (const [set, figure] of Object.entries(SETS)) {
    for (const character of CHARACTERS) {
      const picture = await paint(document(figure(character)), { width: PIXELS });
      writeFileSync(join(FOLDER, 'cells', `${nameOf(set, character)}.png`), picture);
      size += picture.length;
    }
  }
  console.log(`${3 * CHARACTERS.length} pictures, ${Math.round(size / 1024)} KB`);
}

/** A white edge around the figure keeps it apart from dark maps and screens. */
function document(figure) {
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64">
    <filter id="edge" x="0" y="0" width="64" height="64" filterUnits="userSpaceOnUse" color-interpolation-filters="sRGB">
      <feGaussianBlur in="SourceAlpha" stdDeviation="1.6"/>
      <feComponentTransfer><feFuncA type="linear" slope="9" intercept="-0.6"/></feComponentTransfer>
      <feComposite in2="SourceAlpha" operator="over" result="wide"/>
      <feFlood flood-color="#fff"/>
      <feComposite in2="wide" operator="in"/>
      <feMerge><feMergeNode/><feMergeNode in="SourceGraphic"/></feMerge>
    </filter>
    <g filter="url(#edge)" fill="${INK}" font-family="heading">${figure}</g>
  </svg>`;
}

function nameOf(set, character) {
  return `${set}-${character.charCodeAt(0).toString(16)}`;
}

/** Bundlers take in only what is imported by its name. */
function cellLists() {
  const nameIn = (set) => (character) => nameOf(set, character).replace('-', '');
  const sets = Object.keys(SETS);
  const imports = sets.flatMap((set) =>
    CHARACTERS.map((character) => `import ${nameIn(set)(character)} from './cells/${nameOf(set, character)}.png';`),
  );
  const lists = sets.map(
    (set) => `export const ${set.toUpperCase()}_CELLS = [\n  ${CHARACTERS.map(nameIn(set)).join(', ')},\n];`,
  );
  return `/* Written by scripts/draw-symbols.mjs. The picture of a character stands at its code less 33. */

${imports.join('\n')}

${lists.join('\n\n')}
`;
}
