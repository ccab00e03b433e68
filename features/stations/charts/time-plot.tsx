import { useState } from 'react';
import type { LayoutChangeEvent } from 'react-native';
import { Rect } from 'react-native-svg';
import type { ReceptionGap } from '../../../storage';
import { useTheme } from '../../../ui';

/** The stretch of time that a drawing shows, and where on the screen it does. */
export interface TimePlot {
  readonly from: number;
  readonly to: number;
  readonly width: number;
}

/** Where the labels of the lines stand. */
export const PLOT_LEFT = 40;
const PLOT_RIGHT = 10;

export function plotWidth({ width }: TimePlot): number {
  return Math.max(0, width - PLOT_LEFT - PLOT_RIGHT);
}

export function xOf(plot: TimePlot, time: number): number {
  return PLOT_LEFT + ((time - plot.from) / Math.max(1, plot.to - plot.from)) * plotWidth(plot);
}

/** Null left and right of nothing. */
export function timeAt(plot: TimePlot, x: number): number | null {
  const width = plotWidth(plot);
  if (width === 0) return null;
  const along = Math.min(Math.max(x - PLOT_LEFT, 0), width) / width;
  return plot.from + along * (plot.to - plot.from);
}

export function useWidth(): readonly [width: number, onLayout: (event: LayoutChangeEvent) => void] {
  const [width, setWidth] = useState(0);
  return [width, ({ nativeEvent }) => setWidth(nativeEvent.layout.width)];
}

export interface GapBandsProps {
  readonly plot: TimePlot;
  readonly gaps: readonly Pick<ReceptionGap, 'startedAt' | 'endedAt'>[];
  readonly top: number;
  readonly height: number;
  /** Narrower bands are left out, or drawn as wide. */
  readonly narrow: 'hidden' | 'widened';
}

/** The times in which this station couldn't have heard anybody. */
export function GapBands({ plot, gaps, top, height, narrow }: GapBandsProps) {
  const { colors } = useTheme();
  return gaps.map(({ startedAt, endedAt }) => {
    if (endedAt < plot.from || startedAt > plot.to) return null;
    const left = xOf(plot, Math.max(startedAt, plot.from));
    const width = xOf(plot, Math.min(endedAt, plot.to)) - left;
    if (width < 1 && narrow === 'hidden') return null;
    return (
      <Rect
        key={startedAt}
        x={left}
        y={top}
        width={Math.max(1, width)}
        height={height}
        fill={colors.neutral400}
        fillOpacity={0.18}
      />
    );
  });
}
