/*
 * Draws one or more series of readings over a shared time axis and value axis, with a readout that
 * follows the finger. SeriesChart holds the only changing state, the measured width and the
 * finger's position, and turns the position into a time. Readout and Drawing both look up the
 * reading nearest to that time, so the number and the marked dot agree. Drawing works out one
 * scale for all series and hands it to the grid and the curves. These are memoized, so a drag
 * renders anew just the readout, the cursor line and the dots.
 */
import { memo, useId, useMemo, useState } from 'react';
import { PanResponder, StyleSheet, Text, View } from 'react-native';
import Svg, { Circle, Defs, G, LinearGradient, Path, Stop, Text as SvgText } from 'react-native-svg';
import { useT } from '../../../foundation/locale/i18n-provider';
import { fonts, makeStyles, radius, useTheme } from '../../../ui';
import {
  curveFor,
  type Dot,
  nearestTo,
  niceTicks,
  runsOf,
  type SeriesPoint,
  type ValueAxis,
  valueAxis,
  withoutHidden,
} from './chart-geometry';
import { GapBands, type GapBandsProps, PLOT_LEFT, plotWidth, type TimePlot, timeAt, useWidth, xOf } from './time-plot';

export interface ChartSeries {
  /**
   * Also the key of the series in its lists, so it has to be unique within a chart.
   */
  readonly label: string;
  readonly color: string;
  /** The oldest first. */
  readonly points: readonly SeriesPoint[];
  readonly dashed?: boolean;
}

export interface SeriesChartProps {
  readonly title: string;
  readonly unit: string;
  /**
   * They share one value axis and one unit. The array should stay the same object while its data
   * does, as the scale and the curves are worked out again for a new one.
   */
  readonly series: readonly ChartSeries[];
  readonly from: number;
  readonly to: number;
  readonly gaps?: GapBandsProps['gaps'];
  /** The lowest value that there can be. */
  readonly floor?: number;
  /** How far the axis reaches to both sides of values that are all the same. */
  readonly flatBand?: number;
  /** From where the wind blows, in degrees. */
  readonly directions?: readonly SeriesPoint[];
  /**
   * The labels of the grid are parsed back with Number, so the text should be a plain number
   * without a unit.
   */
  readonly formatValue?: (value: number) => string;
  readonly formatTime: (time: number) => string;
  /** A longer pause between two readings interrupts the line. */
  readonly gapMs?: number;
}

/**
 * Heights in the drawing: 10 + 104 + 6 make 120, and the strip for wind arrows adds 16 at the top.
 */
const PLOT_HEIGHT = 104;
const ABOVE = 10;
const BELOW = 6;
const STRIP = 16;
/**
 * 45 minutes.
 */
const GAP_MS = 2_700_000;
/**
 * One shared array, so that a chart without gaps passes the same object at each render.
 */
const NO_GAPS: GapBandsProps['gaps'] = [];

/**
 * Defined out here to stay the same function, or the memo of the grid would never hold.
 */
const wholeNumber = (value: number) => String(Math.round(value));

/** Readings over time, whose values a finger or the mouse reads off. */
export function SeriesChart(props: SeriesChartProps) {
  const { title, series, from, to, directions, formatTime } = props;
  const styles = useStyles();
  const t = useT();
  // The drawing waits for a width above 0, which is known only after the layout.
  const [width, onLayout] = useWidth();
  // Has to stay the same object during a drag, as the scale and the memoized parts compare it by
  // identity.
  const plot = useMemo(() => ({ from, to, width }), [from, to, width]);
  const [finger, handlers] = useDrag();
  // From here on the cursor is a time, not a position, so that series with different readings can
  // each find their nearest one.
  const cursor = finger === null ? null : timeAt(plot, finger);
  const isEmpty = series.every(({ points }) => points.length === 0);
  // An empty list of directions takes up no height, just like a missing one.
  const strip = directions?.length ? STRIP : 0;
  // Screen readers skip the drawing, so what they can tell of the chart comes from the texts
  // around it. The box has its full height before the width is known, so nothing jumps when the
  // drawing appears.
  return (
    <View style={styles.card}>
      <Readout {...props} cursor={cursor} />
      <View
        {...handlers}
        aria-hidden
        onLayout={onLayout}
        style={[styles.drawing, { height: strip + ABOVE + PLOT_HEIGHT + BELOW }]}
      >
        {width > 0 && (
          <View style={styles.untouched}>
            <Drawing {...props} plot={plot} cursor={cursor} top={strip + ABOVE} />
          </View>
        )}
      </View>
      {isEmpty ? (
        <Text style={styles.empty}>{t('seriesChart.empty', { title })}</Text>
      ) : (
        <View style={styles.times}>
          {[from, (from + to) / 2, to].map((time, index) => (
            <Text key={TIME_ALIGNMENTS[index]} style={[styles.time, { textAlign: TIME_ALIGNMENTS[index] }]}>
              {formatTime(time)}
            </Text>
          ))}
        </View>
      )}
    </View>
  );
}

