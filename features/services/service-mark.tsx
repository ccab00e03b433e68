/*
 * Draws a short label as a small coloured pill beside the name of a service or a command; it keeps
 * no state and shows the text as given, so the caller translates it.
 */
import { Text, View } from 'react-native';
import { fonts, makeStyles, radius } from '../../ui';

/** A word about a service or a command beside its name. */
export function ServiceMark({ label }: { readonly label: string }) {
  const styles = useStyles();
  return (
    <View style={styles.mark}>
      <Text style={styles.label}>{label}</Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  mark: { borderRadius: radius.pill, paddingHorizontal: 6, paddingVertical: 1, backgroundColor: colors.brand100 },
  label: { fontFamily: fonts.monoSemi, fontSize: 9.5, letterSpacing: 0.3, color: colors.brand700 },
}));
