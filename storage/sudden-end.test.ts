/*
 * Runs a bundled station script twenty times in a child process over one data folder and kills it
 * a little later in each round. After each kill the database is opened and checked for damage,
 * broken foreign keys and packets that reached one table but not the others. The rounds share the
 * folder, so each station starts on what the killed ones before it left.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { build } from 'esbuild';
import { expect, onTestFinished, test } from 'vitest';

/** What one packet writes to several tables, counted from both sides. */
const HALF_FILED = {
  'positions without a track point': `SELECT count(*) FROM packets WHERE type IN ('position', 'weather')
    AND raw NOT LIKE '%:\\_%' ESCAPE '\\' AND id NOT IN (SELECT packet_id FROM positions)`,
  'packets that their station does not count': `SELECT (SELECT sum(packet_count) FROM stations) -
    (SELECT count(*) FROM packets WHERE type NOT IN ('object', 'item'))`,
  'reports that their object does not count': `SELECT (SELECT sum(packet_count) FROM objects) -
    (SELECT count(*) FROM packets WHERE type IN ('object', 'item'))`,
};

test('whenever the station is killed, the file opens and every packet is filed whole or not at all', async () => {
  await mkdir('build', { recursive: true });
  // Inside the project, because the bundle leaves packages external and Node looks for them in the
  // folders above the script.
  const folder = await mkdtemp(join(process.cwd(), 'build', 'sudden-end-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const script = join(folder, 'busy-station.mjs');
  await build({
    entryPoints: ['test/busy-station.ts'],
    outfile: script,
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
    resolveExtensions: ['.node.ts', '.ts', '.js'],
  });
  let packets = 0;
  for (let kill = 0; kill < 20; kill++) {
    const station = spawn(process.execPath, [script], {
      env: { ...process.env, QUILVANE_DATA: folder },
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    // Listened for before the kill, so that the exit can't be missed.
    const ended = once(station, 'exit');
    await once(station.stdout, 'data');
    // Delays run from 0 to 133 ms after the first output, so the kills land at different points of
    // the work.
    await new Promise((resolve) => setTimeout(resolve, 7 * kill));
    station.kill('SIGKILL');
    // A station that ended by itself would give an exit code here, and the round would have tested
    // no kill.
    expect(await ended).toEqual([null, 'SIGKILL']);

    const file = new Database(join(folder, 'databases', 'killed.db'));
    expect(file.pragma('integrity_check', { simple: true })).toBe('ok');
    expect(file.pragma('foreign_key_check')).toEqual([]);
    for (const [what, sql] of Object.entries(HALF_FILED))
      expect([what, file.prepare(sql).pluck().get()]).toEqual([what, 0]);
    packets = file.prepare('SELECT count(*) FROM packets').pluck().get() as number;
    file.close();
  }
  // With hardly any packets the checks above would prove little.
  expect(packets).toBeGreaterThan(1000);
}, 120_000);
