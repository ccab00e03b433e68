import { Text, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { makeStyles } from '../theme';
import { type PaneSection, SECTION_HINTS } from './sections';

/** Stands in a list's route while the list itself is beside it and no row is open. */
export function NothingSelected({ section }: { readonly section: PaneSection }) {
  const styles = useStyles();
  const t = useT();
  return (
    <View style={styles.page}>
      <Text style={styles.hint}>{t(SECTION_HINTS[section])}</Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  page: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: 24 },
  hint: { ...type.body, color: colors.neutral700 },
}));
