import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

let temporary: string | null = null;

/**
 * Node.js only: where the station keeps everything. The host names the folder before it imports the station;
 * a test that names none gets a fresh one for its process, which goes when the process ends.
 */
export function dataFolder(): string {
  const named = process.env.QUILVANE_DATA;
  if (named) return named;
  if (!temporary) {
    const made = mkdtempSync(join(tmpdir(), 'quilvane-'));
    process.once('exit', () => rmSync(made, { recursive: true, force: true }));
    temporary = made;
  }
  return temporary;
}
