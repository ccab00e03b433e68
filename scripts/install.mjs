import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { basename, delimiter, dirname, join } from 'node:path';
import { HARDWARE_PACKAGES } from './build.mjs';
import { Failure } from './command.mjs';
import { withProgress } from './progress.mjs';
import { failureHere, failureOf, moveFolder, PROJECT } from './project.mjs';

/**
 * Installs the packages that are missing or have another version than the lock file says. Running the station takes a
 * quarter less of them than working on it. `meanwhile` is done beside the compiler, which keeps one core busy for a minute.
 */
export async function installMissing({ onlyToRun = false, meanwhile = async () => {} } = {}) {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major < 20 || (major === 20 && minor < 19))
    throw new Failure(`This is Node.js ${process.versions.node}; Quilvane needs 20.19 or newer.`);

  // npm removes what it is told to omit.
  const withoutTools = onlyToRun && !Object.values(packagesIn(INSTALLED)).some(({ dev }) => dev);
  const omitted = withoutTools ? ['--omit=dev'] : [];
  const wanted = Object.entries(packagesIn('package-lock.json')).filter(
    ([path, { dev, optional }]) => path !== '' && (!optional || path === BUILDER) && !(dev && withoutTools),
  );
  let compiledAhead;
  const isWhole = Object.keys(packagesIn(INSTALLED)).length > 0 && !existsSync(UNFINISHED);
  if (!isWhole || !areInstalled(wanted)) {
    if (!isWhole) compiledAhead = compileAhead().catch(() => {});
    await withProgress('Installing packages. The first time this takes a few minutes…', async (report) => {
      const counting = setInterval(() => report(unpackedShare(wanted)), 1000);
      // "ci" starts by deleting all that is installed.
      const installing = isWhole ? addPackages(...omitted) : npm('ci', '--ignore-scripts', ...omitted);
      await installing.finally(() => clearInterval(counting));
    });
  }
  // Without them there is a station all the same.
  if (process.platform !== 'linux')
    await installHardwarePackages(omitted).catch(({ message }) => console.error(message));
  // Both come to their end, so that a failure is the last that is said.
  const ends = await Promise.allSettled([makeBindings(compiledAhead), meanwhile()]);
  for (const { status, reason } of ends) if (status === 'rejected') throw reason;
}

/** They stand in no lock file, which would bring them to every system. What they need of theirs comes ready-built. */
export async function installHardwarePackages(omitted = []) {
  const wanted = Object.entries(HARDWARE_PACKAGES);
  if (areInstalled(wanted.map(([name, version]) => [`node_modules/${name}`, { version }]))) return;
  const packages = wanted.map((nameAndVersion) => nameAndVersion.join('@'));
  await withProgress('Installing what sound cards and Bluetooth need…', () => addPackages(...omitted, ...packages));
}

/** The folder may have been copied from a computer of another kind, with the program of esbuild for that one. */
const BUILDER = `node_modules/@esbuild/${process.platform}-${process.arch}`;

/**
 * npm writes it when it is done. A power cut soon after that leaves it empty, on Windows full of zeros, as it does thousands
 * of files in packages.
 */
const INSTALLED = 'node_modules/.package-lock.json';
const UNFINISHED = join(PROJECT, 'node_modules', '.unfinished');

/** Whoever ends this halfway leaves a sign: npm would take packages that are half unpacked for whole ones. */
async function addPackages(...args) {
  try {
    writeFileSync(UNFINISHED, '');
  } catch ({ message }) {
    throw failureHere(`The packages can't be changed: ${message}`);
  }
  // Each version of npm would write the lock file in its own way, and the next "git pull" would refuse to replace it.
  await npm('install', '--no-save', '--ignore-scripts', ...args).finally(() => rm(UNFINISHED, { force: true }));
}

/** npm's own list of them is not enough: it may have been copied from another folder, or outlived a package. */
function areInstalled(wanted) {
  const installed = packagesIn(INSTALLED);
  return wanted.every(([path, { version }]) => installed[path]?.version === version && existsSync(join(PROJECT, path)));
}

/** How many of the packages have been unpacked. */
function unpackedShare(wanted) {
  const there = wanted.filter(([path]) => existsSync(join(PROJECT, path, 'package.json')));
  return there.length / wanted.length;
}

function packagesIn(lockFile) {
  const path = join(PROJECT, lockFile);
  const text = existsSync(path) ? readFileSync(path, 'utf8') : '';
  return text.startsWith('{') ? JSON.parse(text).packages : {};
}

