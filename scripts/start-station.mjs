/*
 * Reads the options, installs while building, then runs the host, imported last because a static
 * import would load it before the installation.
 */
import { buildWhatChanged } from './build.mjs';
import { command } from './command.mjs';
import { readHostOptions } from './host-options.mjs';
import { installMissing } from './install.mjs';

await command(async () => {
  if (readHostOptions() === null) return;
  await installMissing({ onlyToRun: true, meanwhile: buildWhatChanged });
  await import('./host.mjs');
});
