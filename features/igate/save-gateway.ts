import type { AppConfig } from '../../config/app-config';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { trackSettingChanged } from '../../foundation/reports/analytics';

type Gateway = 'igate' | 'digipeater' | 'kissServer';

type Change<Settings> = Partial<Settings> | ((newest: Settings) => Partial<Settings>);

/** Puts a setting of a gateway in force at once, and tells the usage statistics under the setting's name there. */
export function useSaveGateway<Name extends Gateway>(
  gateway: Name,
): (setting: string, told: string, change: Change<AppConfig[Name]>) => void {
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  return (setting, told, change) => {
    trackSettingChanged(setting, told);
    const saving = updateConfig(({ [gateway]: newest }) => ({
      [gateway]: { ...newest, ...(typeof change === 'function' ? change(newest) : change) },
    }));
    detached(`${gateway}.update`, saving);
  };
}
