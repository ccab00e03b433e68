import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { namedFlavor } from '@protomaps/basemaps';
import { command } from './command.mjs';
import { PROJECT } from './project.mjs';
import { withPainter } from './svg-painter.mjs';

/**
 * Draws the signs of the basemap anew: those of places, towns and roads.
 *
 *     node scripts/draw-map-signs.mjs
 *
 * The pictures are part of the project, so nobody needs this to build it.
 */

const FOLDER = join(PROJECT, 'public/basemap/sprites');
const FIGURES = join(PROJECT, 'node_modules/@mapbox/maki/icons');
const SIDE = 17;

/** The names that the layers use, with their figure, by the colour that the layers give their text. */
const PLACES = {
  green: {
    beach: 'beach',
    forest: 'park-alt1',
    marina: 'harbor',
    park: 'park',
    peak: 'mountain',
    zoo: 'zoo',
    garden: 'garden',
    bench: 'picnic-site',
  },
  lapis: { aerodrome: 'airport', train_station: 'rail', bus_stop: 'bus', ferry_terminal: 'ferry' },
  slategray: {
    stadium: 'stadium',
    university: 'college',
    library: 'library',
    school: 'school',
    animal: 'veterinary',
    toilets: 'toilet',
    drinking_water: 'drinking-water',
    post_office: 'post',
    building: 'building',
    townhall: 'town-hall',
  },
  tangerine: { restaurant: 'restaurant', fast_food: 'fast-food', cafe: 'cafe', bar: 'bar' },
  blue: {
    supermarket: 'grocery',
    convenience: 'convenience',
    books: 'shop',
    beauty: 'hairdresser',
    electronics: 'mobile-phone',
    clothes: 'clothing-store',
  },
  pink: { attraction: 'attraction', museum: 'museum', theatre: 'theatre', artwork: 'art-gallery' },
};

const SHIELDS = ['generic_shield', 'US:I', 'NL:S-road'];
const SHIELD_LETTERS = [1, 2, 3, 4, 5];

await command(() =>
  withPainter([], async (paint) => {
    mkdirSync(FOLDER, { recursive: true });
    for (const scheme of ['light', 'dark']) {
      const signs = signsOf(namedFlavor(scheme));
      for (const ratio of [1, 2]) await save(paint, signs, ratio, `${scheme}${ratio === 2 ? '@2x' : ''}`);
    }
  }),
);

function signsOf(flavor) {
  const places = Object.entries(PLACES).flatMap(([color, names]) =>
    Object.entries(names).map(([name, file]) => ({ name, width: SIDE, svg: place(file, flavor.pois[color], flavor) })),
  );
  const shields = SHIELDS.flatMap((name) =>
    SHIELD_LETTERS.map((letters) => {
      const width = 11 + 6 * letters;
      return { name: `${name}-${letters}char`, width, svg: shield(width, flavor) };
    }),
  );
  const { city_label: ink, city_label_halo: paper, roads_label_major: road } = flavor;
  return [
    ...places,
    ...shields,
    {
      name: 'townspot',
      width: SIDE,
      svg: `<circle cx="8.5" cy="8.5" r="3" fill="${paper}" stroke="${ink}" stroke-width="1.6"/>`,
    },
    {
      name: 'capital',
      width: SIDE,
      svg: `<circle cx="8.5" cy="8.5" r="4.6" fill="${paper}" stroke="${ink}" stroke-width="1.6"/><circle cx="8.5" cy="8.5" r="2" fill="${ink}"/>`,
    },
    // The layers turn it by a quarter, so it points up.
    {
      name: 'arrow',
      width: SIDE,
      svg: `<g fill="${road}" transform="rotate(-90 8.5 8.5) translate(4 4) scale(0.6)">${figure('arrow')}</g>`,
    },
  ];
}

function place(file, color, { earth }) {
  return `<circle cx="8.5" cy="8.5" r="8" fill="${color}" stroke="${earth}"/>
    <g fill="#fff" transform="translate(3.25 3.25) scale(0.7)">${figure(file)}</g>`;
}

function shield(width, { roads_label_major: edge, roads_label_major_halo: paper }) {
  return `<rect x="1" y="1" width="${width - 2}" height="${SIDE - 2}" rx="3.5" fill="${paper}" stroke="${edge}"/>`;
}

function figure(file) {
  const [, content] = /<svg[^>]*>(.*)<\/svg>/s.exec(readFileSync(join(FIGURES, `${file}.svg`), 'utf8'));
  return content;
}

/** All signs stand in one row of one picture; its index tells where. */
async function save(paint, signs, pixelRatio, name) {
  const index = {};
  let row = '';
  let x = 0;
  for (const { name, width, svg } of signs) {
    index[name] = { x: x * pixelRatio, y: 0, width: width * pixelRatio, height: SIDE * pixelRatio, pixelRatio };
    row += `<g transform="translate(${x} 0)">${svg}</g>`;
    x += width + 1;
  }
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${x} ${SIDE}">${row}</svg>`;
  const picture = await paint(drawing, { width: x * pixelRatio, height: SIDE * pixelRatio });
  writeFileSync(join(FOLDER, `${name}.png`), picture);
  writeFileSync(join(FOLDER, `${name}.json`), `${JSON.stringify(index)}\n`);
  console.log(`${name}: ${signs.length} signs, ${Math.ceil(picture.length / 1024)} KB`);
}
