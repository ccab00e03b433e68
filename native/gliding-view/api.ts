import type { ComponentType, ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

/** In points, or in shares of the view's own size. */
type Distance = number | `${number}%`;

/** The control points of a cubic Bézier curve, as CSS names them. */
type Curve = readonly [x1: number, y1: number, x2: number, y2: number];

interface GlidingViewProps {
  readonly style?: StyleProp<ViewStyle>;
  /** How far to the right of its place in the layout it stands. */
  readonly x?: Distance;
  /** How far down. */
  readonly y?: Distance;
  /** How long it takes to get there; 0 puts it there at once. */
  readonly glideMs: number;
  /** Slow at both ends of the way unless given. */
  readonly curve?: Curve;
  readonly children?: ReactNode;
}

/** A view that glides to each new place. It takes no touches, and readers pass over it. */
export type GlidingViewComponent = ComponentType<GlidingViewProps>;

export const SLOW_AT_BOTH_ENDS: Curve = [0.65, 0, 0.35, 1];
