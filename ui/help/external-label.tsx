import { Text, View } from 'react-native';
import { IconExternal } from '../icons';
import { makeStyles, useTheme } from '../theme';

/** The words of a link that leaves the app, and the arrow that says so. */
export function ExternalLabel({ text }: { readonly text: string }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.row}>
      <Text style={styles.text}>{text}</Text>
      <IconExternal size={13} color={colors.brand700} />
    </View>
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  text: { ...type.caption, color: colors.brand700, textDecorationLine: 'underline' },
}));
