import { FOR_NODE } from './build.mjs';
import { run } from './run-program.mjs';

/** Runs what a module of the project exports by default, in a process of its own. Answers the exit code. */
export async function runModule(path) {
  const { build } = await import('esbuild');
  const contents = `import run from './${path}';\nawait run();`;
  const outfile = `build/modules/${path.replaceAll('/', '-')}.mjs`;
  await build({ ...FOR_NODE, stdin: { contents, resolveDir: FOR_NODE.absWorkingDir }, outfile });
  return run(outfile, []);
}
