import { useEffect } from 'react';
import { useEngineValue } from '../engine/use-engine';
import { detached } from '../foundation/detached';
import { t } from '../foundation/language';
import { MENDED_FROM_KEY } from '../storage/sql';
import { noticeDialog } from '../ui';

/** Tells once that the station had to replace its damaged database. Where the settings are lost, the first run says so. */
export function MendedNotice(): null {
  const isSetUp = useEngineValue(({ ready, config }) => ready && config.onboardingCompleted);
  const readStoredJson = useEngineValue((engine) => engine.readStoredJson);
  const writeStoredJson = useEngineValue((engine) => engine.writeStoredJson);

  useEffect(() => {
    if (!isSetUp) return;
    const tell = async () => {
      const file = await readStoredJson<string | null>(MENDED_FROM_KEY, null);
      if (file === null) return;
      noticeDialog({ title: t('thisStation.mended'), body: t('thisStation.mended.detail', { file }) });
      await writeStoredJson(MENDED_FROM_KEY, null);
    };
    detached('database.mendedNotice', tell());
  }, [isSetUp, readStoredJson, writeStoredJson]);

  return null;
}
