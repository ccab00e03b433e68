/*
 * Draws small pressable icons: a bordered square button that takes its icon as children, a row
 * that lines such buttons up, and a borderless closing cross. They hold no state of their own; a
 * press goes straight to the caller's onPress, and colours come from the current theme.
 */
import type { ReactNode } from 'react';
import { View } from 'react-native';
import { useT } from '../foundation/locale/i18n-provider';
import { IconX } from './icons';
import { makeStyles, radius, useTheme } from './theme';
import { Touchable } from './touchable';

interface ActionIconProps {
  /**
   * The button's accessible name, passed as aria-label because an icon alone has none.
   */
  readonly label: string;
  readonly onPress: () => void;
  /**
   * Width and height alike. The hit slop adds 6 on each side, so the default of 38 reacts over 50.
   */
  readonly size?: number;
  /** The icon. */
  readonly children: ReactNode;
}

/** A square button with an icon, for the few things one does with a station or a packet. */
export function ActionIcon({ label, onPress, size = 38, children }: ActionIconProps) {
  const styles = useStyles();
  return (
    <Touchable
      role="button"
      aria-label={label}
      scaleTo={0.9}
      hitSlop={6}
      onPress={onPress}
      style={({ pressed }) => [styles.action, { width: size, height: size }, pressed && styles.pressed]}
    >
      {children}
    </Touchable>
  );
}

export function ActionIconRow({ children }: { readonly children?: ReactNode }) {
  const styles = useStyles();
  return <View style={styles.row}>{children}</View>;
}

interface CloseButtonProps {
  readonly onPress: () => void;
  /**
   * Without it the cross takes the theme's neutral700.
   */
  readonly color?: string;
}

/** The cross that closes a sheet or panel. */
export function CloseButton({ onPress, color }: CloseButtonProps) {
  const { colors } = useTheme();
  const t = useT();
  return (
    <Touchable role="button" aria-label={t('common.close')} scaleTo={0.9} hitSlop={10} onPress={onPress}>
      <IconX size={20} strokeWidth={2.4} color={color ?? colors.neutral700} />
    </Touchable>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  action: {
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.chip + 2,
    borderWidth: 1,
    borderColor: colors.brand500,
    backgroundColor: colors.brand100,
  },
  pressed: { opacity: 0.6 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 8 },
}));
