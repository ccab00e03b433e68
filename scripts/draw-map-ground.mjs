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
    const points = flat(part).map((point) => point.map((degrees) => Number(degrees.toFixed(DECIMALS))));
    const apart = points.filter((point, index) => String(point) !== String(points[index - 1]));
    return apart.length < fewest ? [] : apart;
  };
  return { type, coordinates: simplified(coordinates) };
}

/** The data lie on a globe. On a flat map a coast goes on past the date line, and one around the pole has to end there. */
function flat(line) {
  let [before] = line[0];
  const points = line.map(([longitude, latitude]) => {
    before = longitude - 360 * Math.round((longitude - before) / 360);
    return [before, latitude];
  });
  const [first, last] = [points[0], points.at(-1)];
  const isAroundPole = String(line[0]) === String(line.at(-1)) && Math.abs(last[0] - first[0]) > 180;
  return isAroundPole ? [...points, [last[0], -90], [first[0], -90], first] : points;
}
