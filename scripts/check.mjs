/** `npm run check`: types, then lint, format and import cycles, then exports that nobody needs. */

import { command } from './command.mjs';
import { installMissing } from './install.mjs';
import { needlessExports } from './needless-exports.mjs';
import { run } from './run-program.mjs';

await command(async () => {
  await installMissing();
  const types = await run('node_modules/typescript/bin/tsc', ['--noEmit']);
  const rest = await run('node_modules/@biomejs/biome/bin/biome', ['check', '--error-on-warnings', '.']);
  const needless = needlessExports();
  for (const line of needless) console.error(line);
  return types || rest || Math.min(needless.length, 1);
});