/**
 * These serve as keys too, since a place in the row is fixed while its time may change.
 */
const TIME_ALIGNMENTS = ['left', 'center', 'right'] as const;

/** How far along the chart a finger is that moves sideways; the others scroll the page. */
function useDrag() {
  const [finger, setFinger] = useState<number | null>(null);
  // Created once and kept. The callbacks use nothing but the state setter, which React never
  // replaces, so they can't become outdated.
  const [handlers] = useState(() => {
    // Also runs when something else takes the gesture over, or the cursor would stay behind.
    const end = () => setFinger(null);
    // Nothing asks for the gesture at its start, so a plain tap moves no cursor and goes on to
    // whatever else wants it.
    return PanResponder.create({
      // A move of 12 across and 6 down is taken, as 12 is more than 8 and more than 9. With 9 down
      // it would need more than 13.5 across, and is left to the page.
      onMoveShouldSetPanResponder: (_, { dx, dy }) => Math.abs(dx) > 8 && Math.abs(dx) > 1.5 * Math.abs(dy),
      onPanResponderGrant: ({ nativeEvent }) => setFinger(nativeEvent.locationX),
      onPanResponderMove: ({ nativeEvent }) => setFinger(nativeEvent.locationX),
      onPanResponderRelease: end,
      onPanResponderTerminate: end,
    }).panHandlers;
  });
  return [finger, handlers] as const;
}

/** The newest values, or those under the cursor. */
function Readout(props: SeriesChartProps & { readonly cursor: number | null }) {
  const { title, unit, series, cursor, formatTime, formatValue = wholeNumber } = props;
  const styles = useStyles();
  const t = useT();
  // Undefined if no series has any reading, and then the line with the time is left out.
  const latest = series.findLast(({ points }) => points.length > 0)?.points.at(-1);
  const read = (points: readonly SeriesPoint[]) => (cursor === null ? points.at(-1) : nearestTo(points, cursor));
  // Keeps a null for a series without readings, because the entries below find their value by the
  // index of the series.
  const shown = series.map(({ points }) => read(points) ?? null);
  // The series may have their nearest readings at different times, but there is room for one, so
  // the cursor picks among those shown.
  const under =
    cursor === null
      ? null
      : nearestTo(
          shown.filter((point) => point !== null),
          cursor,
        );
  // A name stands beside a value only where there are several series to tell apart. One without
  // readings shows a dash.
  return (
    <View style={styles.head}>
      <View style={styles.heading}>
        <Text role="heading" aria-level={3} style={styles.title}>
          {title}
          {unit !== '' && <Text style={styles.unit}>{` ${unit}`}</Text>}
        </Text>
        {latest && (
          <Text style={styles.when}>
            {under ? t('seriesChart.at') + formatTime(under.at) : t('seriesChart.latest') + formatTime(latest.at)}
          </Text>
        )}
      </View>
      {series.map(({ label, color }, index) => (
        <View key={label} style={styles.entry}>
          <View style={[styles.chip, { backgroundColor: color }]} />
          {series.length > 1 && <Text style={styles.label}>{label}</Text>}
          <Text style={styles.value}>{shown[index] ? formatValue(shown[index].value) : '—'}</Text>
        </View>
      ))}
    </View>
  );
}

interface DrawingProps extends SeriesChartProps {
  readonly plot: TimePlot;
  readonly cursor: number | null;
  /** Where the plot begins. */
  readonly top: number;
}

/** Where a reading stands in the drawing. */
interface Scale {
  /**
   * The top is the smaller number of the two, since y grows downwards in a drawing.
   */
  readonly plot: TimePlot;
  readonly axis: ValueAxis;
  readonly top: number;
  readonly bottom: number;
}

function yOf({ axis, top }: Scale, value: number): number {
  // On an axis from 0 to 110 with top at 10, a value of 55 lands at 10 + 0.5 * 104 = 62, and 0 at
  // 114. The axis needs some height, or this divides by zero.
  return top + (1 - (value - axis.bottom) / (axis.top - axis.bottom)) * PLOT_HEIGHT;
}

function dotOf(scale: Scale, { at, value }: SeriesPoint): Dot {
  return { x: xOf(scale.plot, at), y: yOf(scale, value) };
}

