import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { Failure } from './command.mjs';
import { npm, wantedPackages } from './npm.mjs';
import { withProgress } from './progress.mjs';
import { moveFolder, PROJECT } from './project.mjs';
import { failureOf } from './run-program.mjs';

/** They are got as they were built for this system and version of Node.js, or compiled where there are none. */
const COMPILED = ['better-sqlite3', '@serialport/bindings-cpp'];
const AHEAD = join(PROJECT, 'build', 'ahead');

let compiledAhead = null;

/**
 * A compiler keeps one core busy for a minute, and npm another while it unpacks: a first start does both at once. If it
 * fails, it is done again by those who say why.
 */
export function compileAhead() {
  compiledAhead = compile().catch(() => {});
}

async function compile() {
  const wanted = wantedPackages();
  const packages = COMPILED.map((name) => `${name}@${wanted[`node_modules/${name}`].version}`);
  await rm(AHEAD, { recursive: true, force: true });
  mkdirSync(AHEAD, { recursive: true });
  // From version 12 on, npm lets only those packages compile anything that the folder allows.
  const allowScripts = Object.fromEntries(COMPILED.map((name) => [name, true]));
  writeFileSync(join(AHEAD, 'package.json'), JSON.stringify({ allowScripts }));
  await npm('install', '--prefix', AHEAD, ...packages);
}

/** Has the bindings fit this version of Node.js. */
export async function makeBindings() {
  if (await databaseOpens()) return;
  await withProgress('Building the SQLite binding for this version of Node.js…', async () => {
    if (compiledAhead) await takeCompiled();
    if (!(await databaseOpens())) await rebuild();
  });
  await rm(AHEAD, { recursive: true, force: true });
  if (!(await databaseOpens()))
    throw new Failure(
      'The SQLite binding does not load. If npm is set to run no scripts of packages, ' +
        `"npm rebuild --ignore-scripts=false ${COMPILED.join(' ')}" makes an exception for these two.`,
    );
}

async function takeCompiled() {
  await compiledAhead;
  for (const name of COMPILED) {
    const made = join(AHEAD, 'node_modules', name, 'build');
    if (existsSync(made)) await moveFolder(made, join(PROJECT, 'node_modules', name, 'build'));
  }
}

async function rebuild() {
  // A station that still runs would crash if the binding that it has loaded were written over. Windows refuses both.
  const loaded = join(PROJECT, 'node_modules', 'better-sqlite3', 'build');
  if (process.platform !== 'win32') await rm(loaded, { recursive: true, force: true });
  await npm('rebuild', ...COMPILED);
}

/**
 * Whether SQLite's binding is there and fits this version of Node.js. A process of its own tries it: Linux keeps a binding
 * that failed to load, and whoever has tried it gets it again in place of the one that was built anew.
 */
export async function databaseOpens() {
  return (await failureOf('--eval', ["new (require('better-sqlite3'))(':memory:').close()"])) === null;
}
