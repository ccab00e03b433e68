/** `node scripts/texts.mjs [LANGUAGE]`: the English texts that a language lacks, or how many each of them does. */
import { build } from 'esbuild';
import { FOR_NODE } from './build.mjs';
import { command, Failure } from './command.mjs';

await command(async () => {
  const { catalogs, en, LANGUAGE_CODES } = await load(`
    export { catalogs } from './i18n/catalogs';
    export { en } from './i18n/en';
    export { LANGUAGE_CODES } from './foundation/language';
  `);
  const wanted = process.argv[2];
  if (wanted !== undefined && !LANGUAGE_CODES.includes(wanted)) {
    throw new Failure(`There are the languages ${LANGUAGE_CODES.join(', ')}.`);
  }
  for (const language of wanted === undefined ? LANGUAGE_CODES : [wanted]) {
    const lacking = Object.entries(en).filter(([key]) => !(key in catalogs.texts(language)));
    console.log(`${language} lacks ${lacking.length} of ${Object.keys(en).length} texts`);
    if (wanted !== undefined) for (const [key, text] of lacking) console.log(`  ${key}: ${JSON.stringify(text)}`);
  }
});

async function load(contents) {
  const stdin = { contents, resolveDir: FOR_NODE.absWorkingDir, loader: 'ts' };
  // What is loaded from its text alone has no folder to look for packages in.
  const { outputFiles } = await build({ ...FOR_NODE, packages: 'bundle', stdin, sourcemap: false, write: false });
  return import(`data:text/javascript;base64,${Buffer.from(outputFiles[0].contents).toString('base64')}`);
}
