import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { StepperRow } from '../../ui';
import { stepVoxHold } from './cw-settings';

/** How loud the tone is that keeps a radio keyed by its VOX through the gaps of Morse code. */
export function HoldLevelRow() {
  const t = useT();
  const level = useEngineValue(({ config }) => config.voxHoldDb);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);

  function stepTo(voxHoldDb: number | null) {
    if (voxHoldDb === null) return undefined;
    return () => detached('vox.holdLevel', updateConfig({ voxHoldDb }));
  }

  return (
    <StepperRow
      title={t('cw.settings.holdLevel')}
      detail={t('cw.settings.holdLevel.detail')}
      value={t('cw.settings.db', { db: level })}
      onLess={stepTo(stepVoxHold(level, -1))}
      onMore={stepTo(stepVoxHold(level, 1))}
    />
  );
}
