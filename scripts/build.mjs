import { execFile } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, statSync, unlinkSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { promisify } from 'node:util';
import { getHeapStatistics } from 'node:v8';
import { withProgress } from './progress.mjs';
import { buildSettings, failureHere, moveFolder, PROJECT } from './project.mjs';
import { failureOf } from './run-program.mjs';

/** Builds the page and the host into `build/`, each only when one of its files or a build setting has changed since. */
export async function buildWhatChanged() {
  const sources = sourceFiles();
  const ofPage = sources.filter((path) => !/^host\b|\.node\.ts$/.test(path));
  await keepBuilt('page', ofPage, 'Building the page. The first time this takes half a minute…', buildPage);
  await keepBuilt('host', sources, 'Building the host…', buildHost);
}

/**
 * How esbuild makes a program for Node.js out of the station's modules.
 * @type {import('esbuild').BuildOptions}
 */
export const FOR_NODE = {
  absWorkingDir: PROJECT,
  bundle: true,
  format: 'esm',
  platform: 'node',
  target: 'node20',
  packages: 'external',
  resolveExtensions: ['.node.ts', '.ts', '.tsx', '.js', '.json'],
  outExtension: { '.js': '.mjs' },
  sourcemap: true,
  // The files themselves are there, and the station would hold the copies in its memory.
  sourcesContent: false,
  logLevel: 'warning',
};

/** The way to sound cards and Bluetooth LE where the system has nothing for them that a program could ask, as Linux has. */
export const HARDWARE_PACKAGES = {
  koffi: '3.3.6',
  naudiodon2: '2.5.0',
  'node-hid': '3.4.0',
  '@stoprocent/noble': '2.8.0',
};
const HAS_BLUETOOTH_PACKAGE = ['win32-x64', 'darwin-x64', 'darwin-arm64'].includes(
  `${process.platform}-${process.arch}`,
);

/** The packages that a built host needs beside it: they were compiled for one system and version of Node.js. */
export const NATIVE_PACKAGES = [
  'better-sqlite3',
  '@serialport/bindings-cpp',
  ...(HAS_BLUETOOTH_PACKAGE ? ['@stoprocent/noble'] : []),
];

/** What other packages would use if it were there. */
export const NEVER_THERE = ['usocket', 'x11', 'bufferutil', 'utf-8-validate', '@stoprocent/bluetooth-hci-socket'];

/** The host sets the station's surroundings before it loads it, so the station is a file of its own: "splitting". */
export const HOST = {
  ...FOR_NODE,
  entryPoints: {
    'run-host': 'host/run-host.ts',
    'ble-process': 'host/bluetooth/ble-process.ts',
    'portaudio-program': 'host/sound/portaudio-program.mjs',
  },
  splitting: true,
  packages: 'bundle',
  external: [...NATIVE_PACKAGES, ...Object.keys(HARDWARE_PACKAGES), ...NEVER_THERE],
  // Older packages call it.
  banner: {
    js: "import { createRequire as requireFrom } from 'node:module';\nconst require = requireFrom(import.meta.url);",
  },
};

/** Makes a folder in `build/` anew when one of the files that it is made from, or a build setting, has changed. */
export async function keepBuilt(name, inputs, announcement, build) {
  const folder = join(PROJECT, 'build', name);
  const stamp = `${folder}.inputs`;
  const [files, settings] = [stateOf(inputs), buildSettings()];
  const [filesBefore, settingsBefore] = existsSync(stamp) ? readFileSync(stamp, 'utf8').split(' ') : [];
  if (existsSync(folder) && files === filesBefore && settings === settingsBefore) return;
  const unfinished = `${folder}.${process.pid}`;
  try {
    await withProgress(announcement, async () => {
      await build(unfinished);
      await reachDisk();
    });
    await rm(folder, { recursive: true, force: true, maxRetries: 10 });
    await moveFolder(unfinished, folder);
  } catch (error) {
    throw ['EACCES', 'EROFS'].includes(error.code) ? failureHere(error.message) : error;
  } finally {
    await rm(unfinished, { recursive: true, force: true });
  }
  writeFileSync(stamp, `${files} ${settings}`);
}

