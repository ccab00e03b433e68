/*
 * Draws a small pill in the colour of failure and leaves the sending itself to its caller.
 */
import { Text } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { fonts, makeStyles, radius, Touchable } from '../../ui';

/** Sends a message again that didn't arrive. */
export function RetryButton({ onPress }: { readonly onPress: () => void }) {
  const styles = useStyles();
  const t = useT();
  // With 10-point text and a vertical padding of 2 the pill is hard to hit, so hitSlop lets
  // touches up to 8 outside it count.
  return (
    <Touchable role="button" hitSlop={8} scaleTo={0.9} onPress={onPress} style={styles.button}>
      <Text style={styles.label}>{t('sendStatus.retry')}</Text>
    </Touchable>
  );
}

const useStyles = makeStyles(({ stateColors }) => ({
  button: {
    paddingHorizontal: 8,
    paddingVertical: 2,
    borderRadius: radius.pill,
    borderWidth: 1,
    borderColor: stateColors.failed,
  },
  label: { fontFamily: fonts.heading, fontSize: 10, letterSpacing: 0.3, color: stateColors.failed },
}));
