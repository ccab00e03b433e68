import { invoke } from '../../foundation/desktop';
import { stateFile } from '../../foundation/state/state-file';

const AUTOSTART_DEFAULT_FILE = 'desktop-autostart-default';

/** Whether the computer starts the station when its user signs in. */
export async function autostartEnabled(): Promise<boolean> {
  return (await invoke('autostart_enabled')) === true;
}

export async function setAutostart(enabled: boolean): Promise<void> {
  await invoke('autostart_set', { enabled });
}

/** An installed station listens before anybody thinks to open it. Who switches that off has it off for good. */
export async function applyAutostartDefault(): Promise<void> {
  const done = stateFile(AUTOSTART_DEFAULT_FILE);
  try {
    if (done.exists()) return;
    await setAutostart(true);
    done.write('1');
  } catch {
    // The next start tries again.
  }
}
