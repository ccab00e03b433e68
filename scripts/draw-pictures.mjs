import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { command } from './command.mjs';
import { adaptiveIcon, icon, logo, tabIcon } from './pictures/logo.mjs';
import { handheld, none, tnc } from './pictures/radios.mjs';
import { PROJECT } from './project.mjs';
import { withPainter } from './svg-painter.mjs';

/**
 * Draws the logo and the pictures of the first run anew, after a change of their figures in `pictures/`:
 *
 *     node scripts/draw-pictures.mjs
 *
 * The pictures are part of the project, so nobody needs this to build it.
 */

const PICTURES = [
  ['assets/images/splash-icon.png', logo, { width: 780 }],
  ['assets/images/icon.png', icon, { width: 1024 }],
  ['assets/images/adaptive-icon.png', adaptiveIcon, { width: 1024 }],
  ['assets/images/favicon.png', tabIcon, { width: 96 }],
  ['public/icons/icon-192.png', tabIcon, { width: 192 }],
  ...Object.entries({ handheld, tnc, none }).map(([name, scene]) => [
    `assets/images/onboarding/radio-${name}.jpg`,
    scene,
    { width: 300, type: 'image/jpeg' },
  ]),
];

await command(async () => {
  await withPainter(['mono'], async (paint) => {
    for (const [file, drawing, options] of PICTURES) save(file, await paint(drawing, options));
  });
  save('public/icon.svg', tabIcon);
});

function save(file, content) {
  const path = join(PROJECT, file);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, content);
  console.log(`${file}, ${Math.ceil(content.length / 1024)} KB`);
}
