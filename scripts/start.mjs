import { buildWhatChanged } from './build.mjs';
import { readHostOptions } from './host-options.mjs';
import { installMissing } from './install.mjs';
import { command } from './project.mjs';

await command(async () => {
  if (readHostOptions() === null) return;
  await installMissing();
  await buildWhatChanged();
  await import('./host.mjs');
});
