import { useCallback } from 'react';
import type { AppConfig } from '../../config/app-config';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { trackEvent } from '../../foundation/reports/analytics';
import { timeOfDay } from '../../foundation/time/timing';
import { onOrOff } from '../settings/save-setting';
import type { IssPass } from './passes/iss-pass';
import { isPicked, togglePick } from './passes/pass-alerts';

/** The event is told to the usage statistics, with what was chosen. */
type SaveIssSetting = <Key extends keyof AppConfig>(
  key: Key,
  value: AppConfig[Key],
  event: string,
  told?: string,
) => void;

/** Puts a setting in force. The station plans its notices of passes anew by itself. */
export function useSaveIssSetting(): SaveIssSetting {
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  return useCallback(
    (key, value, event, told) => {
      trackEvent('iss', event, told);
      detached(`iss.${key}`, updateConfig({ [key]: value }));
    },
    [updateConfig],
  );
}

interface PassPicks {
  isPicked(pass: IssPass): boolean;
  toggle(pass: IssPass): Promise<void>;
}

/** The single passes that the operator is told of, whatever the limits say. */
export function usePassPicks(): PassPicks {
  const picks = useEngineValue(({ config }) => config.issPassPicks);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  return {
    isPicked: (pass) => isPicked(picks, pass),
    async toggle(pass) {
      trackEvent('iss', 'pass_pick', onOrOff(!isPicked(picks, pass)));
      await updateConfig(({ issPassPicks }) => ({ issPassPicks: togglePick(issPassPicks, pass, timeOfDay()) }));
    },
  };
}
