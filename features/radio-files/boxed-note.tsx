import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { makeStyles, radius, useTheme } from '../../ui';

/** Something to mind, with what can be done about it. */
export function BoxedNote({ text, children }: { readonly text: string; readonly children?: ReactNode }) {
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <View style={styles.note}>
      <Text style={type.secondary}>{text}</Text>
      {children}
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  note: {
    alignItems: 'flex-start',
    gap: 10,
    padding: 12,
    borderRadius: radius.control,
    borderWidth: 1,
    borderColor: colors.border,
  },
}));
