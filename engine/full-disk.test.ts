import { spawnSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'esbuild';
import { expect, onTestFinished, test } from 'vitest';

/** Runs a command with a small disk of its own mounted in a folder. Linux lets most users do that, other systems don't. */
function withSmallDisk(folder: string, command: readonly string[]) {
  const script = 'mount -t tmpfs -o size=16m tmpfs "$0" && exec "$@"';
  return spawnSync('unshare', ['--user', '--map-root-user', '--mount', 'sh', '-c', script, folder, ...command], {
    env: { ...process.env, QUILVANE_DATA: folder },
    encoding: 'utf8',
    timeout: 50_000,
  });
}

const hasSmallDisks = withSmallDisk('/tmp', ['true']).status === 0;

test.runIf(hasSmallDisks)(
  'a station goes on while others fill its disk; one that finds it full says so, and files again once there is room',
  async () => {
    mkdirSync('build', { recursive: true });
    const folder = mkdtempSync(join(process.cwd(), 'build', 'full-disk-'));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    const program = `${folder}.mjs`;
    onTestFinished(() => rmSync(program));
    await build({
      entryPoints: ['test/station-on-full-disk.ts'],
      outfile: program,
      bundle: true,
      platform: 'node',
      format: 'esm',
      packages: 'external',
      resolveExtensions: ['.node.ts', '.ts', '.js'],
    });
    const { status, stdout, stderr } = withSmallDisk(folder, [process.execPath, program]);
    expect([stderr, status]).toEqual(['', 0]);
    const lines = stdout.trim().split('\n');
    expect(lines.map((line) => JSON.parse(line))).toEqual([
      { says: null, storesNothing: false, filed: [30, 2], acks: 1 },
      { says: 'database or disk is full', storesNothing: true, filed: [30, 2], acks: 0 },
      { says: null, storesNothing: false, filed: [90, 24], acks: 1 },
    ]);
  },
);
