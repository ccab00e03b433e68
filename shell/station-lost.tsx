import { Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useEngineValue } from '../engine/use-engine';
import { useStation } from '../engine/use-station';
import { desktopInfo } from '../foundation/desktop';
import { useT } from '../foundation/locale/i18n-provider';
import type { StationLink } from '../seam/attach';
import type { Snapshot } from '../seam/service';
import { useSnapshot } from '../seam/use-snapshot';
import { makeStyles } from '../ui/theme';
import { useAfter } from '../ui/use-after';
import { LoadingView } from './full-page';
import { turnedAway } from './reach-station';

/** A station that is started again is back before anybody could read that it was away. */
const PATIENCE_MS = 700;
/** On a small computer, a station that has much to tell takes a while for its first answer. */
const FIRST_PATIENCE_MS = 4000;

/** In place of the screens, while a window has never reached its station. */
export function StationAwaited() {
  const styles = useStyles();
  const t = useT();
  const words = useSnapshot(turnedAway) ? 'thisStation.turnedAway' : 'thisStation.awaited';
  if (!useAfter(FIRST_PATIENCE_MS)) return <LoadingView />;
  return (
    <View role="status" style={styles.awaited}>
      <Text style={styles.awaitedTitle}>{t(words)}</Text>
      <Text style={styles.detail}>{t(`${words}.detail`, { ...desktopInfo()?.typed })}</Text>
    </View>
  );
}

/** Above the screens, which stay as they were, while a window has lost its station. */
export function StationLost({ link }: { readonly link: Snapshot<StationLink> }) {
  return useSnapshot(link).kind === 'lost' ? <LostNotice /> : null;
}

function LostNotice() {
  const styles = useStyles();
  const t = useT();
  const words = useSnapshot(turnedAway) ? 'thisStation.turnedAway' : 'thisStation.lost';
  const isRenewed = useSnapshot(useStation().updates.makesWay) && words === 'thisStation.lost';
  if (!useAfter(PATIENCE_MS)) return null;
  if (isRenewed)
    return (
      <View role="status" style={[styles.notice, styles.renewed]}>
        <Text style={styles.renewedTitle}>{t('thisStation.renewed')}</Text>
        <Text style={styles.noticeDetail}>{t('thisStation.renewed.detail')}</Text>
      </View>
    );
  return <Trouble title={t(words)} detail={t(`${words}.detail`, { ...desktopInfo()?.typed })} />;
}

/** Above the screens, which show nothing new, while the station's disk takes nothing. */
export function NothingStored() {
  const t = useT();
  const storesNothing = useEngineValue((engine) => engine.storesNothing);
  if (!storesNothing) return null;
  return <Trouble title={t('thisStation.storesNothing')} detail={t('thisStation.storesNothing.detail')} />;
}

function Trouble({ title, detail }: { readonly title: string; readonly detail: string }) {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  return (
    <View role="alert" style={[styles.notice, { paddingTop: styles.notice.paddingVertical + top }]}>
      <Text style={styles.noticeTitle}>{title}</Text>
      <Text style={styles.noticeDetail}>{detail}</Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  awaited: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 8, padding: 24 },
  awaitedTitle: { ...type.navTitle, textAlign: 'center' },
  detail: { ...type.body, color: colors.neutral700, textAlign: 'center', maxWidth: 360 },
  notice: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'center',
    columnGap: 8,
    paddingHorizontal: 16,
    paddingVertical: 10,
    backgroundColor: stateColors.failedSubtle,
  },
  noticeTitle: { ...type.bodyStrong, color: stateColors.failed },
  noticeDetail: type.body,
  renewed: { backgroundColor: colors.brand100 },
  renewedTitle: type.bodyStrong,
}));