function Drawing(props: DrawingProps) {
  const { plot, cursor, top, series, floor, flatBand = 1, gaps = NO_GAPS, gapMs = GAP_MS } = props;
  const { directions, formatValue = wholeNumber } = props;
  const { colors } = useTheme();
  // The axis covers the points of all series together. The cursor is deliberately no dependency: a
  // new scale would draw the grid and every curve again with each move of the finger.
  const scale = useMemo(() => {
    const points = series.flatMap((one) => one.points);
    return { plot, axis: valueAxis(points, { flatBand, floor }), top, bottom: top + PLOT_HEIGHT };
  }, [plot, top, series, flatBand, floor]);
  // Later parts cover earlier ones, so the gaps and the grid lie under the curves, and the dots on
  // top of everything.
  return (
    <Svg width={plot.width} height={scale.bottom + BELOW}>
      <GapBands plot={plot} gaps={gaps} top={top} height={PLOT_HEIGHT} narrow="hidden" />
      <Grid scale={scale} formatValue={formatValue} />
      {directions && <WindArrows plot={plot} directions={directions} />}
      <Curves scale={scale} series={series} gapMs={gapMs} />
      {cursor !== null && series.some(({ points }) => points.length > 0) && (
        <Path
          d={`M${xOf(plot, cursor)},${top}V${scale.bottom}`}
          stroke={colors.neutral500}
          strokeWidth={1}
          strokeDasharray="3 3"
        />
      )}
      {series.map(({ label, color, points }) => {
        // The same choice as in the readout, so the dot sits on the value that is shown there.
        const marked = cursor === null ? points.at(-1) : nearestTo(points, cursor);
        if (!marked) return null;
        const { x, y } = dotOf(scale, marked);
        // The dot grows while a finger reads the chart, to stand out from the curve.
        const [size, ring] = cursor === null ? [3.5, 1.5] : [4.5, 2];
        return (
          <Circle key={label} cx={x} cy={y} r={size} fill={color} stroke={colors.surfaceRaised} strokeWidth={ring} />
        );
      })}
    </Svg>
  );
}

interface GridProps {
  readonly scale: Scale;
  readonly formatValue: (value: number) => string;
}

const Grid = memo(({ scale, formatValue }: GridProps) => {
  const { colors } = useTheme();
  const { plot, axis } = scale;
  return labelled(niceTicks(axis), formatValue).map(({ tick, label }) => {
    // A text is placed by its baseline, so it goes 3 lower to have its small digits centred on the
    // line.
    const y = yOf(scale, tick);
    return (
      <G key={tick}>
        <Path
          d={`M${PLOT_LEFT},${y}h${plotWidth(plot)}`}
          stroke={colors.dividerSoft}
          strokeWidth={StyleSheet.hairlineWidth}
        />
        <SvgText x={32} y={y + 3} textAnchor="end" fontSize={9} fontFamily={fonts.mono} fill={colors.neutral700}>
          {label}
        </SvgText>
      </G>
    );
  });
});

/** Rounding may give neighbours the same label. It stays with the one that it fits best. */
function labelled(ticks: readonly number[], formatValue: (value: number) => string) {
  // How far the rounded label is from the tick itself.
  const misfit = (tick: number) => Math.abs(Number(formatValue(tick)) - tick);
  const best = new Map<string, number>();
  for (const tick of ticks) {
    const label = formatValue(tick);
    const other = best.get(label);
    // For ticks 0, 0.5 and 1 in whole numbers, both 0.5 and 1 read as 1. The misfit is 0.5 for the
    // first and 0 for the second, so the label moves to 1 and the line at 0.5 disappears. In a tie
    // the earlier tick keeps it.
    if (other === undefined || misfit(tick) < misfit(other)) best.set(label, tick);
  }
  return [...best].map(([label, tick]) => ({ label, tick }));
}

/**
 * The least distance between the centres of two arrows.
 */
const ARROW_SPACING = 26;

interface WindArrowsProps {
  readonly plot: TimePlot;
  readonly directions: readonly SeriesPoint[];
}

/** They point to where the wind blows, as many as there is room for. */
const WindArrows = memo(({ plot, directions }: WindArrowsProps) => {
  const { colors } = useTheme();
  const arrows: { readonly x: number; readonly turn: number }[] = [];
  for (const { at, value } of directions) {
    const x = xOf(plot, at);
    // Before the first arrow the sum is -26 + 26 = 0, so it may stand anywhere from the left edge
    // on. After that, each has to be 26 beyond the last one drawn, which counts on the directions
    // being in order of time.
    if (at < plot.from || at > plot.to || x < (arrows.at(-1)?.x ?? -ARROW_SPACING) + ARROW_SPACING) continue;
    // The path points up, which is north. Wind from 90 degrees, the east, turns it by 270, so that
    // it points west.
    arrows.push({ x, turn: value + 180 });
  }
  // The spacing keeps the positions distinct, so they can serve as keys.
  return arrows.map(({ x, turn }) => (
    <Path
      key={x}
      d="M0,4.5V-4.5M-2.5,-1.5L0,-4.5L2.5,-1.5"
      transform={`translate(${x} ${STRIP / 2}) rotate(${turn})`}
      fill="none"
      stroke={colors.neutral600}
      strokeWidth={1.2}
      strokeLinecap="round"
    />
  ));
});

