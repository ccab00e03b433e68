import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { PROJECT } from './project.mjs';

const FILE = 'public/licences.txt';
const LICENCE = /^(licen[cs]e|copying|notice)/i;

/** Writes down the licences of all libraries that the station is made with, each text once, for the page to show. */
export function writeLicences() {
  const lock = JSON.parse(readFileSync(join(PROJECT, 'node_modules/.package-lock.json'), 'utf8'));
  const librariesByText = new Map();
  for (const [folder, { version, license, dev }] of Object.entries(lock.packages)) {
    if (dev || !existsSync(join(PROJECT, folder))) continue;
    const text = licenceIn(join(PROJECT, folder)) ?? `Licence: ${license ?? 'not stated'}`;
    const library = `${folder.split('node_modules/').at(-1)} ${version}`;
    librariesByText.set(text, (librariesByText.get(text) ?? new Set()).add(library));
  }
  const chapters = [...librariesByText].map(([text, libraries]) => `${[...libraries].join('\n')}\n\n${text}\n`);
  const all = chapters.join(`\n${'-'.repeat(80)}\n\n`);
  const path = join(PROJECT, FILE);
  if (!existsSync(path) || readFileSync(path, 'utf8') !== all) writeFileSync(path, all);
}

function licenceIn(folder) {
  const files = readdirSync(folder, { withFileTypes: true }).filter(
    (entry) => entry.isFile() && LICENCE.test(entry.name),
  );
  const texts = files.map(({ name }) => readFileSync(join(folder, name), 'utf8').trim());
  return texts.length > 0 ? texts.join('\n\n') : null;
}
