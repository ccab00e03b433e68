/*
 * Draws one lane for each bit over a common span of time, with the gaps behind the lanes and the
 * two end times below. The width is measured first, and nothing is drawn before that. Times become
 * positions through the helpers of the time plot, which the gaps share, so both line up. The
 * drawing is hidden from screen readers; the title and the legend aren't.
 */
import { Text, View } from 'react-native';
import Svg, { G, Rect, Text as SvgText } from 'react-native-svg';
import { useT } from '../../../foundation/locale/i18n-provider';
import { fonts, makeStyles, radius, useTheme } from '../../../ui';
import type { BitSpan } from './telemetry-series';
import { GapBands, type GapBandsProps, PLOT_LEFT, plotWidth, useWidth, xOf } from './time-plot';

/**
 * `bit` serves as the key of its lane and each span's `from` as the key within it, so neither may
 * occur twice there.
 */
interface BitLane {
  readonly bit: number;
  readonly label: string;
  readonly spans: readonly BitSpan[];
}

interface BitTimelineProps {
  readonly lanes: readonly BitLane[];
  readonly from: number;
  readonly to: number;
  readonly gaps?: GapBandsProps['gaps'];
  readonly formatTime: (time: number) => string;
}

/**
 * A lane is 16 high in steps of 20, which leaves 4 between two of them. The times take 14 below
 * the last one, so 8 lanes make 8 × 20 + 14 = 174.
 */
const LANE = 16;
const PITCH = 20;
const TIMES = 14;

/** When each of a station's bits was on. */
export function BitTimeline({ lanes, from, to, gaps = [], formatTime }: BitTimelineProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  const [width, onLayout] = useWidth();
  const plot = { from, to, width };
  const height = lanes.length * PITCH + TIMES;
  const words = { fontSize: 9, fontFamily: fonts.mono, fill: colors.neutral700 };
  // A span that is on fills its lane; one that is off is a line of 2 along its foot. In the second
  // lane they start at 20 and at 20 + 14 = 34. Either is at least 2 wide, so a very short one can
  // still be seen.
  return (
    <View style={styles.card}>
      <Text role="heading" aria-level={3} style={styles.title}>
        {t('bitTimeline.title')}
      </Text>
      <View aria-hidden onLayout={onLayout} style={[styles.drawing, { height }]}>
        {width > 0 && (
          <Svg width={width} height={height}>
            <GapBands plot={plot} gaps={gaps} top={0} height={lanes.length * PITCH} narrow="widened" />
            {lanes.map(({ bit, label, spans }, lane) => (
              <G key={bit}>
                <Rect
                  x={PLOT_LEFT}
                  y={lane * PITCH}
                  width={plotWidth(plot)}
                  height={LANE}
                  fill={colors.surface}
                  fillOpacity={0.5}
                />
                {spans.map((span) => (
                  <Rect
                    key={span.from}
                    x={xOf(plot, span.from)}
                    y={lane * PITCH + (span.on ? 0 : LANE - 2)}
                    width={Math.max(2, xOf(plot, span.to) - xOf(plot, span.from))}
                    height={span.on ? LANE : 2}
                    fill={span.on ? colors.brand600 : colors.neutral500}
                  />
                ))}
                <SvgText {...words} x={34} y={lane * PITCH + 11} textAnchor="end">
                  {shortened(label)}
                </SvgText>
              </G>
            ))}
            <SvgText {...words} x={PLOT_LEFT} y={height - 2}>
              {formatTime(from)}
            </SvgText>
            <SvgText {...words} x={PLOT_LEFT + plotWidth(plot)} y={height - 2} textAnchor="end">
              {formatTime(to)}
            </SvgText>
          </Svg>
        )}
      </View>
      <Text style={styles.legend}>{t('bitTimeline.legend')}</Text>
    </View>
  );
}

/** What fits before the lane. The end of a name that is cut off says less than its beginning. */
function shortened(label: string): string {
  // Six characters stay whole. Seven or more become five and the ellipsis, so "Battery" turns into
  // "Batte…" and is never wider than six.
  return label.length > 6 ? `${label.slice(0, 5)}…` : label;
}

const useStyles = makeStyles(({ colors, shadowSm, type }) => ({
  card: {
    marginHorizontal: 14,
    marginBottom: 10,
    padding: 12,
    borderRadius: radius.card,
    backgroundColor: colors.surfaceRaised,
    ...shadowSm,
  },
  title: { ...type.bodyStrong, paddingHorizontal: 4 },
  drawing: { marginTop: 6 },
  legend: { ...type.caption, paddingHorizontal: 4, paddingTop: 6 },
}));
