import type { ComponentType, ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

interface AppearingViewProps {
  readonly style?: StyleProp<ViewStyle>;
  readonly durationMs: number;
  /** How far below its place it begins. */
  readonly rise?: number;
  /** Instead of fading in, it grows out of its middle to a little more than its size, and back to it. */
  readonly springs?: boolean;
  readonly children?: ReactNode;
}

/** Comes into sight once, when it is added, without a word from the script meanwhile. */
export type AppearingViewComponent = ComponentType<AppearingViewProps>;

/** The control points of the curve by which it grows. */
export const SPRING = [0.33, 1.37, 0.67, 1] as const;
