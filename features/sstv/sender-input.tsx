/*
 * A text field for the sender that passes on each change at once, yet keeps showing what was typed
 * until the focus leaves it.
 */
import { useState } from 'react';
import { Text, TextInput, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { capitals, useShared, useTheme } from '../../ui';

interface SenderInputProps {
  /** What the station holds. It waits while somebody types. */
  readonly stored: string;
  /** Told of every letter. */
  readonly onChange: (sender: string) => void;
}

/** Who sent a picture. */
export function SenderInput({ stored, onChange }: SenderInputProps) {
  const shared = useShared();
  const { type, colors } = useTheme();
  const t = useT();
  // Null while nobody types, and then `stored` shows. An emptied field holds '' and not null, so
  // it stays empty under the cursor even when `stored` has a callsign to offer.
  const [typed, setTyped] = useState<string | null>(null);

  function change(text: string) {
    setTyped(text);
    onChange(text);
  }

  return (
    <View style={styles.field}>
      <Text style={type.bodyStrong}>{t('sstv.picture.sender')}</Text>
      <TextInput
        {...capitals(change)}
        aria-label={t('sstv.picture.sender')}
        autoCorrect={false}
        placeholder={t('sstv.picture.senderHint')}
        placeholderTextColor={colors.neutral600}
        value={typed ?? stored}
        onBlur={() => setTyped(null)}
        style={shared.input}
      />
    </View>
  );
}

const styles = { field: { gap: 6 } } as const;
