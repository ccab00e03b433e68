/** `npm run bench [NAME]`: every measurement in bench/, or one of them, each in a process of its own. */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { FOR_NODE } from './build.mjs';
import { installMissing } from './install.mjs';
import { command, Failure, PROJECT, run } from './project.mjs';

const ENDING = '.bench.ts';

await command(async () => {
  await installMissing();
  const names = readdirSync(join(PROJECT, 'bench'))
    .filter((file) => file.endsWith(ENDING))
    .map((file) => file.slice(0, -ENDING.length));
  const wanted = process.argv[2] === undefined ? names : names.filter((name) => name === process.argv[2]);
  if (wanted.length === 0) throw new Failure(`There are measurements of ${names.join(', ')}.`);
  let failed = 0;
  for (const name of wanted) {
    console.log(`\n${name}`);
    failed += await measure(name);
  }
  return failed === 0 ? 0 : 1;
});

async function measure(name) {
  const { build } = await import('esbuild');
  const contents = `import measure from './bench/${name}.bench';\nawait measure();`;
  await build({ ...FOR_NODE, stdin: { contents, resolveDir: PROJECT }, outfile: `build/bench/${name}.mjs` });
  return run(`build/bench/${name}.mjs`, []);
}
