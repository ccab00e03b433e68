/*
 * Draws an alert for a callsign that can't be used to transmit: a placeholder is quoted in the
 * text, any other kind of block gets one general sentence, and the caption below says how to fix
 * it.
 */
import { Text, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import type { TransmitCallsignBlock } from '../../links/guarded-hub';
import { useShared, useTheme } from '../../ui';

/** Why nobody can call for help under this callsign, and where it is changed. */
export function CallsignRefusal({ block }: { readonly block: TransmitCallsignBlock }) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  return (
    <View role="alert" style={shared.errorBlock}>
      <Text style={shared.errorText}>
        {block.kind === 'placeholder'
          ? t('emergency.callsign.placeholder', { call: block.call })
          : t('emergency.callsign.unusable')}
      </Text>
      <Text style={type.caption}>{t('emergency.callsign.fix')}</Text>
    </View>
  );
}
