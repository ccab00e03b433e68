/*
 * Draws a count as a small pill in the accent colour, which grows with its text, and gives it a
 * translated name for screen readers.
 */
import { Text, View } from 'react-native';
import { useT } from '../foundation/locale/i18n-provider';
import { fonts, makeStyles, radius } from './theme';

/**
 * 99 still shows as it is and 100 becomes `99+`, while the aria-label gets the full count.
 */
const MOST_COUNTED = 99;

/** How many messages of a row's conversation wait to be read. */
export function UnreadBadge({ count }: { readonly count: number }) {
  const styles = useStyles();
  const t = useT();
  return (
    <View role="img" aria-label={t('common.unread', { count })} style={styles.badge}>
      <Text style={styles.count}>{count > MOST_COUNTED ? `${MOST_COUNTED}+` : count}</Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  badge: {
    minWidth: 19,
    minHeight: 19,
    paddingHorizontal: 5,
    borderRadius: radius.pill,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.brand500,
  },
  count: { fontFamily: fonts.monoSemi, fontSize: 10.5, color: colors.onBrand },
}));
