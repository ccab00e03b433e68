/*
 * Draws a few choices as a radio group in which each has a label and a sentence to explain it. The
 * list keeps no state: the caller passes the value that holds, a press on another row is reported
 * to the caller, and the mark moves only when a new value comes back. The rows know just whether
 * they are chosen and what to do when pressed.
 */
import { Fragment } from 'react';
import { Text, View } from 'react-native';
import { hapticSelect, makeStyles, Touchable, useShared, useTheme } from '../../../ui';

interface SettingOption<Value> {
  readonly value: Value;
  readonly label: string;
  readonly detail: string;
  /** How it looks on the air. */
  readonly sample?: string;
}

export interface OptionListProps<Value> {
  /** What is chosen here, for screen readers. */
  readonly label: string;
  readonly value: Value;
  /**
   * The values serve as React keys, so no two options may have the same one.
   */
  readonly options: readonly SettingOption<Value>[];
  /** Hears only of another choice than the one that holds. */
  readonly onChange: (value: Value) => void;
}

/** One of a few that each need a sentence, as the rows of a settings group. */
export function OptionList<Value extends string>({ label, value, options, onChange }: OptionListProps<Value>) {
  const shared = useShared();

  function choose(picked: Value) {
    // A press on the chosen row ends here, without a haptic tick or a call, so a caller can save
    // whatever it hears.
    if (picked === value) return;
    hapticSelect();
    onChange(picked);
  }

  // The divider goes before every row but the first, which leaves none at the outer edges.
  return (
    <View role="radiogroup" aria-label={label}>
      {options.map((option, index) => (
        <Fragment key={option.value}>
          {index > 0 && <View style={shared.groupDivider} />}
          <OptionRow {...option} chosen={option.value === value} onPress={() => choose(option.value)} />
        </Fragment>
      ))}
    </View>
  );
}

interface OptionRowProps extends Omit<SettingOption<string>, 'value'> {
  readonly chosen: boolean;
  readonly onPress: () => void;
}

function OptionRow({ label, detail, sample, chosen, onPress }: OptionRowProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  // The label given here stands in for the texts inside the row, so a screen reader speaks the
  // label and the detail but not the sample.
  return (
    <Touchable
      role="radio"
      aria-checked={chosen}
      aria-label={`${label}. ${detail}`}
      scaleTo={1}
      onPress={onPress}
      wash
      style={[shared.groupRow, chosen && styles.chosen]}
    >
      <View style={[styles.ring, chosen && styles.ringChosen]}>{chosen && <View style={styles.dot} />}</View>
      <View style={shared.rowText}>
        <View style={styles.title}>
          <Text numberOfLines={1} style={[type.bodyStrong, styles.label]}>
            {label}
          </Text>
          {sample !== undefined && <Text style={[styles.sample, chosen && styles.sampleChosen]}>{sample}</Text>}
        </View>
        <Text style={type.caption}>{detail}</Text>
      </View>
    </Touchable>
  );
}

/**
 * A radius of half the width makes circles of the ring and the dot. The ring's 20 less two borders
 * of 1.5 leaves 17, in which the dot of 8 is centred.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  chosen: { backgroundColor: colors.brand100 },
  ring: {
    width: 20,
    height: 20,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 10,
    borderWidth: 1.5,
    borderColor: colors.neutral500,
  },
  ringChosen: { backgroundColor: colors.brand500, borderColor: colors.brand500 },
  dot: { width: 8, height: 8, borderRadius: 4, backgroundColor: colors.onBrand },
  title: { flexDirection: 'row', alignItems: 'baseline', gap: 8 },
  label: { flex: 1 },
  sample: { ...type.dataStrong, fontSize: 12.5 },
  sampleChosen: { color: colors.brand700 },
}));
