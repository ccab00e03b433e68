/*
 * A small button that copies the text it is given and changes its label, caption and colours for a
 * while afterwards. `useCopied` does the copying and ends that state.
 */
import { type StyleProp, Text, type ViewStyle } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { useShared } from '../settings/shared';
import { makeStyles } from '../theme';
import { Touchable } from '../touchable';
import { clipboardAvailable } from './clipboard';
import { useCopied } from './use-copied';

const COPIED_MS = 1600;

interface CopyButtonProps {
  readonly text: string;
  readonly style?: StyleProp<ViewStyle>;
}

/** Copies a text and says so. Where there is no clipboard it isn't there. */
export function CopyButton({ text, style }: CopyButtonProps) {
  const styles = useStyles();
  const shared = useShared();
  const t = useT();
  const [copied, copy] = useCopied(COPIED_MS);
  // This return has to stay below the hooks, since React needs them called in the same order on
  // each render.
  if (!clipboardAvailable()) return null;
  // No mark is passed to `copy`, so `copied` holds the text itself. Comparing with null makes even
  // an empty text count as copied.
  const isCopied = copied !== null;
  return (
    <Touchable
      role="button"
      aria-label={t(isCopied ? 'common.copied' : 'common.copy')}
      style={[shared.miniButton, style, isCopied && styles.copied]}
      onPress={() => copy(text)}
    >
      <Text style={[shared.miniButtonText, isCopied && styles.copiedText]}>
        {t(isCopied ? 'common.copied.caps' : 'common.copy.caps')}
      </Text>
    </Touchable>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  copied: { backgroundColor: colors.brand700, borderColor: colors.brand700 },
  copiedText: { color: colors.brand100 },
}));
