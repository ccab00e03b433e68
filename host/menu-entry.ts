import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { asValue, commandLine, desktopEntry } from './desktop-entry';
import { type Installation, ownInstallation, releaseFolder, startFile } from './installation';

/** Shows an installed station in the applications menu of its user's Linux desktop, or takes it away from there. */
export function changeMenu(isShown: boolean): void {
  const installation = ownInstallation();
  if (isShown && installation) putInMenu(installation);
  else rmSync(menuFile(), { force: true });
  console.log(isShown ? 'Quilvane is in your applications menu.' : 'Quilvane is no longer in your applications menu.');
}

/** The station's folder may have moved, and the icon lies in one of its releases. */
export function renewInMenu(installation: Installation): void {
  try {
    if (existsSync(menuFile())) putInMenu(installation);
  } catch (error) {
    console.error(`Quilvane's entry in your applications menu could not be renewed: ${(error as Error).message}.`);
  }
}

function putInMenu(installation: Installation): void {
  const start = startFile(installation);
  const icon = join(releaseFolder(installation), 'page', 'icon.svg');
  const lines = ['GenericName=APRS station', `Icon=${asValue(icon)}`, 'Categories=Network;HamRadio;', 'Actions=stop;'];
  const stop = `[Desktop Action stop]\nName=Stop the station\nExec=${commandLine([start, 'stop'])}\n`;
  mkdirSync(dirname(menuFile()), { recursive: true });
  writeFileSync(menuFile(), `${desktopEntry([start], ...lines)}\n${stop}`);
}

function menuFile(): string {
  const data = process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share');
  return join(data, 'applications', 'quilvane.desktop');
}
