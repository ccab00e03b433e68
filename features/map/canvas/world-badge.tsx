/*
 * Shows a short line with the age of the data, counted from the given time to now.
 */
import { Text, View } from 'react-native';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { makeStyles, radius, useNow, useTheme } from '../../../ui';

/** Says how old the back-end's stations are while it doesn't answer. */
export function WorldBadge({ asOf }: { readonly asOf: number }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const age = relativeAgePhrase(asOf, useNow(true));
  // Touches pass through to the map beneath, and the status role lets screen readers announce the
  // text.
  return (
    <View pointerEvents="none" role="status" style={styles.badge}>
      <Text style={type.caption}>{t('world.map.asOf', { age })}</Text>
    </View>
  );
}

/**
 * Aligned to the start, the badge is as wide as its text instead of stretching across its parent.
 */
const useStyles = makeStyles(({ colors, shadowMd }) => ({
  badge: {
    alignSelf: 'flex-start',
    paddingVertical: 6,
    paddingHorizontal: 12,
    borderRadius: radius.card,
    backgroundColor: colors.mapPanel,
    ...shadowMd,
  },
}));
