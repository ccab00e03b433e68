import { useEffect } from 'react';
import { useEngineValue } from '../engine/use-engine';
import { detached } from '../foundation/detached';
import { t } from '../foundation/locale/language';
import { MENDED_FROM_KEY, NEWER_KEPT_KEY } from '../storage/sql';
import { noticeDialog } from '../ui';

const NOTICES = [
  [MENDED_FROM_KEY, 'thisStation.mended'],
  [NEWER_KEPT_KEY, 'thisStation.newer'],
] as const;

/** Tells once that the station had to replace its damaged database, or copy that of a newer version. Where the settings are lost, the first run says so. */
export function MendedNotice(): null {
  const isSetUp = useEngineValue(({ ready, config }) => ready && config.onboardingCompleted);
  const readStoredJson = useEngineValue((engine) => engine.readStoredJson);
  const writeStoredJson = useEngineValue((engine) => engine.writeStoredJson);

  useEffect(() => {
    if (!isSetUp) return;
    const tell = async () => {
      for (const [key, text] of NOTICES) {
        const file = await readStoredJson<string | null>(key, null);
        if (file === null) continue;
        noticeDialog({ title: t(text), body: t(`${text}.detail`, { file }) });
        await writeStoredJson(key, null);
      }
    };
    detached('database.mendedNotice', tell());
  }, [isSetUp, readStoredJson, writeStoredJson]);

  return null;
}
