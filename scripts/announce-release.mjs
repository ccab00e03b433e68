/**
 * `node scripts/announce-release.mjs --key FILE --below ADDRESS [--notes TEXT] ARCHIVE…`: makes what a back-end needs for
 * stations to update themselves, out of the archives that `npm run package` has made on each system.
 */
import { execFileSync } from 'node:child_process';
import { createPrivateKey } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, dirname, isAbsolute, join, relative, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { command, Failure } from './command.mjs';
import { PROJECT } from './project.mjs';
import { describeArchive, signedRelease } from './signed-release.mjs';

const OPTIONS = { key: { type: 'string' }, below: { type: 'string' }, notes: { type: 'string' } };
const SCRIPTS = '-scripts.tar.gz';
const ARCHIVE = /^quilvane-(\d+\.\d+\.\d+)-(.+)\.tar\.gz$/;

await command(() => {
  const { values, positionals } = parseArgs({ options: OPTIONS, allowPositionals: true });
  const { key, below, notes } = values;
  // An earlier call has left it among the others.
  const archives = positionals.filter((path) => !path.endsWith(SCRIPTS));
  const [version, ...others] = new Set(archives.map((path) => ARCHIVE.exec(basename(path))?.[1]));
  if (!key || !URL.canParse(below) || !version || others.length > 0)
    throw new Failure(
      'Expected --key FILE, --below https://… and the archives that "npm run package" has made of one version.',
    );
  const privateKey = readKey(key);
  const folder = dirname(archives[0]);
  const inside = `Quilvane/releases/${version}`;
  const place = (path) => describeArchive(new URL(basename(path), below.replace(/\/*$/, '/')).href, readFileSync(path));
  const systems = archives.map((path) => {
    const { system, runtime } = JSON.parse(execFileSync('tar', ['-xzOf', path, `${inside}/release.json`]));
    return { system, runtime, ...place(path) };
  });
  const scripts = place(packScripts(archives[0], inside, join(folder, `quilvane-${version}${SCRIPTS}`)));
  const announcement = signedRelease({ version, notes, scripts, systems }, privateKey);
  writeFileSync(join(folder, 'desktop-release.json'), JSON.stringify(announcement));
  console.log(
    `The archives in ${folder} belong below ${below}. desktop-release.json is what the back-end then answers.`,
  );
});

function readKey(path) {
  const place = relative(PROJECT, resolve(path));
  // On another drive of Windows it has no relative path.
  if (!place.startsWith('..') && !isAbsolute(place))
    throw new Failure(`${path} lies among the source code. Keep the private key where nobody passes it on.`);
  try {
    const key = createPrivateKey(readFileSync(path));
    if (key.asymmetricKeyType === 'ed25519') return key;
  } catch {
    // What Node.js says of it stays out of all logs.
  }
  throw new Failure(`There is no private Ed25519 key in ${path}.`);
}

/** They are the same on every system. */
function packScripts(archive, inside, path) {
  const unpacked = mkdtempSync(join(tmpdir(), 'scripts-'));
  try {
    execFileSync('tar', ['-xzf', archive, '-C', unpacked, `${inside}/host`, `${inside}/page`]);
    execFileSync('tar', ['--format=ustar', '-czf', path, '-C', unpacked, 'Quilvane']);
  } finally {
    rmSync(unpacked, { recursive: true });
  }
  return path;
}
