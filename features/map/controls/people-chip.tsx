/*
 * Draws a bar that names the op the map is narrowed to, with a button that calls `clear` to show
 * everybody again. It keeps no state: title, count and way back all come from the focus.
 */
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { makeStyles, Touchable } from '../../../ui';
import type { PeopleFocus } from '../use-people-focus';

/** Says that the map shows only the people of an op. */
export function PeopleChip({ focus: { title, unplaced, clear } }: { readonly focus: PeopleFocus }) {
  const styles = useStyles();
  const t = useT();
  // Added only when somebody has no place on the map, so a count of 0 leaves the plain sentence.
  const missing = unplaced > 0 ? ` · ${t('map.ota.unplaced', { count: unplaced })}` : '';
  return (
    <View style={styles.chip}>
      <Text role="status" numberOfLines={1} style={styles.text}>
        {t('map.ota.showing', { op: title }) + missing}
      </Text>
      <Touchable role="button" hitSlop={8} onPress={clear}>
        <Text style={styles.action}>{t('map.ota.showAll')}</Text>
      </Touchable>
    </View>
  );
}

/**
 * `flex` lets the text take the spare width and be cut there, so the button keeps its room.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 40,
    paddingHorizontal: 18,
    backgroundColor: colors.brand100,
  },
  text: { ...type.secondary, flex: 1, color: colors.text },
  action: { ...type.buttonSmall, color: colors.brand700 },
}));
