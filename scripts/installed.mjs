/** What the start file of an installed station runs. */
import { command, Failure } from './command.mjs';
import { readHostOptions } from './host-options.mjs';

// A variable that is already set wins over the setting from the build, even when it is empty.
for (const [name, value] of Object.entries(BUILD_SETTINGS)) process.env[name] ??= value;
/**
 * Imported only here, because a static import would run before the loop above has set the
 * variables.
 */
const { changeMenu, runHost, stopStation, TYPED } = await import('./run-host.mjs');

const HAS_MENU = process.platform === 'linux';
const MENU_HELP = `
"${TYPED.start} menu" puts it into your applications menu, and "${TYPED.start} menu off" takes it away again.`;

await command(async () => {
  const args = process.argv.slice(2);
  // "stop --help" gives the word "stop" and leaves "--help" for the options; "--help" alone, or
  // nothing, means "start".
  const word = /^\w/.test(args[0] ?? '') ? args.shift() : 'start';
  if (word === 'menu' && HAS_MENU) return changeMenu(args[0] !== 'off');
  if (word !== 'start' && word !== 'stop')
    throw new Failure(`"${word}" is nothing that this station knows. "${TYPED.start} --help" lists what it does.`);
  const options = readHostOptions({ ...TYPED, more: HAS_MENU ? MENU_HELP : '' }, args);
  if (options === null) return 0;
  return word === 'stop' ? stopStation(options) : runHost(options);
}).catch((error) => {
  // A native library could not be loaded. The exit with 1 skips the last line, which would turn it
  // into 2.
  if (error.code !== 'ERR_DLOPEN_FAILED') throw error;
  console.error(`This version of Quilvane was made for a newer system than this one.\n${error.message}`);
  process.exit(1);
});

// Node.js ends with 1 when it fails, and a release on trial is taken back for that.
process.exit(process.exitCode === 1 ? 2 : process.exitCode);
