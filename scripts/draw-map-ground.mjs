import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { feature, mesh } from 'topojson-client';
import { PROJECT } from './project.mjs';

/**
 * Makes the coasts and borders anew that a map shows which has no other ground:
 *
 *     node scripts/draw-map-ground.mjs
 *
 * They are part of the project, so nobody needs this to build it.
 */

const FILE = 'public/basemap/ground.json';
/** A kilometre: about as fine as the coasts are drawn. */
const DECIMALS = 2;

const world = JSON.parse(readFileSync(join(PROJECT, 'node_modules/world-atlas/countries-50m.json'), 'utf8'));
const [land] = feature(world, world.objects.land).features;
const borders = mesh(world, world.objects.countries, (country, neighbour) => country !== neighbour);
const features = [
  { type: 'Feature', properties: { kind: 'land' }, geometry: coarse(land.geometry, 4) },
  { type: 'Feature', properties: { kind: 'border' }, geometry: coarse(borders, 2) },
];
const text = JSON.stringify({ type: 'FeatureCollection', features });
writeFileSync(join(PROJECT, FILE), `${text}\n`);
console.log(`${FILE}, ${Math.ceil(text.length / 1024)} KB`);

/** Of points that fall together one is left, and of islands that become less than a triangle none. */
function coarse({ type, coordinates }, fewest) {
  const simplified = (part) => {
    if (typeof part[0][0] !== 'number') return part.map(simplified).filter(({ length }) => length > 0);
    const points = part.map((point) => point.map((degrees) => Number(degrees.toFixed(DECIMALS))));
    const apart = points.filter((point, index) => String(point) !== String(points[index - 1]));
    return apart.length < fewest ? [] : apart;
  };
  return { type, coordinates: simplified(coordinates) };
}
