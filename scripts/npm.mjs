import { existsSync, readFileSync } from 'node:fs';
import { basename, delimiter, dirname, join } from 'node:path';
import { Failure } from './command.mjs';
import { failureHere, PROJECT } from './project.mjs';
import { failureOf } from './run-program.mjs';

/** How make and node-gyp say so on Linux, macOS and Windows. */
const WITHOUT_COMPILER =
  /find Python|find VS|No Xcode|not found: make|(g\+\+|c\+\+|cc|gcc|clang\+\+): (No such file|not found|command not found)/;

/** How shells say so when make names them a folder with brackets or quotation marks in its path. */
const WITH_STRANGE_PATH = /sh: .*(syntax error|unexpected EOF)/i;

/** Runs npm in the project's folder. A failure says what can be done about it. */
export async function npm(...args) {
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

/** The packages that the project is made with, by their place. */
export function wantedPackages() {
  return packagesIn('package-lock.json');
}

/**
 * The packages that npm has installed, by their place. It writes that down when it is done. A power cut soon after leaves
 * the file empty, on Windows full of zeros, as it does thousands of files in packages.
 */
export function installedPackages() {
  return packagesIn('node_modules/.package-lock.json');
}

function packagesIn(lockFile) {
  const path = join(PROJECT, lockFile);
  const text = existsSync(path) ? readFileSync(path, 'utf8') : '';
  return text.startsWith('{') ? JSON.parse(text).packages : {};
}
