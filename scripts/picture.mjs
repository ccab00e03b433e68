/** `npm run picture`: takes the README's picture anew. */
import { buildWhatChanged } from './build.mjs';
import { command } from './command.mjs';
import { installMissing } from './install.mjs';
import { runModule } from './run-module.mjs';

await command(async () => {
  await installMissing();
  await buildWhatChanged();
  return runModule('test/browser/picture');
});
