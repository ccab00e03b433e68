/*
 * Draws a panel with two lines of text and a button that calls onRetry. It holds no state: whoever
 * renders it decides when it shows and what a retry does.
 */
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { makeStyles, radius, Touchable, useTheme } from '../../../ui';

/** Says why there is nothing behind the stations. */
export function BasemapBanner({ onRetry }: { readonly onRetry: () => void }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  return (
    <View style={styles.banner} role="status">
      <View style={styles.words}>
        <Text style={type.sectionLabel}>{t('map.basemapDown')}</Text>
        <Text style={type.secondary}>{t('map.basemapDown.note')}</Text>
      </View>
      <Touchable role="button" wash hitSlop={8} onPress={onRetry} style={styles.button}>
        <Text style={type.buttonSmall}>{t('map.retry')}</Text>
      </Touchable>
    </View>
  );
}

/**
 * The words take the width that the button leaves, so a long translation wraps instead of pushing
 * the button out. The panel fills a narrow map and stops growing at 480.
 */
const useStyles = makeStyles(({ colors, shadowMd }) => ({
  banner: {
    width: '100%',
    maxWidth: 480,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingVertical: 10,
    paddingHorizontal: 14,
    borderRadius: radius.card,
    backgroundColor: colors.mapPanel,
    ...shadowMd,
  },
  words: { flex: 1, gap: 2 },
  button: {
    paddingVertical: 8,
    paddingHorizontal: 12,
    borderRadius: radius.control,
    backgroundColor: colors.brand200,
  },
}));
