import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { deleteFile } from '../../native/files/delete-file';
import { type CommandGroup, forWindows } from '../command';
import { desktopEntry } from '../desktop-entry';
import { ownInstallation, startFile } from '../installation';

/** What `npm start` runs, as seen from the built host. */
const START = fileURLToPath(new URL('../../scripts/start.mjs', import.meta.url));

function startCommand(): readonly string[] {
  const installation = ownInstallation();
  return installation ? [startFile(installation)] : [process.execPath, START];
}

/**
 * Has the station of a data directory started whenever its owner signs in, with the options that it has now. Every
 * system has a folder for that; a window can only say whether the file lies in it.
 */
export function autostartCommands(data: string, options: readonly string[]): CommandGroup {
  const name = `quilvane-${createHash('sha256').update(data).digest('hex').slice(0, 8)}`;
  const { path, text } = loginEntry(process.platform, name, [...startCommand(), ...options, `--data=${data}`]);
  const isOn = () => existsSync(path) && !SWITCHED_OFF.test(readFileSync(path, 'utf8'));
  const write = () => {
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, text);
  };

  try {
    // The station's folder or Node.js may have moved since it was written.
    if (isOn()) write();
  } catch (error) {
    console.error(`What starts the station when you sign in could not be renewed: ${(error as Error).message}.`);
  }
  return {
    commands: {
      autostart_enabled: forWindows(isOn),
      autostart_set: forWindows((args) => (args.flag('enabled') ? write() : deleteFile(path))),
    },
  };
}

/** How Linux desktops note in the file itself that their user doesn't want it started. */
const SWITCHED_OFF = /^(Hidden=true|X-GNOME-Autostart-enabled=false)$/m;

interface LoginEntry {
  readonly path: string;
  readonly text: string;
}

export function loginEntry(platform: NodeJS.Platform, name: string, command: readonly string[]): LoginEntry {
  const { env } = process;
  switch (platform) {
    case 'win32': {
      const programs = join(
        env.APPDATA ?? join(homedir(), 'AppData', 'Roaming'),
        'Microsoft/Windows/Start Menu/Programs',
      );
      return { path: join(programs, 'Startup', `${name}.cmd`), text: batchFile(command) };
    }
    case 'darwin':
      return { path: join(homedir(), 'Library/LaunchAgents', `${name}.plist`), text: launchAgent(name, command) };
    default: {
      const config = env.XDG_CONFIG_HOME || join(homedir(), '.config');
      return { path: join(config, 'autostart', `${name}.desktop`), text: desktopEntry(command) };
    }
  }
}

/** Without "Interactive" macOS slows a background program down, and a modem would miss packets. */
function launchAgent(name: string, command: readonly string[]): string {
  const words = command.map((word) => `    <string>${asXml(word)}</string>\n`).join('');
  return `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
  <key>Label</key>
  <string>${name}</string>
  <key>ProgramArguments</key>
  <array>
${words}  </array>
  <key>ProcessType</key>
  <string>Interactive</string>
  <key>RunAtLoad</key>
  <true/>
</dict>
</plist>
`;
}

function asXml(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');
}

/** Its console lies in the task bar: closing it stops the station. */
function batchFile(command: readonly string[]): string {
  // A backslash before the closing mark would take it into the argument.
  const words = command.map((word) => `"${word.replaceAll('%', '%%').replace(/\\+$/, '$&$&')}"`).join(' ');
  // Windows would leave the console of a batch file open after its end. Behind "/c" it drops a first quotation mark, and
  // what stands between the others would no longer be protected.
  const line = command[0]?.endsWith('.cmd') ? `cmd /c call ${words}` : words;
  return `@chcp 65001 >nul\r\n@start "Quilvane" /min ${line}\r\n`;
}
