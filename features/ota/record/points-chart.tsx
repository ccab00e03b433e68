/*
 * Turns the points log into a stacked bar chart, one slot for each local day with today at the
 * right. The log is first grouped into days; if they hold no points, a card with words takes the
 * chart's place. Otherwise an empty box is laid out and measured, and the drawing follows once its
 * width is known, since every horizontal position derives from it. Heights are scaled to the best
 * day, which also gets a written label. Screen readers get the whole chart as one image with a
 * sentence.
 */
import { useMemo } from 'react';
import { Text, View } from 'react-native';
import Svg, { Line, Rect, Text as SvgText } from 'react-native-svg';
import { dateShort } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../../foundation/time/timing';
import { dayStart, localDay } from '../../../storage/statistics/local-days';
import { fonts, makeStyles, useTheme } from '../../../ui';
import { useWidth } from '../../stations/charts/time-plot';
import { OtaCard, OtaSectionLabel } from '../kit';
import type { OtaPointsLog } from '../site/site-pages';
import { useOtaStyles } from '../use-ota-styles';
import {
  bestDay,
  lastDays,
  type OtaDayPoints,
  pointsByDay,
  pointsTotal,
  RECORD_CHART_DAYS,
  thousands,
} from './records';

/**
 * Vertical measures in SVG units, where y grows downwards. The ground is at 100 and the tallest
 * bar takes 80, so it reaches y 20, just under the best day's label at 14. The dates fit between
 * the ground and 120.
 */
const HEIGHT = 120;
const BASE = 100;
const TALLEST = 80;
const GAP = 2;
const HALF_DAY_MS = 43_200_000;
/** Fewer days leave no room for the first one's date beside "today". */
const DAYS_FOR_DATE = 6;

/** What hosting and chasing have brought, day by day. */
export function PointsChart({ log }: { readonly log: OtaPointsLog }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  const [width, onLayout] = useWidth();
  const today = localDay(timeOfDay());
  // `today` is a dependency, so a render on a later day moves the window even if the log is
  // unchanged.
  const days = useMemo(() => pointsByDay(log, lastDays(today), localDay), [log, today]);
  const count = pointsTotal(days);
  const best = bestDay(days);
  // Also guards the drawing, which divides by best.total to get its scale.
  if (!best || count === 0) {
    return (
      <>
        <OtaSectionLabel text={t('otaRecord.chart.title')} />
        <OtaCard>
          <Text style={ota.body}>{t('otaRecord.chart.empty')}</Text>
        </OtaCard>
      </>
    );
  }
  const legend = (
    <View style={styles.legend}>
      <LegendEntry color={colors.brand500} text={t('otaRecord.chart.hosting')} />
      <LegendEntry color={colors.neutral800} text={t('otaRecord.chart.chasing')} />
    </View>
  );
  const label = [
    t('otaRecord.chart.a11y', { count }),
    t('otaRecord.chart.a11yBest', { count: best.total, date: dateOf(best) }),
  ].join(' ');
  return (
    <>
      <OtaSectionLabel text={t('otaRecord.chart.title')} right={legend} />
      <OtaCard>
        <View accessible role="img" aria-label={label} style={styles.box} onLayout={onLayout}>
          {width > 0 && <ChartDrawing days={days} best={best} width={Math.floor(width)} />}
        </View>
      </OtaCard>
    </>
  );
}

/**
 * Twelve hours past the start is near midday even when the clocks change that day, well away from
 * the midnight on either side.
 */
function dateOf({ day }: OtaDayPoints): string {
  return dateShort(dayStart(day) + HALF_DAY_MS);
}

function LegendEntry({ color, text }: { readonly color: string; readonly text: string }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  return (
    <View style={styles.entry}>
      <View style={[styles.swatch, { backgroundColor: color }]} />
      <Text style={ota.meta}>{text}</Text>
    </View>
  );
}

interface ChartDrawingProps {
  /** Up to today, which stands at the right end. */
  readonly days: readonly OtaDayPoints[];
  readonly best: OtaDayPoints;
  readonly width: number;
}

