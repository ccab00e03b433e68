import { View } from 'react-native';
import { makeStyles } from '../../../ui';

/** Marks a place that was pressed long, by the foot of its stem. */
export function PendingPin() {
  const styles = useStyles();
  return (
    <View style={styles.pin}>
      <View style={styles.ring} />
      <View style={styles.stem} />
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  pin: { alignItems: 'center', pointerEvents: 'none' },
  ring: {
    width: 15,
    height: 15,
    borderRadius: 8,
    borderWidth: 3,
    borderColor: colors.brand500,
    backgroundColor: colors.bg,
  },
  stem: { width: 3, height: 11, backgroundColor: colors.brand500 },
}));
