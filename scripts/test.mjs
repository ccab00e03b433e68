/** `npm test [-- WHAT]`: every test, or those whose file name contains WHAT. */
import { buildWhatChanged } from './build.mjs';
import { findChromium } from './find-chromium.mjs';
import { installMissing } from './install.mjs';
import { command, run } from './project.mjs';

await command(async () => {
  await installMissing();
  const chromium = findChromium();
  const projects = chromium ? [] : ['--project', 'station', '--project', 'screens'];
  if (chromium) await buildWhatChanged();
  const code = await run('node_modules/vitest/vitest.mjs', ['run', ...projects, ...process.argv.slice(2)], {
    CHROMIUM: chromium ?? '',
  });
  if (!chromium) console.log('No Chromium was found on this machine: the browser tests were skipped.');
  return code;
});
