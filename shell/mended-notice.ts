import { useEffect } from 'react';
import { useEngineValue } from '../engine/use-engine';
import { detached } from '../foundation/detached';
import { t } from '../foundation/language';
import { MENDED_FROM_KEY } from '../storage/sql';
import { noticeDialog } from '../ui';

/** Tells once that the station had to replace its damaged database. Mounted once. */
export function MendedNotice(): null {
  const ready = useEngineValue((engine) => engine.ready);
  const readStoredJson = useEngineValue((engine) => engine.readStoredJson);
  const writeStoredJson = useEngineValue((engine) => engine.writeStoredJson);

  useEffect(() => {
    if (!ready) return;
    const tell = async () => {
      const file = await readStoredJson<string | null>(MENDED_FROM_KEY, null);
      if (file === null) return;
      noticeDialog({ title: t('thisStation.mended'), body: t('thisStation.mended.detail', { file }) });
      await writeStoredJson(MENDED_FROM_KEY, null);
    };
    detached('database.mendedNotice', tell());
  }, [ready, readStoredJson, writeStoredJson]);

  return null;
}
