import { router } from 'expo-router';
import { Text } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { isUnheard } from '../../features/beacon/unheard-emergency';
import { useT } from '../../foundation/i18n-provider';
import { fonts, makeStyles } from '../../ui/theme';
import { Touchable } from '../../ui/touchable';

/** While the station calls for help, every tab says so, and says when nobody can hear it. */
export function EmergencyBanner() {
  const styles = useStyles();
  const t = useT();
  const active = useEngineValue(({ config }) => config.emergencyActive);
  const silent = useEngineValue(isUnheard);
  if (!active) return null;
  return (
    <Touchable
      role="button"
      aria-label={t('emergencyBanner.a11y')}
      scaleTo={1}
      onPress={() => router.push('/emergency')}
      style={styles.strip}
    >
      <Text style={styles.state} numberOfLines={1}>
        {t(silent ? 'emergencyBanner.notTransmitting' : 'emergencyBanner.active')}
      </Text>
      <Text style={styles.hint}>{t('emergencyBanner.hint')}</Text>
    </Touchable>
  );
}

const useStyles = makeStyles(({ colors, stateColors }) => ({
  strip: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    paddingVertical: 9,
    paddingHorizontal: 12,
    backgroundColor: stateColors.failed,
  },
  state: { fontFamily: fonts.heading, fontSize: 12, flexShrink: 1, color: colors.bg },
  hint: { fontFamily: fonts.body, fontSize: 11, color: colors.bg },
}));
