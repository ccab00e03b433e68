import { Text, View } from 'react-native';
import { useT } from '../../foundation/i18n-provider';
import { makeStyles, useWordsRoom } from '../../ui';
import { SetPositionButton, useIsPlaceUnknown } from '../location/set-position';

/** Says why a map shows so little: most of what comes in is chosen by where the station is. */
export function PlaceUnknownBar() {
  const styles = useStyles();
  const t = useT();
  const room = useWordsRoom(130);
  if (!useIsPlaceUnknown()) return null;
  return (
    <View style={styles.bar}>
      <Text role="status" style={[styles.text, room]}>
        {t('place.unknown')}
      </Text>
      <SetPositionButton />
    </View>
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  bar: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    columnGap: 12,
    rowGap: 6,
    paddingHorizontal: 18,
    paddingVertical: 6,
    backgroundColor: colors.brand100,
  },
  text: { ...type.secondary, color: colors.text },
}));
