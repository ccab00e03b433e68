import { execFile } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import Database from 'better-sqlite3';
import { type Installation, type Release, readRelease, releaseFolder, startFile } from '../../host/installation';

const run = promisify(execFile);

/** All programs that the start file calls. */
const TOOLS = ['dirname', 'mv', 'readlink'];

/** The station as people get it: unpacked from its archive into an empty folder, on a computer without Node.js. */
export class InstalledStation implements Installation {
  private readonly place = mkdtempSync(join(tmpdir(), 'quilvane installed '));
  readonly folder = join(this.place, 'Quilvane');
  readonly startFile = startFile(this);
  readonly environment = {
    ...process.env,
    PATH: join(this.place, 'tools'),
    HOME: this.place,
    XDG_CONFIG_HOME: join(this.place, '.config'),
    XDG_DATA_HOME: join(this.place, 'data'),
  };

  async unpack(): Promise<void> {
    await run('tar', ['-xf', await archive(), '-C', this.place]);
    mkdirSync(this.environment.PATH);
    for (const tool of TOOLS) {
      const { stdout } = await run('which', [tool]);
      symlinkSync(stdout.trim(), join(this.environment.PATH, tool));
    }
  }

  get release(): Release {
    const [version = ''] = readdirSync(join(this.folder, 'releases'));
    return readRelease(releaseFolder(this, version));
  }

  /** Makes another release in a folder, the same as the one that runs but for what is given. */
  copyRelease(folder: string, change: Partial<Release>): void {
    const { release } = this;
    cpSync(releaseFolder(this, release.version), folder, { recursive: true });
    writeFileSync(join(folder, 'release.json'), JSON.stringify({ ...release, ...change }));
  }

  /** What has the computer start it when its user signs in. */
  get atLogin(): string {
    const files = readdirSync(this.place, { recursive: true, encoding: 'utf8' });
    const entry = files.find((file) => /quilvane-\w+\.(desktop|plist)$/.test(file));
    return entry === undefined ? '' : readFileSync(join(this.place, entry), 'utf8');
  }

  remove(): void {
    rmSync(this.place, { recursive: true, force: true });
  }
}

/** Has a release run something else in place of the station. */
export function replaceStation(folder: string, script: string): void {
  const scripts = join(folder, 'host');
  const station = readdirSync(scripts).find((name) => name.startsWith('station-'));
  writeFileSync(join(scripts, station!), script);
}

/** It is made once, however many tests want it at the same time. */
async function archive(): Promise<string> {
  mkdirSync('build', { recursive: true });
  const turn = new Database('build/package.lock', { timeout: 120_000 });
  try {
    turn.exec('BEGIN EXCLUSIVE');
    await run(process.execPath, ['scripts/package.mjs']);
  } finally {
    turn.close();
  }
  const name = readdirSync('build/package').find((file) => file.endsWith('.tar.gz'));
  return join('build/package', name!);
}
