/** `npm test [-- WHAT]`: every test, or those whose file name contains WHAT. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buildWhatChanged } from './build.mjs';
import { command } from './command.mjs';
import { findChromium } from './find-chromium.mjs';
import { installMissing } from './install.mjs';
import { run } from './run-program.mjs';

await command(async () => {
  await installMissing();
  const chromium = findChromium();
  const projects = chromium ? [] : ['--project', 'station', '--project', 'screens'];
  if (chromium) await buildWhatChanged();
  // Test processes and browsers are ended too abruptly to clear up after themselves.
  const leftovers = mkdtempSync(join(tmpdir(), 'quilvane-tests-'));
  const code = await run('node_modules/vitest/vitest.mjs', ['run', ...projects, ...process.argv.slice(2)], {
    CHROMIUM: chromium ?? '',
    TMPDIR: leftovers,
  });
  rmSync(leftovers, { recursive: true, force: true, maxRetries: 5 });
  if (!chromium) console.log('No Chromium was found on this machine: the browser tests were skipped.');
  return code;
});
