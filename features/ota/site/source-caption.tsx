/*
 * Shows a caption and, where there is a back-end, a link that switches the configured source
 * between "internet" and "aprs". The current source is read from the engine and the change is
 * written back through it, so this component holds no state of its own. The link names the source
 * it leads to, not the one in use.
 */
import { Text } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { HAS_BACK_END } from '../../../foundation/build-settings';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { trackSettingChanged } from '../../../foundation/reports/analytics';
import { useOtaStyles } from '../use-ota-styles';

/** Where figures come from, with the way to the other source where there is one. */
export function SourceCaption({ text }: { readonly text: string }) {
  const ota = useOtaStyles();
  const t = useT();
  const source = useEngineValue(({ config }) => config.otaSource);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  // Any value but "internet" leads to "internet".
  const other = source === 'internet' ? 'aprs' : 'internet';

  function change() {
    // Runs detached, so the tracking below does not wait for the update.
    detached('ota.hostSource', updateConfig({ otaSource: other }));
    trackSettingChanged('ota_host_source', other);
  }

  return (
    <Text style={[ota.meta, { flexShrink: 1 }]}>
      {text}
      {HAS_BACK_END && (
        <>
          {' · '}
          <Text role="button" onPress={change} style={ota.link}>
            {t(other === 'aprs' ? 'ota.op.source.useAprs' : 'ota.op.source.useInternet')}
          </Text>
        </>
      )}
    </Text>
  );
}
