import { useEffect, useState } from 'react';
import { type StyleProp, Text, type ViewStyle } from 'react-native';
import { useT } from '../foundation/i18n-provider';
import { clipboardAvailable, copyText } from './clipboard';
import { useAnnounce } from './screen-hooks';
import { useShared } from './settings/shared';
import { Touchable } from './touchable';

const COPIED_MS = 1600;

export interface CopyButtonProps {
  readonly text: string;
  readonly style?: StyleProp<ViewStyle>;
}

/** Copies a text and says so. Where there is no clipboard it isn't there. */
export function CopyButton({ text, style }: CopyButtonProps) {
  const shared = useShared();
  const t = useT();
  const [copied, setCopied] = useState(false);
  useAnnounce(copied ? t('common.copied') : null);
  useEffect(() => {
    if (!copied) return;
    const timer = setTimeout(() => setCopied(false), COPIED_MS);
    return () => clearTimeout(timer);
  }, [copied]);
  if (!clipboardAvailable()) return null;
  return (
    <Touchable role="button" style={[shared.miniButton, style]} onPress={() => void copyText(text).then(setCopied)}>
      <Text style={shared.miniButtonText}>{t(copied ? 'common.copied.caps' : 'common.copy.caps')}</Text>
    </Touchable>
  );
}
