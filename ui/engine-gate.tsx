/*
 * Holds back its children until ready is true, showing a spinner meanwhile or, once there is an
 * error, a heading with the error's text.
 */
import type { ReactNode } from 'react';
import { ActivityIndicator, Text, View } from 'react-native';
import { useT } from '../foundation/locale/i18n-provider';
import { makeStyles, useTheme } from './theme';

interface EngineGateProps {
  readonly ready: boolean;
  /**
   * While null, the spinner shows; a string replaces it with the failure text.
   */
  readonly error: string | null;
  readonly children?: ReactNode;
}

/** Stands in for what the station knows until it has started, and says why where it can't. */
export function EngineGate({ ready, error, children }: EngineGateProps) {
  const styles = useStyles();
  const { colors, type } = useTheme();
  const t = useT();
  // ready wins over error: the children show even if an error is set. Until then they aren't
  // mounted, so their effects don't run.
  if (ready) return children;
  return (
    <View style={styles.gate}>
      {error === null ? (
        <>
          <ActivityIndicator color={colors.brand500} />
          <Text style={type.secondary}>{t('layout.connecting')}</Text>
        </>
      ) : (
        <>
          <Text style={type.bodyStrong}>{t('layout.couldNotStart')}</Text>
          <Text style={[type.secondary, styles.error]}>{error}</Text>
        </>
      )}
    </View>
  );
}

const useStyles = makeStyles(() => ({
  gate: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 10, padding: 24 },
  error: { textAlign: 'center' },
}));
