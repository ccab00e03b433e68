/*
 * Draws a row of bars, scaled to the highest of them, and lets the operator choose one by touch,
 * by keyboard or through a screen reader. The choice belongs to the caller: it comes in as
 * `selected`, and each way of choosing only calls `onSelect` with an index, or with null for none.
 * Touches go through one `BarTouch` per chart, which outlives renders and therefore reads the
 * current props through a function. It also needs the chart's width from layout before it can tell
 * which bar lies under a finger.
 */
import { useRef, useState } from 'react';
import { PanResponder, View } from 'react-native';
import { look } from '../../native/look';
import { makeStyles, useTheme } from '../../ui';
import type { DashboardBar } from './periods';
import type { Metric } from './tile-specs';

/** A finger that goes further than this scrolls the page, or picks one bar after another. */
const MOVED = 8;
/** In percent of the chart: what was counted can be seen. */
const LEAST_HEIGHT = 6;
/**
 * Above this many bars the gap shrinks from 2 to 1; 20 bars still have the wide one.
 */
const CLOSE_FROM = 20;

interface BarsProps {
  readonly bars: readonly DashboardBar[];
  /** What it shows and which bar is chosen, for screen readers. */
  readonly label: string;
  readonly selectedText: string;
  /** The metrics that lie on top of each other; null draws each bar as one. */
  readonly stack: readonly Metric[] | null;
  /**
   * Gives bars that aren't stacked the neutral colours instead of the brand's. Stacked ones ignore
   * it.
   */
  readonly internet: boolean;
  /**
   * An index into `bars`, not a day; null when none is chosen.
   */
  readonly selected: number | null;
  /** Absent for a chart that is only looked at. */
  readonly onSelect?: (index: number | null) => void;
}

/** A tile's days, the oldest first. A tap picks one, a sideways drag goes through them. */
export function Bars({ bars, label, selectedText, stack, internet, selected, onSelect }: BarsProps) {
  const styles = useStyles();
  // `BarTouch` is created once and would otherwise keep the props of the first render. Renewed in
  // each render, the ref gives it the current bars, choice and callback.
  const now = useRef({ bars, selected, onSelect });
  now.current = { bars, selected, onSelect };
  // Kept as state so that a render in the middle of a drag, which each newly chosen bar causes,
  // doesn't replace the responder and forget the gesture.
  const [touch] = useState(() => new BarTouch(() => now.current));
  // The 0 covers a chart without bars, where `Math.max()` would give minus infinity.
  const top = Math.max(0, ...bars.map(({ value }) => value));

  // With nothing chosen, a step forward starts at the first bar (-1 + 1 = 0) and a step back at
  // the last (7 - 1 = 6 of seven). A step past either end chooses nothing, so the next one comes
  // in again from an end.
  function step(by: 1 | -1) {
    const next = (selected ?? (by === 1 ? -1 : bars.length)) + by;
    onSelect?.(next >= 0 && next < bars.length ? next : null);
  }

  // Without `onSelect` this is undefined and spreads to nothing: no touches, no focus, no slider.
  // The slider's values are one higher than the index, because 0 stands for no choice.
  const adjustable = onSelect && {
    ...touch.handlers,
    accessible: true,
    role: 'slider' as const,
    tabIndex: 0 as const,
    'aria-label': label,
    'aria-valuemin': 0,
    'aria-valuemax': bars.length,
    'aria-valuenow': selected === null ? 0 : selected + 1,
    'aria-valuetext': selectedText,
    accessibilityActions: [{ name: 'increment' }, { name: 'decrement' }],
    onAccessibilityAction: ({ nativeEvent }: { nativeEvent: { actionName: string } }) =>
      step(nativeEvent.actionName === 'increment' ? 1 : -1),
    onKeyDown(event: KeyboardEvent) {
      // Other keys give undefined and keep their usual effect. So do arrows with Alt, which
      // browsers use to go through the history.
      const by = { ArrowRight: 1, ArrowUp: 1, ArrowLeft: -1, ArrowDown: -1 }[event.key] as 1 | -1 | undefined;
      if (!by || event.altKey) return;
      event.preventDefault();
      step(by);
    },
  };
  return (
    <View
      {...adjustable}
      onLayout={({ nativeEvent }) => {
        touch.width = nativeEvent.layout.width;
      }}
      style={[styles.chart, onSelect && styles.touched, { gap: bars.length > CLOSE_FROM ? 1 : 2 }]}
    >
      {bars.map((bar, index) => (
        <Bar
          key={bar.from}
          bar={bar}
          height={top > 0 && bar.value > 0 ? Math.max(LEAST_HEIGHT, (bar.value / top) * 100) : 0}
          stack={stack}
          internet={internet}
          newest={index === bars.length - 1}
          selection={selected === null ? 'none' : selected === index ? 'this' : 'other'}
        />
      ))}
    </View>
  );
}

