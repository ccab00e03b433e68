/*
 * Draws a switch for starting with the system, which asks the desktop side for the present state
 * once it is shown and again after each change.
 */
import { useEffect, useState } from 'react';
import { desktopOsName, invoke } from '../../foundation/desktop';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/i18n-provider';
import { ToggleRow } from '../../ui';

/** Whether the computer starts the station when its user signs in. */
export function StartWithSystem() {
  const t = useT();
  // Null until the first answer, which keeps the switch disabled. A failed question counts as off.
  const [enabled, setEnabled] = useState<boolean | null>(null);

  useEffect(() => {
    // An answer that comes after the row has gone is dropped.
    let isShown = true;
    void autostartEnabled()
      .catch(() => false)
      .then((answer) => isShown && setEnabled(answer));
    return () => {
      isShown = false;
    };
  }, []);

  async function change(next: boolean) {
    setEnabled(next);
    try {
      await invoke('autostart_set', { enabled: next });
      setEnabled(await autostartEnabled());
    } catch (error) {
      // The switch moved before the call, so a failure puts it back, and detached receives the
      // error.
      setEnabled(!next);
      throw error;
    }
  }

  return (
    <ToggleRow
      title={t('background.startWithOs', { os: desktopOsName() ?? '' })}
      detail={t(enabled === false ? 'background.startWithOs.off' : 'background.startWithOs.host')}
      value={enabled === true}
      disabled={enabled === null}
      onChange={(next) => detached('background.autostart', change(next))}
    />
  );
}

async function autostartEnabled(): Promise<boolean> {
  return (await invoke('autostart_enabled')) === true;
}
