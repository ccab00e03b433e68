import { execFile } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import Database from 'better-sqlite3';
import { type Installation, type Release, readRelease, releaseFolder, startFile } from '../../host/installation';

const run = promisify(execFile);

/** All programs that the start file calls. */
const TOOLS = ['cp', 'dirname', 'mv', 'readlink'];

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

  /** Puts another release beside the one that runs, the same but for its version, and answers its folder. */
  addRelease(version: string): string {
    const { release } = this;
    const added = releaseFolder(this, version);
    cpSync(releaseFolder(this, release.version), added, { recursive: true });
    writeFileSync(join(added, 'release.json'), JSON.stringify({ ...release, version }));
    return added;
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
