/*
 * Draws the two controls that take a yes or no in the first run: a box to tick and a card that is
 * one large switch. Neither keeps a state of its own. They draw what the parent passes in and
 * report a press, so nothing moves until the parent passes the new value back. The outer Touchable
 * carries the role, the state and the label for screen readers, while the visible words inside
 * serve the eye.
 */
import type { Ref } from 'react';
import { Text, View } from 'react-native';
import { look } from '../../native/look';
import { makeStyles, radius, space, Touchable, useTheme } from '../../ui';

interface CheckProps {
  /**
   * Handed on to the Touchable, so that a parent can move the focus to the box.
   */
  readonly ref?: Ref<View>;
  readonly checked: boolean;
  /**
   * Gets no value: the caller flips the one it holds. SwitchRow hands over the flipped value
   * instead.
   */
  readonly onPress: () => void;
  readonly label: string;
}

// What comes and goes inside a control is hidden from screen readers: one of them would take it for another control, and
// not say that this one was switched.

/** A box to tick, for what the user states or asks for. */
export function Check({ ref, checked, onPress, label }: CheckProps) {
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <Touchable
      ref={ref}
      role="checkbox"
      aria-checked={checked}
      aria-label={label}
      scaleTo={1}
      hitSlop={6}
      onPress={onPress}
      style={({ pressed }) => [styles.check, pressed && styles.pressed]}
    >
      <View aria-hidden style={[styles.box, checked && styles.ticked]}>
        {checked && <Text style={styles.tick}>✓</Text>}
      </View>
      <Text style={[type.body, styles.rest]}>{label}</Text>
    </Touchable>
  );
}

interface SwitchRowProps {
  readonly title: string;
  /**
   * Shown below the title. Since the texts in the card are hidden from screen readers, it is also
   * given as the hint, followed by the note if there is one.
   */
  readonly why: string;
  /** What to do about it later. */
  readonly note?: string | null;
  readonly value: boolean;
  /**
   * Gets the opposite of the value rendered last.
   */
  readonly onChange: (value: boolean) => void;
}

/** A card that is one large switch, and says what it is for. */
export function SwitchRow({ title, why, note, value, onChange }: SwitchRowProps) {
  const styles = useStyles();
  const { type, colors } = useTheme();
  return (
    <Touchable
      role="switch"
      aria-checked={value}
      aria-label={title}
      accessibilityHint={note ? `${why} ${note}` : why}
      scaleTo={1}
      onPress={() => onChange(!value)}
      style={({ pressed }) => [styles.switchRow, pressed && styles.pressed]}
    >
      <View aria-hidden style={styles.rest}>
        <Text style={type.bodyStrong}>{title}</Text>
        <Text style={type.caption}>{why}</Text>
        {note && <Text style={[type.caption, styles.note, { color: colors.text }]}>{note}</Text>}
      </View>
      <View style={[styles.track, value && styles.trackOn]}>
        <View style={[styles.knob, value && styles.knobOn]} />
      </View>
    </Touchable>
  );
}

/**
 * The knob keeps 3 from the track's edge on both sides: switched on, its left is 42 - 18 - 3 = 21.
 * Whoever changes the size of the track or the knob has to work out knobOn again.
 */
const useStyles = makeStyles(({ colors, shadowSm }) => ({
  check: { flexDirection: 'row', gap: 12, marginBottom: 12 },
  pressed: { opacity: 0.72 },
  rest: { flex: 1 },
  box: {
    width: 21,
    height: 21,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.chip,
    borderWidth: 1.5,
    borderColor: colors.neutral500,
  },
  ticked: { borderColor: colors.brand500, backgroundColor: colors.brand500 },
  tick: { fontSize: 13, lineHeight: 17, color: colors.onBrand },
  switchRow: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space[3],
    padding: 13,
    borderRadius: radius.card,
    backgroundColor: colors.surfaceRaised,
    ...shadowSm,
  },
  note: { marginTop: 8 },
  track: { width: 42, height: 24, borderRadius: radius.pill, backgroundColor: colors.neutral400, ...look.ownColors },
  trackOn: { backgroundColor: colors.brand500 },
  knob: { position: 'absolute', top: 3, left: 3, width: 18, height: 18, borderRadius: 9, backgroundColor: '#ffffff' },
  knobOn: { left: 21 },
}));
