import { router } from 'expo-router';
import { Text } from 'react-native';
import type { AppEngine } from '../../engine/app-engine';
import { useEngineValue } from '../../engine/use-engine';
import { allClearWaits, isUnheard } from '../../features/beacon/unheard-emergency';
import { useT } from '../../foundation/locale/i18n-provider';
import { fonts, makeStyles } from '../../ui/theme';
import { Touchable } from '../../ui/touchable';

/** While the station calls for help, every tab says so, and says when nobody can hear it, or hear that it is over. */
export function EmergencyBanner() {
  const styles = useStyles();
  const t = useT();
  const state = useEngineValue(emergencyState);
  if (!state) return null;
  return (
    <Touchable
      role="button"
      // One that nobody hears is named by its own words, which say so.
      aria-label={state === 'active' ? t('emergencyBanner.a11y') : undefined}
      scaleTo={1}
      onPress={() => router.push('/emergency')}
      style={styles.strip}
    >
      <Text style={styles.state} numberOfLines={1}>
        {t(`emergencyBanner.${state}`)}
      </Text>
      <Text style={styles.hint}>{t('emergencyBanner.hint')}</Text>
    </Touchable>
  );
}

function emergencyState(engine: AppEngine) {
  if (engine.config.emergencyActive) return isUnheard(engine) ? 'notTransmitting' : 'active';
  return allClearWaits(engine) ? 'allClearWaits' : null;
}

const useStyles = makeStyles(({ colors, stateColors }) => ({
  strip: {
    flexDirection: 'row',
    // On a phone the hint goes below: it must not cost the end of the first line, which says what is wrong.
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'center',
    columnGap: 8,
    paddingVertical: 9,
    paddingHorizontal: 12,
    backgroundColor: stateColors.failed,
  },
  state: { fontFamily: fonts.heading, fontSize: 12, flexShrink: 1, color: colors.bg },
  hint: { fontFamily: fonts.body, fontSize: 11, color: colors.bg },
}));
