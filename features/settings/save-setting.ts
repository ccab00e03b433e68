import type { AppConfig, ConfigPatch } from '../../config/app-config';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { trackSettingChanged } from '../../foundation/reports/analytics';

/** Puts a setting in force at once, and tells the usage statistics what was chosen, in words of their own if need be. */
type SaveSetting = <Key extends keyof AppConfig>(key: Key, value: AppConfig[Key], told?: string) => void;

export function useSaveSetting(): SaveSetting {
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  return (key, value, told = typeof value === 'boolean' ? onOrOff(value) : String(value)) => {
    trackSettingChanged(snakeCase(key), told);
    detached(`settings.${key}`, updateConfig({ [key]: value }));
  };
}

/** The same for settings that the statistics don't follow. The place names the change where it fails. */
export function useChangeSettings(): (place: string, change: ConfigPatch) => void {
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  return (place, change) => detached(place, updateConfig(change));
}

export function onOrOff(on: boolean): 'on' | 'off' {
  return on ? 'on' : 'off';
}

function snakeCase(key: string): string {
  return key.replace(/[A-Z]/g, (capital) => `_${capital.toLowerCase()}`);
}
