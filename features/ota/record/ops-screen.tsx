/*
 * Fills the ops page with a placeholder in a split layout and otherwise with the titled, scrolling
 * list.
 */
import { ScrollView } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { NothingSelected, useSplitLayout } from '../../../ui';
import { ServiceFrame } from '../../services/service-frame';
import { useOtaStyles } from '../use-ota-styles';
import { OtaOpsList } from './ops-list';
import { useOtaOps } from './use-ota-ops';

/** "Your ops" by themselves. In a wide window the list stands beside the page. */
export function OtaOpsScreen() {
  return useSplitLayout() ? <NothingSelected section="ota" /> : <OtaOps />;
}

function OtaOps() {
  const ota = useOtaStyles();
  const t = useT();
  // Read once here and passed down, so that the subtitle's counts and the rows come from the same
  // data and the list doesn't call the hook again.
  const data = useOtaOps();
  const counts = t('ops.counts', { hosted: data.hostedCount, chased: data.chasedCount });
  return (
    <ServiceFrame title={t('ops.title')} subtitle={counts}>
      <ScrollView style={ota.screen}>
        <OtaOpsList data={data} />
      </ScrollView>
    </ServiceFrame>
  );
}
