/*
 * Tells whether the ISS is up or when it rises next, and draws its pass over the sky. The orbit,
 * the place and the clock lead to a list of passes, from which one is chosen; that pass and the
 * present look angles become a status, and the status becomes a line of text. The panel is either
 * a strip with this text or the text with a chart below it. It doesn't keep its own mode: folding,
 * unfolding and closing are left to the callbacks of its parent.
 */
import { Text, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { compassPoint } from '../../foundation/locale/format-measure';
import { dateShort, isSameLocalDay, minutesLeft } from '../../foundation/locale/format-time';
import { useT } from '../../foundation/locale/i18n-provider';
import {
  CloseButton,
  IconChevron,
  InfoTip,
  makeStyles,
  radius,
  Touchable,
  useClock,
  useNow,
  useShared,
  useTheme,
} from '../../ui';
import { issLookAngles } from '../iss/orbit';
import { issListFloor } from '../iss/passes/pass-search';
import { roundedPlace, useFoundPass } from '../iss/passes/use-found-pass';
import { useIssPasses } from '../iss/passes/use-iss-passes';
import { PassSkyChart } from '../iss/sky/pass-sky-chart';
import { useIssHere } from '../iss/use-iss-here';
import { useIssTle } from '../iss/use-iss-tle';
import { passToShow, type SkyStatus, skyStatus } from './sky-status';

interface SstvSkyPanelProps {
  readonly mode: 'full' | 'strip';
  /** Its screen is in front. */
  readonly active: boolean;
  /** The pass that was asked for, by its rise; empty for the next one. */
  readonly rise: string;
  readonly onShrink: () => void;
  readonly onExpand: () => void;
  readonly onClose: () => void;
}

/** Whether the ISS is up, and its way over the sky, for the pictures that it sends. */
export function SstvSkyPanel({ mode, active, rise, onShrink, onExpand, onClose }: SstvSkyPanelProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const now = useNow(active, 1000);
  const line = useEngineValue(({ config }) => config.issPassLineElevation);
  const { tle } = useIssTle(active);
  const here = roundedPlace(useIssHere(active).here);
  const { passes } = useIssPasses(here, now, { days: 1, floor: issListFloor(line), renewMs: 60_000 });
  const pass = passToShow(passes, now, useFoundPass(tle, here, rise));
  // Stays null until both the orbit and the place are known, since the angles can't be worked out
  // without either.
  const look = tle && here && issLookAngles(tle, now, here);
  // The last argument tells the status whether the orbit and the place are there, which a missing
  // pass alone doesn't show.
  const status = skyStatus(pass, look, now, tle !== null && here !== null);
  const isUp = status.kind === 'up';
  // Called before the strip returns early, because hooks have to run in the same order on every
  // render.
  const statusText = useStatusText(status, now);
  // One that was asked for stays on the chart, whatever comes after it.
  const text = pass && pass.setAt < now ? t('iss.pass.ended') : statusText;

  // The strip also stands in for the full panel while the pass, the orbit or the place is missing,
  // because the chart needs all three. Its button to unfold appears only with a pass, or pressing
  // it could bring no chart.
  if (mode === 'strip' || !pass || !tle || !here) {
    return (
      <View style={[shared.block, styles.head, isUp && styles.live]}>
        {isUp && <View style={styles.dot} />}
        <Text numberOfLines={2} style={[type.bodyStrong, styles.status]}>
          {text}
        </Text>
        {pass && <Fold label={t('sstv.sky.expand')} turned={90} onPress={onExpand} />}
        <CloseButton onPress={onClose} />
      </View>
    );
  }
  return (
    <View style={shared.block}>
      <View style={styles.head}>
        <Text style={[type.bodyStrong, styles.status]}>{text}</Text>
        <InfoTip label={t('iss.pass.chart.info')} placement="sstv.sky" docs="sstv#receiving-the-iss">
          {t('iss.pass.chart.help')}
        </InfoTip>
        <Fold label={t('sstv.sky.shrink')} turned={-90} onPress={onShrink} />
        <CloseButton onPress={onClose} />
      </View>
      <View style={styles.chart}>
        <PassSkyChart tle={tle} here={here} pass={pass} live={isUp ? look : null} line={line} compass={active} />
      </View>
    </View>
  );
}

/**
 * Takes `now` from the panel, so the text and the chart speak of the same moment.
 */
function useStatusText(status: SkyStatus, now: number): string {
  const t = useT();
  const { clock } = useClock();
  switch (status.kind) {
    case 'waiting':
      return t('sstv.sky.waiting');
    case 'none':
      return t('sstv.sky.none');
    case 'next': {
      const { riseAt, maxElevation } = status.pass;
      // The date is added only if the pass rises on another local day: at 23:50, a rise at 00:20
      // gets one, while at 00:05 the same rise shows just the time.
      const day = isSameLocalDay(riseAt, now) ? '' : `${dateShort(riseAt, now)} `;
      return t('sstv.sky.next', { time: day + clock(riseAt), degrees: Math.round(maxElevation) });
    }
    case 'up':
      return t(status.rising ? 'sstv.sky.rising' : 'sstv.sky.setting', {
        degrees: Math.round(status.elevation),
        point: compassPoint(status.azimuth),
        left: minutesLeft(status.leftMs),
      });
  }
}

interface FoldProps {
  readonly label: string;
  /** The chevron points right by itself. */
  readonly turned: number;
  readonly onPress: () => void;
}

/**
 * A turn of 90 makes the chevron point down, to unfold, and -90 makes it point up. The icon is 20
 * wide and can be touched 10 beyond each side, which gives 40. The label is its only name for a
 * screen reader.
 */
function Fold({ label, turned, onPress }: FoldProps) {
  const { colors } = useTheme();
  return (
    <Touchable role="button" aria-label={label} scaleTo={0.9} hitSlop={10} onPress={onPress}>
      <View style={{ transform: [{ rotate: `${turned}deg` }] }}>
        <IconChevron size={20} color={colors.neutral700} />
      </View>
    </Touchable>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  head: { flexDirection: 'row', alignItems: 'center', gap: 14 },
  live: { backgroundColor: colors.brand100 },
  dot: { width: 9, height: 9, borderRadius: radius.pill, backgroundColor: colors.brand500 },
  status: { flex: 1, minWidth: 0 },
  chart: { width: '100%', maxWidth: 260, alignSelf: 'center' },
}));
