/*
 * Draws the send button and passes a press on to its owner, which does the sending and decides
 * when the button is disabled. It keeps no state of its own.
 */
import { useT } from '../../foundation/locale/i18n-provider';
import { pointer } from '../../native/pointer';
import { IconSend } from '../icons';
import { makeStyles, radius } from '../theme';
import { Touchable } from '../touchable';

interface SendButtonProps {
  readonly disabled: boolean;
  readonly onPress: () => void;
}

/** At the end of a field for messages, where the next one can be typed at once. */
export function SendButton({ disabled, onPress }: SendButtonProps) {
  const styles = useStyles();
  const t = useT();
  return (
    <Touchable
      {...pointer.keepsFocus}
      role="button"
      aria-label={t('common.send')}
      scaleTo={0.9}
      disabled={disabled}
      onPress={onPress}
      style={[styles.button, disabled && styles.disabled]}
    >
      <IconSend />
    </Touchable>
  );
}

/**
 * The disabled style changes only the opacity, so the button keeps its size and the field beside
 * it doesn't shift.
 */
const useStyles = makeStyles(({ colors }) => ({
  button: {
    width: 42,
    height: 42,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.pill,
    backgroundColor: colors.brand500,
  },
  disabled: { opacity: 0.45 },
}));
