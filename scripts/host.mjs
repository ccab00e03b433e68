/** Runs the host as it was built last. */
import { readHostOptions } from './host-options.mjs';
import { command } from './project.mjs';

process.setSourceMapsEnabled(true);

await command(async () => {
  const options = readHostOptions();
  if (options === null) return;
  const { runHost } = await import('../build/host/run-host.mjs');
  process.exit(await runHost(options));
});
