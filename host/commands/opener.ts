import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { setTimeout as sleep } from 'node:timers/promises';
import { type CommandGroup, forWindows } from '../command';

/** Opens what the system has a program for: a web page or a letter. */
export function openerCommands(): CommandGroup {
  return { commands: { 'plugin:opener|open_url': forWindows((args) => openInSystem(args.text('url'))) } };
}

/** By then a system that has no browser has said so. */
const FAILS_WITHIN_MS = 2000;

const OPENS_IN_SYSTEM = new Set(['http:', 'https:', 'mailto:']);

/** The address goes to the program as one argument: links come from the air too, and no shell may read them. */
export async function openInSystem(address: string, activationToken: string | null = null): Promise<void> {
  const [program, ...args] = openingCommand(address, process.platform);
  const env = activationToken === null ? process.env : { ...process.env, XDG_ACTIVATION_TOKEN: activationToken };
  const opener = spawn(program, args, { stdio: 'ignore', detached: true, env });
  const ended = once(opener, 'exit').catch(() => []);
  await once(opener, 'spawn').catch(() => {
    throw new Error(`this system has no ${program}, which opens links`);
  });
  // Some systems start the browser itself under this process: it must neither end with the station nor hold it.
  opener.unref();
  const [exitCode = 0] = await Promise.race([ended, sleep(FAILS_WITHIN_MS, [])]);
  if (exitCode !== 0) throw new Error(`${program} found no program on this system that opens the link`);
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
