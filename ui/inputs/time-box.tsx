import { Text } from 'react-native';
import { formatMinute } from '../../foundation/time/clock-text';
import { useClock } from '../formats';
import { IconClock } from '../icons';
import { fonts, makeStyles, radius } from '../theme';
import { Touchable } from '../touchable';

interface TimeBoxProps {
  /** What the time is for, for screen readers. */
  readonly label: string;
  /** The minute of the day, 0 to 1439. */
  readonly minute: number;
  /** Opens a `TimePickerSheet`. */
  readonly onPress: () => void;
}

/** A time of the day that can be changed. */
export function TimeBox({ label, minute, onPress }: TimeBoxProps) {
  const styles = useStyles();
  const { hour12 } = useClock();
  const time = formatMinute(minute, hour12);
  return (
    <Touchable role="button" aria-label={`${label}, ${time}`} onPress={onPress} style={styles.box}>
      <IconClock size={16} />
      <Text style={styles.time}>{time}</Text>
    </Touchable>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  box: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 7,
    minHeight: 36,
    paddingHorizontal: 12,
    borderRadius: radius.control,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.surface,
  },
  time: { fontFamily: fonts.monoSemi, fontSize: 14, color: colors.text },
}));
