/*
 * Looks in the storage for a trace of a mended database and, if there is one, shows a notice about
 * the settings. Nothing is rendered while the read is under way.
 */
import { useEffect, useState } from 'react';
import { Text } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { MENDED_FROM_KEY } from '../../storage/sql';
import { makeStyles, space } from '../../ui';

/** Why a station that was set up before asks for everything again: its settings were among what a damaged disk has lost. */
export function LostSettings() {
  const styles = useStyles();
  const t = useT();
  const readStoredJson = useEngineValue((engine) => engine.readStoredJson);
  const [areLost, setLost] = useState(false);
  useEffect(() => {
    // The null passed in is what comes back when nothing is stored under the key. The comparison
    // below is with null, so any stored string brings up the notice.
    const read = readStoredJson<string | null>(MENDED_FROM_KEY, null);
    detached(
      'onboarding.lostSettings',
      read.then((mendedFrom) => setLost(mendedFrom !== null)),
    );
  }, [readStoredJson]);
  return (
    areLost && (
      <Text role="status" style={styles.notice}>
        {t('thisStation.mended.settings')}
      </Text>
    )
  );
}

const useStyles = makeStyles(({ type, colors }) => ({
  notice: {
    ...type.body,
    padding: space[4],
    textAlign: 'center',
    backgroundColor: colors.surfaceRaised,
  },
}));
