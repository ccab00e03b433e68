import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

let temporary: string | null = null;

/**
 * Where the station keeps its data in Node.js. The host names the folder before it imports the station;
 * a process without a name for it, like a test, gets a folder that goes when the process ends.
 */
export function dataFolder(): string {
  if (process.env.QUILVANE_DATA) return process.env.QUILVANE_DATA;
  temporary ??= temporaryFolder();
  return temporary;
}

function temporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'quilvane-'));
  process.on('exit', () => rmSync(folder, { recursive: true, force: true }));
  return folder;
}
