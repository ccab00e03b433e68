import { useEffect, useState } from 'react';
import { desktopInfo, desktopOsName } from '../../foundation/desktop';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { ToggleRow } from '../../ui';
import { autostartEnabled, setAutostart } from '../updates/autostart';
import { useRunningFromDownload } from '../updates/use-updates';

/** Whether the computer starts the station when its user signs in. */
export function StartWithOsRow() {
  const t = useT();
  const [enabled, setEnabled] = useState<boolean | null>(null);
  // Such a copy may be somewhere else the next time, but what it has switched on can still be switched off.
  const isBlocked = useRunningFromDownload() && enabled !== true;
  const detail = isBlocked ? 'macMove' : enabled === false ? 'off' : 'host';

  useEffect(() => {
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
      await setAutostart(next);
      setEnabled(await autostartEnabled());
    } catch (error) {
      setEnabled(!next);
      throw error;
    }
  }

  return (
    <ToggleRow
      title={t('background.startWithOs', { os: desktopOsName() ?? '' })}
      detail={t(`background.startWithOs.${detail}`, { ...desktopInfo()?.typed })}
      value={enabled === true}
      disabled={enabled === null || isBlocked}
      onChange={(next) => detached('background.autostart', change(next))}
    />
  );
}
