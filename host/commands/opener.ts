import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { type CommandGroup, forWindows } from '../command';

/** Opens what the system has a program for: a web page or a letter. */
export function openerCommands(): CommandGroup {
  return { commands: { 'plugin:opener|open_url': forWindows((args) => openInSystem(args.text('url'))) } };
}

const OPENS_IN_SYSTEM = new Set(['http:', 'https:', 'mailto:']);

/** The address goes to the program as one argument: links come from the air too, and no shell may read them. */
export async function openInSystem(address: string): Promise<void> {
  const [program, ...args] = openingCommand(address, process.platform);
  const opener = spawn(program, args, { stdio: 'ignore', detached: true });
  await once(opener, 'spawn').catch(() => {
    throw new Error(`this system has no ${program}, which opens links`);
  });
  // Some systems start the browser itself under this process: it must neither end with the station nor hold it.
  opener.unref();
}

export function openingCommand(address: string, platform: NodeJS.Platform): readonly [string, ...string[]] {
  const url = URL.canParse(address) ? new URL(address) : null;
  if (!url || !OPENS_IN_SYSTEM.has(url.protocol))
    throw new Error('only http, https and mailto links open in the system');
  // Windows programs get one line and cut it themselves: nothing in the address may look like the end of an argument.
  const safe = url.href.replace(/[\s"]/g, encodeURIComponent);
  if (platform === 'win32') return ['rundll32', 'url.dll,FileProtocolHandler', safe];
  return [platform === 'darwin' ? 'open' : 'xdg-open', safe];
}
