import { existsSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { compileAhead, makeBindings } from './bindings.mjs';
import { HARDWARE_PACKAGES } from './build.mjs';
import { Failure } from './command.mjs';
import { installedPackages, npm, wantedPackages } from './npm.mjs';
import { withProgress } from './progress.mjs';
import { failureHere, PROJECT } from './project.mjs';

/**
 * Installs the packages that are missing or have another version than the lock file says. Running the station takes a
 * quarter less of them than working on it. `meanwhile` is done beside the compiler, which keeps one core busy for a minute.
 */
export async function installMissing({ onlyToRun = false, meanwhile = async () => {} } = {}) {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major < 20 || (major === 20 && minor < 19))
    throw new Failure(`This is Node.js ${process.versions.node}; Quilvane needs 20.19 or newer.`);

  // npm removes what it is told to omit.
  const withoutTools = onlyToRun && !Object.values(installedPackages()).some(({ dev }) => dev);
  const omitted = withoutTools ? ['--omit=dev'] : [];
  await installPackages(omitted);
  // Without them there is a station all the same.
  if (process.platform !== 'linux')
    await installHardwarePackages(omitted).catch(({ message }) => console.error(message));
  // Both come to their end, so that a failure is the last that is said.
  const ends = await Promise.allSettled([makeBindings(), meanwhile()]);
  for (const { status, reason } of ends) if (status === 'rejected') throw reason;
}

/** The folder may have been copied from a computer of another kind, with the program of esbuild for that one. */
const BUILDER = `node_modules/@esbuild/${process.platform}-${process.arch}`;

async function installPackages(omitted) {
  const wanted = Object.entries(wantedPackages()).filter(
    ([path, { dev, optional }]) => path !== '' && (!optional || path === BUILDER) && !(dev && omitted.length > 0),
  );
  const isWhole = Object.keys(installedPackages()).length > 0 && !existsSync(UNFINISHED);
  if (isWhole && areInstalled(wanted)) return;
  if (!isWhole) compileAhead();
  await withProgress('Installing packages. The first time this takes a few minutes…', async (report) => {
    const counting = setInterval(() => report(unpackedShare(wanted)), 1000);
    // "ci" starts by deleting all that is installed.
    const installing = isWhole ? addPackages(...omitted) : npm('ci', '--ignore-scripts', ...omitted);
    await installing.finally(() => clearInterval(counting));
  });
}

/** They stand in no lock file, which would bring them to every system. What they need of theirs comes ready-built. */
export async function installHardwarePackages(omitted = []) {
  const wanted = Object.entries(HARDWARE_PACKAGES);
  if (areInstalled(wanted.map(([name, version]) => [`node_modules/${name}`, { version }]))) return;
  const packages = wanted.map((nameAndVersion) => nameAndVersion.join('@'));
  await withProgress('Installing what sound cards and Bluetooth need…', () => addPackages(...omitted, ...packages));
}

/** The sign of an installation that was ended halfway: npm would take packages that are half unpacked for whole ones. */
const UNFINISHED = join(PROJECT, 'node_modules', '.unfinished');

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
  const installed = installedPackages();
  return wanted.every(([path, { version }]) => installed[path]?.version === version && existsSync(join(PROJECT, path)));
}

/** How many of the packages have been unpacked. */
function unpackedShare(wanted) {
  const there = wanted.filter(([path]) => existsSync(join(PROJECT, path, 'package.json')));
  return there.length / wanted.length;
}
