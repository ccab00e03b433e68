import { type StyleProp, View, type ViewStyle } from 'react-native';
import { look } from '../../native/look';
import { makeStyles, radius } from '../theme';

interface MeterProps {
  readonly percent: number;
  /** What screen readers take it for. They pass over one that only shows what stands beside it in words. */
  readonly role?: 'progressbar' | 'meter';
  readonly label?: string;
  readonly style?: StyleProp<ViewStyle>;
}

/** A bar that is filled so far. */
export function Meter({ percent, role, label, style }: MeterProps) {
  const styles = useStyles();
  const spoken = role && {
    role,
    'aria-label': label,
    'aria-valuemin': 0,
    'aria-valuemax': 100,
    'aria-valuenow': percent,
  };
  return (
    <View {...spoken} style={[styles.track, style]}>
      <View style={[styles.fill, { width: `${percent}%` }]} />
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  track: {
    height: 6,
    borderRadius: radius.pill,
    backgroundColor: colors.surfaceSunken,
    overflow: 'hidden',
    ...look.ownColors,
  },
  fill: { height: 6, borderRadius: radius.pill, backgroundColor: colors.brand500 },
}));
