/*
 * Shows a notice with a button for setting the position, and nothing at all once the place is
 * known.
 */
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { makeStyles, useTightWindow } from '../../../ui';
import { SetPositionButton, useIsPlaceUnknown } from '../../location/set-position';

/** Says why a map shows so little: most of what comes in is chosen by where the station is. */
export function PlaceUnknownBar() {
  const styles = useStyles();
  const t = useT();
  const tight = useTightWindow();
  // The last hook, and the return comes after it, so every render calls the same hooks in the same
  // order.
  if (!useIsPlaceUnknown()) return null;
  return (
    <View style={[styles.bar, tight && styles.wrapped]}>
      <Text role="status" style={styles.text}>
        {t('place.unknown')}
      </Text>
      <SetPositionButton />
    </View>
  );
}

/**
 * In a tight window the button may drop below the text; `rowGap` then parts the two lines.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    columnGap: 12,
    rowGap: 6,
    paddingHorizontal: 18,
    paddingVertical: 6,
    backgroundColor: colors.brand100,
  },
  wrapped: { flexWrap: 'wrap' },
  text: { ...type.secondary, flexShrink: 1, color: colors.text },
}));
