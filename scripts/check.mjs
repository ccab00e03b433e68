/** `npm run check`: types, then lint, format and import cycles. */
import { installMissing } from './install.mjs';
import { command, run } from './project.mjs';

await command(async () => {
  await installMissing();
  const types = await run('node_modules/typescript/bin/tsc', ['--noEmit']);
  const rest = await run('node_modules/@biomejs/biome/bin/biome', ['check', '--error-on-warnings', '.']);
  return types || rest;
});