interface BarProps extends Pick<BarsProps, 'stack' | 'internet'> {
  readonly bar: DashboardBar;
  /** In percent; 0 draws a line. */
  readonly height: number;
  readonly newest: boolean;
  readonly selection: 'none' | 'this' | 'other';
}

/**
 * No bar takes touches itself. The chart stays the target, so `locationX` counts from the chart's
 * left edge, as `barAt` needs it.
 */
function Bar({ bar, height, stack, internet, newest, selection }: BarProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const seriesColors = useSeriesColors();
  const dimmed = selection === 'other' && styles.dimmed;
  if (height === 0) return <View pointerEvents="none" style={[styles.bar, styles.empty, dimmed]} />;
  // The column has the height of the whole bar, and `flex` divides it by the metrics' values: 30
  // and 10 take three quarters and one quarter. `column-reverse` puts the first metric at the
  // bottom.
  if (stack) {
    return (
      <View pointerEvents="none" style={[styles.bar, styles.column, { height: `${height}%` }, dimmed]}>
        {stack.map((metric, index) => (
          <View
            key={metric}
            style={{ flex: bar.values.get(metric) ?? 0, backgroundColor: seriesColors[index] ?? seriesColors[0] }}
          />
        ))}
      </View>
    );
  }
  const own = internet ? colors.neutral500 : colors.brand500;
  const last = internet ? colors.neutral600 : colors.brand600;
  // Being chosen counts for more than being the newest, so the last bar also changes colour when
  // it is picked.
  const backgroundColor = selection === 'this' ? colors.text : newest ? last : own;
  return <View pointerEvents="none" style={[styles.bar, { height: `${height}%`, backgroundColor }, dimmed]} />;
}

/** The colours of stacked series, from the bottom up; what is said of them in words has the same. */
export function useSeriesColors(): readonly [string, string] {
  const { colors } = useTheme();
  return [colors.brand500, colors.neutral500];
}

type Reactions = Pick<BarsProps, 'bars' | 'selected' | 'onSelect'>;

/** One finger on a chart. */
class BarTouch {
  width = 0;
  private readonly reactions: () => Reactions;
  private startedAt = 0;
  /**
   * Starts anew with each touch. 'moved' rules out a tap, but can still turn into 'scrubbing',
   * which lasts until the finger is lifted.
   */
  private state: 'touched' | 'moved' | 'scrubbing' = 'touched';

  constructor(reactions: () => Reactions) {
    this.reactions = reactions;
  }

  /**
   * This field is set up before the constructor's body assigns `reactions`. That works because the
   * callbacks read it only once a touch arrives.
   */
  readonly handlers = PanResponder.create({
    onStartShouldSetPanResponder: () => true,
    // Before a sideways drag is recognised, the page may take the touch over to scroll; afterwards
    // it is refused.
    onPanResponderTerminationRequest: () => this.state !== 'scrubbing',
    onShouldBlockNativeResponder: () => false,
    onPanResponderGrant: ({ nativeEvent }) => {
      this.startedAt = nativeEvent.locationX;
      this.state = 'touched';
    },
    onPanResponderMove: (_, { dx, dy }) => {
      const [across, along] = [Math.abs(dx), Math.abs(dy)];
      // 10 across and 4 along starts scrubbing. 3 across and 12 along only counts as moved, so
      // that lifting the finger after it picks nothing.
      if (this.state !== 'scrubbing' && across > MOVED && across > along) this.state = 'scrubbing';
      else if (this.state === 'touched' && along > MOVED) this.state = 'moved';
      if (this.state === 'scrubbing') this.reactions().onSelect?.(this.barAt(this.startedAt + dx));
    },
    // Only a tap is handled here, since scrubbing has already reported its bars on the way. A tap
    // on the chosen bar clears the choice.
    onPanResponderRelease: () => {
      if (this.state !== 'touched') return;
      const picked = this.barAt(this.startedAt);
      const { selected, onSelect } = this.reactions();
      onSelect?.(picked === selected ? null : picked);
    },
  }).panHandlers;

  /**
   * With 30 bars on a width of 300, x = 95 gives 9.5 and so index 9. A finger beyond the edges
   * stays with the first or last bar: x = 310 gives 31, cut to 29. Before the chart is measured
   * the answer is 0, which avoids dividing by zero.
   */
  private barAt(x: number): number {
    const { length } = this.reactions().bars;
    if (this.width <= 0) return 0;
    return Math.max(0, Math.min(length - 1, Math.floor((x / this.width) * length)));
  }
}

const useStyles = makeStyles(({ colors }) => ({
  chart: { flex: 1, minHeight: 20, flexDirection: 'row', alignItems: 'flex-end', ...look.ownColors },
  // Up and down is the page's.
  touched: { ...({ cursor: 'pointer', touchAction: 'pan-y' } as object) },
  bar: { flex: 1, borderTopLeftRadius: 2, borderTopRightRadius: 2 },
  column: { flexDirection: 'column-reverse', overflow: 'hidden' },
  empty: { height: 1, backgroundColor: colors.divider },
  dimmed: { opacity: 0.35 },
}));
