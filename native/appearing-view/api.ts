import type { ComponentType, ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

interface AppearingViewProps {
  readonly style?: StyleProp<ViewStyle>;
  readonly durationMs: number;
  /** How far below its place it begins. */
  readonly rise?: number;
  readonly children?: ReactNode;
}

/** Comes into sight once, when it is added, without a word from the script meanwhile. */
export type AppearingViewComponent = ComponentType<AppearingViewProps>;