function ChartDrawing({ days, best, width }: ChartDrawingProps) {
  const { colors } = useTheme();
  const t = useT();
  const slot = width / RECORD_CHART_DAYS;
  // Bars take 64% of a slot but never less than 2: a slot of 10 gives 6.4, and a slot of 3 would
  // give 1.92 and is raised to 2.
  const bar = Math.max(2, 0.64 * slot);
  // Number of empty slots at the left when there are fewer days than the chart holds. Three days
  // short gives 3, so the first bar is centred 3.5 slots in and today still ends at the right
  // edge.
  const first = RECORD_CHART_DAYS - days.length;
  const centreOf = (index: number) => (first + index + 0.5) * slot;
  // indexOf compares by identity, so `best` must be one of the objects in `days`, not a copy.
  const bestAt = centreOf(days.indexOf(best));
  // In the right half the label ends just left of the bar, otherwise it starts just right of it,
  // so the text runs towards the roomier side.
  const isRight = bestAt > width / 2;
  const date = { y: 116, fontSize: 11, fontFamily: fonts.body, fill: colors.neutral700 };
  return (
    <Svg width={width} height={HEIGHT}>
      <Line x1={0} x2={width} y1={20.5} y2={20.5} stroke={colors.divider} strokeOpacity={0.6} />
      <Line x1={0} x2={width} y1={60.5} y2={60.5} stroke={colors.divider} strokeOpacity={0.6} />
      <Line x1={0} x2={width} y1={100.5} y2={100.5} stroke={colors.border} />
      {days.map((day, index) => (
        <GroupBars key={day.day} day={day} x={centreOf(index) - bar / 2} width={bar} scale={TALLEST / best.total} />
      ))}
      {days[0] && days.length >= DAYS_FOR_DATE && (
        <SvgText {...date} x={first * slot}>
          {dateOf(days[0])}
        </SvgText>
      )}
      <SvgText {...date} x={width} textAnchor="end">
        {t('otaRecord.chart.today')}
      </SvgText>
      <SvgText
        x={isRight ? bestAt - bar / 2 - 3 : bestAt + bar / 2 + 3}
        y={14}
        textAnchor={isRight ? 'end' : 'start'}
        fontSize={11}
        fontFamily={fonts.monoSemi}
        fill={colors.text}
      >
        {t('otaRecord.chart.best', { points: thousands(best.total), date: dateOf(best) })}
      </SvgText>
    </Svg>
  );
}

interface GroupBarsProps {
  readonly day: OtaDayPoints;
  readonly x: number;
  readonly width: number;
  /** From points to height. */
  readonly scale: number;
}

/** Chasing stands on the ground, hosting on top of it. */
function GroupBars({ day: { host, chase }, x, width, scale }: GroupBarsProps) {
  const { colors } = useTheme();
  const [low, high] = [chase * scale, host * scale];
  // The gap separates two visible parts only. With a scale of 2, chase 10 and host 20 give heights
  // 20 and 40: chasing starts at y 80 and hosting at 100 - 20 - 2 - 40 = 38. Without chasing,
  // hosting stands on the ground itself.
  const gap = low > 0 && high > 0 ? GAP : 0;
  const bars = [
    { height: low, y: BASE - low, fill: colors.neutral800 },
    { height: high, y: BASE - low - gap - high, fill: colors.brand500 },
  ];
  // Parts of zero height are dropped. The fill works as key because the two parts differ in
  // colour, and the corner radius is held to half the height for very low bars.
  return bars
    .filter(({ height }) => height > 0)
    .map((shape) => <Rect key={shape.fill} x={x} width={width} rx={Math.min(2, shape.height / 2)} {...shape} />);
}

const useStyles = makeStyles(() => ({
  legend: { flexDirection: 'row', gap: 12 },
  entry: { flexDirection: 'row', alignItems: 'center', gap: 5 },
  swatch: { width: 10, height: 10, borderRadius: 3 },
  box: { height: HEIGHT },
}));
