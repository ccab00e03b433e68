/** `npm run package`: one archive with all that a station needs on a system like this one, Node.js included. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  copyFileSync,
  cpSync,
  createWriteStream,
  existsSync,
  mkdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join, relative } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { createGzip } from 'node:zlib';
import { buildWhatChanged, FOR_NODE, NATIVE_PACKAGES } from './build.mjs';
import { command, Failure } from './command.mjs';
import { installMissing } from './install.mjs';
import { withProgress } from './progress.mjs';
import { PROJECT } from './project.mjs';

const { version } = packageAt('.');
const SYSTEM = `${process.platform}-${process.arch}`;
const FOLDER = join(PROJECT, 'build/package');
const STATION = join(FOLDER, 'Quilvane');
const RELEASE = join(STATION, 'releases', version);

await command(async () => {
  await installMissing();
  await buildWhatChanged();
  const archive = await withProgress('Packing…', async () => {
    rmSync(FOLDER, { recursive: true, force: true });
    await addHostAndPage();
    addNode();
    await addNativePackages();
    addStartFile();
    return pack();
  });
  console.log(`${relative(PROJECT, archive)} has ${Math.round(statSync(archive).size / 1e6)} MB.`);
});

async function addHostAndPage() {
  for (const part of ['host', 'page']) {
    const filter = (path) => !path.endsWith('.map');
    cpSync(join(PROJECT, 'build', part), join(RELEASE, part), { recursive: true, filter });
  }
  const { build } = await import('esbuild');
  const settings = Object.entries(process.env).filter(([name]) => name.startsWith('EXPO_PUBLIC_'));
  await build({
    ...FOR_NODE,
    entryPoints: { start: 'scripts/installed.mjs' },
    outdir: join(RELEASE, 'host'),
    external: ['./run-host.mjs'],
    define: { BUILD_SETTINGS: JSON.stringify(Object.fromEntries(settings)) },
    sourcemap: false,
  });
}

/** The Node.js that runs this, with its licence; the page has those of all packages. */
function addNode() {
  if (process.config.variables.node_shared)
    throw new Failure('This Node.js needs libraries of its system. Package with one from https://nodejs.org.');
  const beside = dirname(process.execPath);
  const places = ['../LICENSE', 'LICENSE', '../share/doc/nodejs/LICENSE', '../share/doc/nodejs/copyright'];
  const licence = places.map((place) => join(beside, place)).find(existsSync);
  if (!licence) throw new Failure(`The licence of Node.js is missing: put it into ${beside} as a file "LICENSE".`);
  copyFileSync(licence, join(RELEASE, 'licence-of-node.txt'));
  copyFileSync(process.execPath, join(RELEASE, process.platform === 'win32' ? 'node.exe' : 'node'));
  const runtime = [`node ${process.versions.node}`, ...NATIVE_PACKAGES.map(nameAndVersion)].join(', ');
  writeFileSync(join(RELEASE, 'release.json'), JSON.stringify({ version, system: SYSTEM, runtime }));
}

function nameAndVersion(name) {
  return `${name} ${packageAt(`node_modules/${name}`).version}`;
}

/** Of each package only what it loads on this system. */
async function addNativePackages() {
  const { build } = await import('esbuild');
  const { default: nativeOf } = await import('node-gyp-build');
  const contents = NATIVE_PACKAGES.map((name) => `import '${name}';`).join('\n');
  const stdin = { contents, resolveDir: PROJECT };
  const { metafile } = await build({ ...FOR_NODE, packages: 'bundle', stdin, metafile: true, write: false });
  const scripts = Object.keys(metafile.inputs).filter((path) => path.startsWith('node_modules/'));
  const descriptions = scripts.map((path) => `${/^(.*node_modules\/(@[^/]+\/)?[^/]+)/.exec(path)[0]}/package.json`);
  const natives = NATIVE_PACKAGES.map((name) => relative(PROJECT, nativeOf.path(join(PROJECT, 'node_modules', name))));
  for (const path of new Set([...scripts, ...descriptions, ...natives])) {
    mkdirSync(dirname(join(RELEASE, path)), { recursive: true });
    copyFileSync(join(PROJECT, path), join(RELEASE, path));
  }
}

function addStartFile() {
  const files = join(PROJECT, 'scripts/package');
  if (process.platform === 'win32') {
    // Only with its own line ends does Windows find the labels.
    const text = readFileSync(join(files, 'quilvane.cmd'), 'utf8').replaceAll('\n', '\r\n');
    writeFileSync(join(STATION, 'quilvane.cmd'), text);
  } else {
    copyFileSync(
      join(files, 'quilvane'),
      join(STATION, process.platform === 'darwin' ? 'Quilvane.command' : 'quilvane'),
    );
  }
  writeFileSync(join(STATION, 'current'), `${version}\n`);
}

/** Updates come out of the same archive. Where people can't open such a one, they get another beside it. */
async function pack() {
  const archive = join(FOLDER, `quilvane-${version}-${SYSTEM}`);
  // On Windows another "tar" may come first on the PATH, which makes no .zip files.
  const program = process.platform === 'win32' ? join(process.env.SystemRoot, 'System32/tar.exe') : 'tar';
  const tar = (options, output) =>
    spawn(program, [...options, '-C', FOLDER, 'Quilvane'], {
      stdio: ['ignore', output, 'inherit'],
      // Without it macOS adds a file of its own to each.
      env: { ...process.env, COPYFILE_DISABLE: '1' },
    });
  const plain = tar(['--format=ustar', '--numeric-owner', '-cf', '-'], 'pipe');
  const gzip = createGzip({ level: 9 });
  await Promise.all([pipeline(plain.stdout, gzip, createWriteStream(`${archive}.tar.gz`)), ended(plain)]);
  if (process.platform !== 'win32') return `${archive}.tar.gz`;
  await ended(tar(['-a', '-cf', `${archive}.zip`], 'inherit'));
  return `${archive}.zip`;
}

async function ended(tar) {
  const [code] = await once(tar, 'close');
  if (code !== 0) throw new Failure('The archive could not be made; the reasons stand above.');
}

function packageAt(folder) {
  return createRequire(import.meta.url)(join(PROJECT, folder, 'package.json'));
}
