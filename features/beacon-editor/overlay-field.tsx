/*
 * Edits the overlay, which is stored in place of the symbol table and has no profile field of its
 * own. Each change is tidied and turned into a table for the current symbol. An accepted one
 * updates the draft and the profile together, and a refused one touches neither and shows an error
 * instead.
 */
import { useState } from 'react';
import { Text, TextInput, View } from 'react-native';
import { inAscii } from '../../foundation/in-ascii';
import { useT } from '../../foundation/locale/i18n-provider';
import {
  canCarryOverlay,
  capitals,
  FieldHeading,
  makeStyles,
  overlayCharacter,
  overlayTableFor,
  useDraft,
  useShared,
  useTheme,
} from '../../ui';
import type { BeaconSectionProps } from '../beacon/beacon-writer';

/** The letter or digit on the symbol. It is saved with every keystroke, since the symbol beside it shows it. */
export function OverlayField({ profile, save }: BeaconSectionProps) {
  const shared = useShared();
  const styles = useStyles();
  const { colors, type } = useTheme();
  const t = useT();
  const { symbolTable, symbolCode } = profile;
  // The draft starts from the overlay in the stored table, or empty when the table holds none.
  const [text, show] = useDraft(overlayCharacter(symbolTable) ?? '');
  // Holds the symbol that was refused and not a plain flag. Once the profile has another symbol,
  // the comparison below fails and the old error goes away without an effect to clear it.
  const [refusedFor, setRefusedFor] = useState<string | null>(null);
  const symbol = symbolTable + symbolCode;
  const editable = canCarryOverlay(symbolTable, symbolCode);

  function change(typed: string) {
    // Tidied before the lookup, so 'd' is tried as 'D' and a lone space counts as empty.
    const overlay = inAscii(typed).trim().toUpperCase();
    const table = overlayTableFor(symbolTable, symbolCode, overlay);
    setRefusedFor(table === null ? symbol : null);
    // Leaving before `show` keeps the earlier text in the draft, so the refused character is not
    // taken over.
    if (table === null) return;
    show(overlay);
    save({ symbolTable: table });
  }

  return (
    <View style={!editable && styles.disabled}>
      <FieldHeading
        label={t('beacon.overlay')}
        info={{ placement: 'beacon.overlay', docs: 'beaconing#symbol', text: t('beacon.overlay.info') }}
      />
      <TextInput
        aria-label={t('beacon.overlay')}
        value={text}
        editable={editable}
        maxLength={1}
        selectTextOnFocus
        placeholder={t('beacon.overlay.placeholder')}
        placeholderTextColor={colors.neutral600}
        autoCorrect={false}
        style={[shared.input, styles.input]}
        {...capitals(change)}
      />
      <View aria-live="polite">
        {!editable && <Text style={[type.caption, styles.under]}>{t('beacon.overlay.unavailable')}</Text>}
        {refusedFor === symbol && <Text style={[shared.errorText, styles.under]}>{t('beacon.overlay.invalid')}</Text>}
      </View>
    </View>
  );
}

const useStyles = makeStyles(() => ({
  disabled: { opacity: 0.45 },
  input: { width: 96 },
  under: { marginTop: 6 },
}));
