/*
 * Shows a small button that passes its text to the copy function of useCopied and changes its
 * label while copied isn't null.
 */
import { type StyleProp, Text, type ViewStyle } from 'react-native';
import { useT } from '../foundation/i18n-provider';
import { clipboardAvailable } from './clipboard';
import { useShared } from './settings/shared';
import { Touchable } from './touchable';
import { useCopied } from './use-copied';

/**
 * In milliseconds; handed to useCopied.
 */
const COPIED_MS = 1600;

export interface CopyButtonProps {
  readonly text: string;
  readonly style?: StyleProp<ViewStyle>;
}

/** Copies a text and says so. Where there is no clipboard it isn't there. */
export function CopyButton({ text, style }: CopyButtonProps) {
  const shared = useShared();
  const t = useT();
  const [copied, copy] = useCopied(COPIED_MS);
  // Comes after the hooks, because React needs them called in the same order on each render.
  if (!clipboardAvailable()) return null;
  return (
    <Touchable role="button" style={[shared.miniButton, style]} onPress={() => copy(text)}>
      <Text style={shared.miniButtonText}>{t(copied !== null ? 'common.copied.caps' : 'common.copy.caps')}</Text>
    </Touchable>
  );
}
