/*
 * Draws a wrapping row of small buttons from a list in which entries may be false. Callers can
 * therefore put a condition before a button, as in edited && { … }, without building the list
 * themselves.
 */
import { Text, View } from 'react-native';
import { makeStyles, Touchable, useShared } from '../../ui';

interface SmallButton {
  readonly label: string;
  readonly destructive?: boolean;
  readonly onPress: () => void;
}

/** A row of buttons that wraps. What is false isn't offered now. */
export function SmallButtons({ buttons }: { readonly buttons: readonly (SmallButton | false)[] }) {
  const shared = useShared();
  const styles = useStyles();
  // Comparing with false also narrows the type, so the entries can be taken apart below.
  const offered = buttons.filter((button) => button !== false);
  // The label doubles as the React key, so no two buttons in a row may share one.
  return (
    <View style={styles.row}>
      {offered.map(({ label, destructive = false, onPress }) => (
        <Touchable
          key={label}
          role="button"
          onPress={onPress}
          style={[shared.smallButton, destructive && styles.destructive]}
        >
          <Text style={[shared.smallButtonText, destructive && styles.destructiveText]}>{label}</Text>
        </Touchable>
      ))}
    </View>
  );
}

const useStyles = makeStyles(({ stateColors }) => ({
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  destructive: { backgroundColor: stateColors.failedSubtle, borderColor: stateColors.failedSubtle },
  destructiveText: { color: stateColors.failed },
}));
