/** `npm run package`: one archive with all that a station needs on a system like this one, Node.js included. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  copyFileSync,
  createWriteStream,
  existsSync,
  readdirSync,
  readFileSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { cp } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, join, relative } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { createGzip } from 'node:zlib';
import { buildWhatChanged, FOR_NODE, keepBuilt, NATIVE_PACKAGES, NEVER_THERE, sourceFiles } from './build.mjs';
import { command, Failure } from './command.mjs';
import { installMissing } from './install.mjs';
import { isMovableNode } from './movable-node.mjs';
import { PROJECT } from './project.mjs';

const { version } = packageAt('.');
const SYSTEM = `${process.platform}-${process.arch}`;
const START_FILE = { win32: 'quilvane.cmd', darwin: 'Quilvane.command' }[process.platform] ?? 'quilvane';

/** What of the packages for sound cards holds their libraries. Linux needs none of them. */
const OF_SOUND =
  process.platform === 'linux'
    ? {}
    : {
        koffi: [`@koromix/koffi-${SYSTEM}`],
        'node-hid': [`node-hid/prebuilds/HID-${SYSTEM}`],
        naudiodon2: [
          `naudiodon2/portaudio/bin/${process.platform === 'win32' ? 'portaudio_x64.dll' : 'libportaudio.dylib'}`,
          // Its licence stands there.
          'naudiodon2/portaudio/include/portaudio.h',
        ],
      };

await command(async () => {
  await installMissing({ onlyToRun: true, meanwhile: buildWhatChanged });
  const inputs = [...sourceFiles(), ...sourceFiles('scripts'), process.execPath];
  await keepBuilt('package', inputs, 'Packing…', async (folder) => {
    const station = join(folder, 'Quilvane');
    const release = join(station, 'releases', version);
    await makeRelease(release);
    copyFileSync(join(release, 'host', START_FILE), join(station, START_FILE));
    writeFileSync(join(station, 'current'), `${version}\n`);
    await pack(folder);
  });
  for (const name of readdirSync(join(PROJECT, 'build/package')).filter((name) => name !== 'Quilvane')) {
    const { size } = statSync(join(PROJECT, 'build/package', name));
    console.log(`build/package/${name} has ${Math.round(size / 1e6)} MB.`);
  }
});

async function makeRelease(folder) {
  for (const part of ['host', 'page']) {
    const withoutMaps = { recursive: true, filter: (path) => !path.endsWith('.map') };
    await cp(join(PROJECT, 'build', part), join(folder, part), withoutMaps);
  }
  const { build } = await import('esbuild');
  const settings = Object.entries(process.env).filter(([name]) => name.startsWith('EXPO_PUBLIC_'));
  await build({
    ...FOR_NODE,
    entryPoints: { start: 'scripts/installed.mjs' },
    outdir: join(folder, 'host'),
    external: ['./run-host.mjs'],
    define: { BUILD_SETTINGS: JSON.stringify(Object.fromEntries(settings)) },
    sourcemap: false,
  });
  addStartFiles(join(folder, 'host'));
  addNode(folder);
  for (const path of await nativeFiles(build)) {
    await cp(join(PROJECT, path), join(folder, path), { recursive: true });
  }
  const packages = [...NATIVE_PACKAGES, ...Object.keys(OF_SOUND)].map(
    (name) => `${name} ${packageAt(`node_modules/${name}`).version}`,
  );
  const runtime = [`node ${process.versions.node}`, ...packages].join(', ');
  writeFileSync(join(folder, 'release.json'), JSON.stringify({ version, system: SYSTEM, runtime }));
}

/** The Node.js that runs this, with its licence. Those of the packages are part of the page. */
function addNode(folder) {
  if (!isMovableNode())
    throw new Failure('This Node.js needs libraries that others may lack. Package with one from https://nodejs.org.');
  const beside = dirname(process.execPath);
  const places = ['../LICENSE', 'LICENSE', '../share/doc/nodejs/LICENSE', '../share/doc/nodejs/copyright'];
  const licence = places.map((place) => join(beside, place)).find(existsSync);
  if (licence) copyFileSync(licence, join(folder, 'licence-of-node.txt'));
  else console.warn('The licence of Node.js is missing on this machine: add it before you pass the archive on.');
  copyFileSync(process.execPath, join(folder, process.platform === 'win32' ? 'node.exe' : 'node'));
}

/** What the native packages load on this system: they bring much more. */
async function nativeFiles(build) {
  const loaded = [...NATIVE_PACKAGES, ...Object.keys(OF_SOUND)];
  const contents = loaded.map((name) => `import '${name}';`).join('\n');
  const stdin = { contents, resolveDir: PROJECT };
  // Bluetooth uses the bus on Linux alone, where the host has it already.
  const external = [...NEVER_THERE, 'dbus-next'];
  const { metafile } = await build({ ...FOR_NODE, packages: 'bundle', external, stdin, metafile: true, write: false });
  const scripts = Object.keys(metafile.inputs).filter((path) => path.startsWith('node_modules/'));
  const descriptions = scripts.map((path) => `${/^(.*node_modules\/(@[^/]+\/)?[^/]+)/.exec(path)[0]}/package.json`);
  const { default: finder } = await import('node-gyp-build');
  const natives = NATIVE_PACKAGES.map((name) => relative(PROJECT, finder.path(join(PROJECT, 'node_modules', name))));
  const ofSound = Object.values(OF_SOUND)
    .flat()
    .map((path) => `node_modules/${path}`);
  return new Set([...scripts, ...descriptions, ...natives, ...ofSound]);
}

/** Those of all systems: stations that update themselves take theirs from the release. */
function addStartFiles(folder) {
  const [shell, batch] = ['quilvane', 'quilvane.cmd'].map((name) =>
    readFileSync(join(PROJECT, 'scripts/package', name), 'utf8'),
  );
  // Only with its own line ends does Windows find the labels.
  const files = { quilvane: shell, 'Quilvane.command': shell, 'quilvane.cmd': batch.replaceAll('\n', '\r\n') };
  for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, name), text, { mode: 0o755 });
}

/** Updates come out of the same archive. On Windows, where not everybody can open such a one, people get another. */
async function pack(folder) {
  const archive = join(folder, `quilvane-${version}-${SYSTEM}`);
  const isWindows = process.platform === 'win32';
  // There another "tar" may come first on the PATH, which makes no .zip files.
  const program = isWindows ? join(process.env.SystemRoot, 'System32/tar.exe') : 'tar';
  const run = (options, output) =>
    spawn(program, [...options, '-C', folder, 'Quilvane'], {
      stdio: ['ignore', output, 'inherit'],
      // Without it macOS adds a file of its own to each.
      env: { ...process.env, COPYFILE_DISABLE: '1' },
    });
  const tar = run(['--format=ustar', '--numeric-owner', '-cf', '-'], 'pipe');
  const gzip = createGzip({ level: 9 });
  await Promise.all([pipeline(tar.stdout, gzip, createWriteStream(`${archive}.tar.gz`)), hasPacked(tar)]);
  if (isWindows) await hasPacked(run(['-a', '-cf', `${archive}.zip`], 'inherit'));
}

async function hasPacked(tar) {
  const [code] = await once(tar, 'close');
  if (code !== 0) throw new Failure('The archive could not be made; the reasons stand above.');
}

function packageAt(folder) {
  return createRequire(import.meta.url)(join(PROJECT, folder, 'package.json'));
}
