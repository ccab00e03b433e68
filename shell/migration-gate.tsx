import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue } from '../engine/use-engine';
import { useT } from '../foundation/i18n-provider';
import { onComputer } from '../ui/screen-hooks';
import { makeStyles } from '../ui/theme';
import { Covered, Spinner } from './full-page';

/** Covers the screens while the station brings its database up to date: they have nothing to show yet. */
export function MigrationGate({ children }: { readonly children: ReactNode }) {
  const styles = useStyles();
  const t = useT();
  // A new database is made in steps as well, but holds nothing that anybody could worry about.
  const migrating = useEngineValue((engine) => engine.migrating !== null && engine.migrating.from > 0);
  const notice = (
    <View role="status" style={styles.notice}>
      <Spinner />
      <Text style={styles.title}>{t('layout.migrating')}</Text>
      <Text style={styles.detail}>
        {t(onComputer() ? 'layout.migrating.detail.computer' : 'layout.migrating.detail')}
      </Text>
    </View>
  );
  return (
    <Covered covered={migrating} notice={notice}>
      {children}
    </Covered>
  );
}

const useStyles = makeStyles(({ type }) => ({
  notice: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 10, padding: 32 },
  title: { ...type.bodyStrong, marginTop: 8, textAlign: 'center' },
  detail: { ...type.secondary, maxWidth: 380, textAlign: 'center' },
}));
