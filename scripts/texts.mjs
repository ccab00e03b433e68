/** `node scripts/texts.mjs [LANGUAGE]`: the English texts that a language lacks, or how many each of them does. */
import { build } from 'esbuild';
import { FOR_NODE } from './build.mjs';
import { command, Failure } from './command.mjs';

await command(async () => {
  // The named exports come from a small module written here as text, which `load` bundles and
  // runs.
  const { BUILT_IN_SERVICES, catalogs, en, LANGUAGE_CODES, wordsOf } = await load(`
    export { catalogs } from './i18n/catalogs';
    export { en } from './i18n/en';
    export { LANGUAGE_CODES } from './foundation/locale/language';
    export { BUILT_IN_SERVICES } from './features/services/built-in';
    export { wordsOf } from './features/services/service-words';
  `);
  const wanted = process.argv[2];
  if (wanted !== undefined && !LANGUAGE_CODES.includes(wanted)) {
    throw new Failure(`There are the languages ${LANGUAGE_CODES.join(', ')}.`);
  }
  const ofServices = [...wordsOf(BUILT_IN_SERVICES)];
  for (const language of wanted === undefined ? LANGUAGE_CODES : [wanted]) {
    const { texts, services } = catalogs.get(language);
    // Only a missing key counts as lacking; a key with an empty text does not.
    const lacking = Object.entries(en).filter(([key]) => !(key in texts));
    // Service texts are looked up by their own wording, and English is taken to lack none of them.
    const unsaid = language === 'en' ? [] : ofServices.filter((text) => !(text in services));
    const total = Object.keys(en).length + ofServices.length;
    console.log(`${language} lacks ${lacking.length + unsaid.length} of ${total} texts`);
    // Without a language given, each one gets just its count; with one, the lacking texts follow.
    if (wanted === undefined) continue;
    for (const [key, text] of lacking) console.log(`  ${key}: ${JSON.stringify(text)}`);
    for (const text of unsaid) console.log(`  service-texts.ts: ${JSON.stringify(text)}`);
  }
});

/**
 * Bundles the module in memory and imports it from a data URL, so no file is written. Relative
 * imports in the text resolve against `resolveDir`, and base64 keeps the code's characters from
 * breaking the URL.
 */
async function load(contents) {
  const stdin = { contents, resolveDir: FOR_NODE.absWorkingDir, loader: 'ts' };
  // What is loaded from its text alone has no folder to look for packages in.
  const { outputFiles } = await build({ ...FOR_NODE, packages: 'bundle', stdin, sourcemap: false, write: false });
  return import(`data:text/javascript;base64,${Buffer.from(outputFiles[0].contents).toString('base64')}`);
}
