/*
 * Draws a wide button for sending a command, in one of three tones. It keeps no state: the caller
 * does the sending and sets `sending`, which swaps the label for a progress text and disables the
 * button.
 */
import { type StyleProp, Text, type ViewStyle } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { makeStyles, Touchable, useShared } from '../../ui';

export interface CommandButtonProps {
  readonly label: string;
  /** The command is being handed to the station. */
  readonly sending?: boolean;
  readonly disabled?: boolean;
  /** "main" for what most people come for, "danger" for what can't be taken back. */
  readonly tone?: 'main' | 'normal' | 'danger';
  readonly style?: StyleProp<ViewStyle>;
  readonly onPress: () => void;
}

/** Sends a command to a service. */
export function CommandButton(props: CommandButtonProps) {
  const { label, sending = false, disabled = false, tone = 'normal', style, onPress } = props;
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  // A second press while the command is on its way would hand it over twice, so `sending` blocks
  // presses just as `disabled` does.
  const isOff = sending || disabled;
  return (
    <Touchable
      role="button"
      aria-busy={sending}
      disabled={isOff}
      onPress={onPress}
      style={[shared.wideButton, tone !== 'normal' && styles[tone], isOff && styles.off, style]}
    >
      <Text style={[shared.wideButtonText, tone !== 'normal' && styles[`${tone}Text`], styles.text]}>
        {sending ? t('bot.sending') : label}
      </Text>
    </Touchable>
  );
}

/**
 * Keys follow the tone names: “danger” picks `danger` and `dangerText`, so a new tone needs both.
 */
const useStyles = makeStyles(({ colors, stateColors }) => ({
  main: { borderColor: colors.brand500, backgroundColor: colors.brand500 },
  mainText: { color: colors.onBrand },
  danger: { borderColor: stateColors.failed },
  dangerText: { color: stateColors.failed },
  off: { opacity: 0.45 },
  text: { textAlign: 'center' },
}));
