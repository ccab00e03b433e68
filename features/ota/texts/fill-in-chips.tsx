import { View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { OtaChip, OtaSectionLabel } from '../kit';
import { useOtaStyles } from '../use-ota-styles';
import { OTA_FILL_INS_FOR, type OtaFillIn } from './fill-ins';
import type { OtaMessageKind } from './saved-messages';

interface OtaFillInChipsProps {
  readonly kind: OtaMessageKind;
  readonly onInsert: (word: OtaFillIn) => void;
}

/** The words that can be left to be filled in. */
export function OtaFillInChips({ kind, onInsert }: OtaFillInChipsProps) {
  const ota = useOtaStyles();
  const t = useT();
  return (
    <>
      <OtaSectionLabel text={t('ota.fillIn.add')} />
      <View style={ota.chipRow}>
        {OTA_FILL_INS_FOR[kind].map((word) => (
          <OtaChip key={word} kind="action" label={t(`ota.fillIn.${word}`)} onPress={() => onInsert(word)} />
        ))}
      </View>
    </>
  );
}
