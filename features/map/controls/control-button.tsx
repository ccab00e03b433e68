import type { ReactNode, Ref } from 'react';
import type { View } from 'react-native';
import { FixedText, fonts, makeStyles, mouseFirst, radius, Touchable } from '../../../ui';
import { CONTROL_SIZE } from './control-columns';

interface ControlButtonProps {
  readonly ref?: Ref<View>;
  /** A sign, or an icon. */
  readonly label: ReactNode;
  readonly name: string;
  /** For a button that stays on: whether it is. */
  readonly toggled?: boolean;
  readonly accent?: boolean;
  readonly onPress: () => void;
}

/** One of the square buttons that stand over the map. */
export function ControlButton({ ref, label, name, toggled, accent = false, onPress }: ControlButtonProps) {
  const styles = useStyles();
  return (
    <Touchable
      ref={ref}
      role="button"
      aria-label={name}
      aria-selected={toggled}
      scaleTo={0.92}
      // A finger may miss by a little; under a mouse, the buttons would light up beyond their edges.
      hitSlop={mouseFirst() ? 0 : 6}
      onPress={onPress}
      style={({ pressed }) => [styles.button, accent && styles.accent, pressed && styles.pressed]}
    >
      {typeof label === 'string' ? (
        <FixedText style={[styles.sign, accent && styles.signOnAccent]}>{label}</FixedText>
      ) : (
        label
      )}
    </Touchable>
  );
}

const useStyles = makeStyles(({ colors, shadowSm }) => ({
  button: {
    width: CONTROL_SIZE,
    height: CONTROL_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.control,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.mapPanel,
    ...shadowSm,
  },
  accent: { backgroundColor: colors.brand500, borderColor: colors.brand500 },
  pressed: { opacity: 0.6 },
  sign: { fontFamily: fonts.headingSemi, fontSize: 19, lineHeight: 24, color: colors.text },
  signOnAccent: { color: colors.onBrand },
}));
