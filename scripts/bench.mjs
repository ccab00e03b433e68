/** `npm run bench [NAME]`: every measurement in bench/, or one of them, each in a process of its own. */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { buildWhatChanged } from './build.mjs';
import { command, Failure } from './command.mjs';
import { installMissing } from './install.mjs';
import { PROJECT } from './project.mjs';
import { runModule } from './run-module.mjs';

const ENDING = '.bench.ts';
/** These need the built page. */
const IN_A_BROWSER = ['window', 'conversation'];

await command(async () => {
  await installMissing();
  const names = readdirSync(join(PROJECT, 'bench'))
    .filter((file) => file.endsWith(ENDING))
    .map((file) => file.slice(0, -ENDING.length));
  const wanted = process.argv[2] === undefined ? names : names.filter((name) => name === process.argv[2]);
  if (wanted.length === 0) throw new Failure(`There are measurements of ${names.join(', ')}.`);
  if (IN_A_BROWSER.some((name) => wanted.includes(name))) await buildWhatChanged();
  let failed = 0;
  for (const name of wanted) {
    console.log(`\n${name}`);
    failed += await runModule(`bench/${name}.bench`);
  }
  return failed === 0 ? 0 : 1;
});