/** They are got as they were built for this system and version of Node.js, or compiled where there are none. */
const COMPILED = ['better-sqlite3', '@serialport/bindings-cpp'];
const AHEAD = join(PROJECT, 'build', 'ahead');

/**
 * A compiler keeps one core busy for a minute, and npm another while it unpacks: a first start does both at once. If it
 * fails, it is done again by those who say why.
 */
async function compileAhead() {
  const wanted = packagesIn('package-lock.json');
  const packages = COMPILED.map((name) => `${name}@${wanted[`node_modules/${name}`].version}`);
  await rm(AHEAD, { recursive: true, force: true });
  mkdirSync(AHEAD, { recursive: true });
  // From version 12 on, npm lets only those packages compile anything that the folder allows.
  const allowScripts = Object.fromEntries(COMPILED.map((name) => [name, true]));
  writeFileSync(join(AHEAD, 'package.json'), JSON.stringify({ allowScripts }));
  await npm('install', '--prefix', AHEAD, ...packages);
}

/** Has SQLite's binding fit this version of Node.js. */
async function makeBindings(compiledAhead) {
  if (await databaseOpens()) return;
  const announcement = 'Building the SQLite binding for this version of Node.js…';
  await withProgress(announcement, async () => {
    await compiledAhead;
    for (const name of COMPILED) {
      const made = join(AHEAD, 'node_modules', name, 'build');
      if (compiledAhead && existsSync(made)) await moveFolder(made, join(PROJECT, 'node_modules', name, 'build'));
    }
    if (!(await databaseOpens())) await rebuild();
  });
  await rm(AHEAD, { recursive: true, force: true });
  if (!(await databaseOpens()))
    throw new Failure(
      'The SQLite binding does not load. If npm is set to run no scripts of packages, ' +
        `"npm rebuild --ignore-scripts=false ${COMPILED.join(' ')}" makes an exception for these two.`,
    );
}

async function rebuild() {
  // A station that still runs would crash if the binding that it has loaded were written over. Windows refuses both.
  const loaded = join(PROJECT, 'node_modules', 'better-sqlite3', 'build');
  if (process.platform !== 'win32') await rm(loaded, { recursive: true, force: true });
  await npm('rebuild', ...COMPILED);
}

/**
 * It doesn't after a change to another version of Node.js either. A process of its own tries it: Linux keeps a binding that
 * failed to load, and whoever has tried it gets it again in place of the one that was built anew.
 */
export async function databaseOpens() {
  return (await failureOf('--eval', ["new (require('better-sqlite3'))(':memory:').close()"])) === null;
}

/** How make and node-gyp say so on Linux, macOS and Windows. */
const WITHOUT_COMPILER =
  /find Python|find VS|No Xcode|not found: make|(g\+\+|c\+\+|cc|gcc|clang\+\+): (No such file|not found|command not found)/;

/** How shells say so when make names them a folder with brackets or quotation marks in its path. */
const WITH_STRANGE_PATH = /sh: .*(syntax error|unexpected EOF)/i;

async function npm(...args) {
  // What builds a package asks for "node", which a Mac doesn't find when it starts the station at login.
  const PATH = [process.env.PATH, dirname(process.execPath)].join(delimiter);
  const said = await failureOf(npmProgram(), [...args, '--loglevel=error'], { JOBS: 'max', PATH });
  if (said === null) return;
  if (/gyp ERR!/.test(said) && WITHOUT_COMPILER.test(said))
    throw new Failure(
      'The SQLite binding has to be compiled here, and a C++ compiler or Python is missing. ' +
        'On Debian and Ubuntu "sudo apt install build-essential python3" installs both.',
    );
  if (/gyp ERR!/.test(said) && WITH_STRANGE_PATH.test(said))
    throw new Failure(
      `The SQLite binding has to be compiled here, which fails in ${PROJECT}\n` +
        'Move this folder to a place without brackets and quotation marks in its path, and start again there.',
    );
  throw failureHere(`${said}\nnpm could not install the packages; its reasons stand above.`);
}

/** The npm that called us, or, for whoever uses another program in its place, the one that came with this Node.js. */
function npmProgram() {
  const caller = process.env.npm_execpath ?? '';
  if (basename(caller) === 'npm-cli.js') return caller;
  const beside = dirname(process.execPath);
  // Homebrew has it in "libexec", Debian and Ubuntu in "share".
  const places = ['node_modules', '../lib/node_modules', '../libexec/lib/node_modules', '../share/nodejs'];
  const found = places.map((place) => join(beside, place, 'npm/bin/npm-cli.js')).find(existsSync);
  if (!found) throw new Failure('npm was not found. Start this with "npm start", "npm test" or "npm run …".');
  return found;
}
