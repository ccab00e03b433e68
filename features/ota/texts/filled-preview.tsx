import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { makeStyles, radius } from '../../../ui';
import { useOtaStyles } from '../use-ota-styles';
import { fillIn, fillInsMissing, fillInsUsed, type OtaFillValues } from './fill-ins';
import { OTA_MESSAGE_LIMIT, type OtaMessageKind } from './saved-messages';

interface OtaFilledPreviewProps {
  readonly kind: OtaMessageKind;
  readonly text: string;
  readonly values: OtaFillValues;
}

/** What becomes of a text with fill-ins; nothing for one without. */
export function OtaFilledPreview({ kind, text, values }: OtaFilledPreviewProps) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  if (fillInsUsed(text).length === 0) return null;
  const filled = fillIn(text, values);
  const max = OTA_MESSAGE_LIMIT[kind];
  const over = filled.length - max;
  const missing = fillInsMissing(text, values).map((word) => t(`ota.fillIn.${word}`));
  return (
    <View style={styles.box}>
      <View style={styles.head}>
        <Text style={ota.meta}>{t('ota.fillIn.goesOut')}</Text>
        <Text style={[ota.mono, over > 0 && ota.figureEnding]}>
          {t('ota.fillIn.count', { used: filled.length, max })}
        </Text>
      </View>
      <Text style={[ota.mono, ota.metaStrong]}>{filled}</Text>
      {over > 0 ? (
        <Text style={ota.problem}>{t('ota.fillIn.tooLong', { over })}</Text>
      ) : (
        missing.length > 0 && <Text style={ota.meta}>{t('ota.fillIn.missing', { names: missing.join(', ') })}</Text>
      )}
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  box: { gap: 4, padding: 10, borderRadius: radius.control, borderWidth: 1, borderColor: colors.border },
  head: { flexDirection: 'row', justifyContent: 'space-between', gap: 10 },
}));