/** A slow card that others write to as well takes minutes. */
const REACHES_DISK_WITHIN_MS = 30_000;

/** For half a minute, a power cut would leave all that is new empty: sources, packages, and what was built of them. */
async function reachDisk() {
  // Windows has no such program.
  const reached = promisify(execFile)('sync', ['-f', PROJECT]).catch(() => {});
  await Promise.race([reached, sleep(REACHES_DISK_WITHIN_MS, undefined, { ref: false })]);
}

/** Node.js lets a program have half of a computer's memory: of 2 GB enough for the page's builder, of 1 GB too little. */
const IS_SMALL = getHeapStatistics().heap_size_limit < 800e6;

const ELSEWHERE = `
This computer has little memory for it. "npm run package" on a larger one of its kind makes an archive that runs here.`;

async function buildPage(folder) {
  // The builder keeps the page's icon there. A power cut may have left it empty, and then no page could ever be built.
  await rm(join(PROJECT, '.expo', 'web', 'cache'), { recursive: true, force: true });
  const builder = ['node_modules/expo/bin/cli', 'export', '-p', 'web', '--output-dir', folder];
  // Alone, without workers beside it, it may have more.
  const [program, ...args] = IS_SMALL ? ['--max-old-space-size=768', ...builder, '--max-workers', '1'] : builder;
  const said = await failureOf(program, args, { EXPO_OFFLINE: '1' });
  if (said !== null)
    throw failureHere(`${said}\nThe page could not be built; the reasons stand above.${IS_SMALL ? ELSEWHERE : ''}`);
  cutScript(folder);
}

const PIECES = 4;

/** A browser compiles one script from its beginning to its end, but several beside each other. */
function cutScript(folder) {
  const page = join(folder, 'index.html');
  const document = readFileSync(page, 'utf8');
  const [element, start, name] = /<script src="([^"]*\/entry-)([^"]*)" defer><\/script>/.exec(document);
  const script = join(folder, start + name);
  const modules = readFileSync(script, 'utf8').split(/^(?=__d\()/m);
  const each = Math.ceil(modules.length / PIECES);
  const elements = [];
  for (let from = 0; from < modules.length; from += each) {
    const piece = `${start}${elements.length + 1}-${name}`;
    writeFileSync(join(folder, piece), modules.slice(from, from + each).join(''));
    elements.push(element.replace(start + name, piece));
  }
  unlinkSync(script);
  writeFileSync(page, document.replace(element, elements.join('')));
}

async function buildHost(folder) {
  const { build } = await import('esbuild');
  await build({ ...HOST, outdir: folder }).catch(() => {
    throw failureHere('The host could not be built; the reasons stand above.');
  });
}

const WITHOUT_SOURCES = new Set([
  'node_modules',
  'build',
  'dist',
  'coverage',
  'test',
  'bench',
  'scripts',
  // Building the page puts them there.
  'public/maplibre-gl-worker.js',
  'public/licences.txt',
]);

/** Every file that may end up in the page or the host. */
export function sourceFiles(folder = '') {
  const entries = readdirSync(join(PROJECT, folder), { withFileTypes: true });
  // People also keep a station's data in here, or what it prints, and both change all the time.
  if (folder !== '' && entries.some(({ name }) => name === 'host.lock')) return [];
  return entries.flatMap((entry) => {
    const path = folder === '' ? entry.name : `${folder}/${entry.name}`;
    if (entry.name.startsWith('.') || WITHOUT_SOURCES.has(path)) return [];
    if (entry.isDirectory()) return sourceFiles(path);
    return /\.test\.tsx?$|\.(md|log|out)$/.test(path) ? [] : [path];
  });
}

function stateOf(paths) {
  const state = createHash('sha256');
  for (const path of paths) {
    const { size, mtimeMs } = statSync(resolve(PROJECT, path));
    // The images of containers keep whole seconds, and each container would build everything anew.
    state.update(`${path} ${size} ${Math.floor(mtimeMs / 1000)}\n`);
  }
  return state.digest('hex');
}