interface CurvesProps {
  readonly scale: Scale;
  readonly series: readonly ChartSeries[];
  readonly gapMs: number;
}

const Curves = memo(({ scale, series, gapMs }: CurvesProps) => {
  // Gradients are found by their id, and several charts may share a page, so each needs its own.
  const fill = useId();
  const { bottom } = scale;
  // Worked out once, as the filled area and the line above it use the same dots.
  const drawn = series.map(({ points, ...look }) => ({
    ...look,
    runs: runsOf(points, gapMs).map((run) => run.map((point) => dotOf(scale, point))),
  }));
  // Only a chart with a single series gets a fill, as the areas of several would lie over one
  // another. With more, or none, this is undefined.
  const [only] = drawn.length === 1 ? drawn : [];
  // The filled path follows the curve, drops to the bottom of the plot, goes back to the first x
  // and closes. A run of one dot has no area and is left out.
  return (
    <>
      {only && (
        <>
          <Defs>
            <LinearGradient id={fill} x1="0" y1="0" x2="0" y2="1">
              <Stop offset="0" stopColor={only.color} stopOpacity={0.16} />
              <Stop offset="1" stopColor={only.color} stopOpacity={0.01} />
            </LinearGradient>
          </Defs>
          {only.runs
            .filter((run) => run.length > 1)
            .map((run) => (
              <Path
                key={run[0]!.x}
                d={`${curveFor(withoutHidden(run))}V${bottom}H${run[0]!.x.toFixed(1)}Z`}
                fill={`url(#${fill})`}
              />
            ))}
        </>
      )}
      {drawn.map(({ label, color, dashed, runs }) => (
        <G key={label}>
          {runs.map((run) => {
            // The cast relies on a run never being empty.
            const [{ x, y }] = run as [Dot];
            // A line needs two ends, so a reading with a pause on both sides would be invisible
            // without a dot.
            if (run.length === 1) return <Circle key={x} cx={x} cy={y} r={3} fill={color} />;
            // Dots that would hide behind others are dropped first, which keeps the path short for
            // long histories. In a dashed line the round caps lengthen each dash from 1 to 3,
            // which leaves 4 free, so it looks dotted.
            return (
              <Path
                key={x}
                d={curveFor(withoutHidden(run))}
                fill="none"
                stroke={color}
                strokeWidth={2}
                strokeLinecap="round"
                strokeLinejoin="round"
                strokeDasharray={dashed ? '1 6' : undefined}
              />
            );
          })}
        </G>
      ))}
    </>
  );
});

/**
 * The row of times starts at PLOT_LEFT to line up with the plot. The cast lets styles through that
 * only browsers know; pan-y leaves vertical scrolling to them, in keeping with the gesture that
 * takes sideways moves only.
 */
const useStyles = makeStyles(({ colors, shadowSm, type }) => ({
  card: {
    marginHorizontal: 14,
    marginBottom: 10,
    paddingHorizontal: 12,
    paddingVertical: 12,
    borderRadius: radius.card,
    backgroundColor: colors.surfaceRaised,
    ...shadowSm,
  },
  head: { flexDirection: 'row', alignItems: 'flex-start', flexWrap: 'wrap', columnGap: 12, paddingHorizontal: 4 },
  heading: { flexGrow: 1, flexShrink: 1, minWidth: 0 },
  title: type.bodyStrong,
  unit: { ...type.caption, lineHeight: 20 },
  when: type.caption,
  entry: { flexDirection: 'row', alignItems: 'center', gap: 5, minHeight: 20 },
  chip: { width: 8, height: 8, borderRadius: radius.pill },
  label: type.caption,
  value: { fontFamily: fonts.monoSemi, fontSize: 14, color: colors.text },
  // The place of a touch is told within what it hits, and that has to be the whole drawing.
  untouched: { pointerEvents: 'none' },
  drawing: { marginTop: 4, ...({ cursor: 'crosshair', touchAction: 'pan-y', userSelect: 'none' } as object) },
  times: { flexDirection: 'row', gap: 8, paddingLeft: PLOT_LEFT, paddingRight: 10 },
  time: { ...type.data, flex: 1, fontSize: 10 },
  empty: { ...type.caption, textAlign: 'center', paddingTop: 2 },
}));
