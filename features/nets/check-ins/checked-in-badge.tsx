/*
 * Draws a fixed badge, a check mark on a disc with words below, for a net in which the station
 * counts. It takes no props, so whoever renders it decides when it applies.
 */
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { IconCheck, makeStyles, radius } from '../../../ui';

/** Says that the station counts in a net. */
export function CheckedInBadge() {
  const styles = useStyles();
  const t = useT();
  return (
    <View role="img" aria-label={t('nets.youCheckedIn')} style={styles.badge}>
      <View style={styles.disc}>
        <IconCheck size={16} color="#ffffff" />
      </View>
      <Text numberOfLines={2} style={styles.words}>
        {t('nets.checkedIn')}
      </Text>
    </View>
  );
}

/**
 * The caption style is spread first, so that the colour after it wins.
 */
const useStyles = makeStyles(({ stateColors, type }) => ({
  badge: { alignItems: 'center', gap: 4, width: 64 },
  disc: {
    width: 28,
    height: 28,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.pill,
    backgroundColor: stateColors.delivered,
  },
  words: { ...type.caption, color: stateColors.delivered, textAlign: 'center' },
}));
