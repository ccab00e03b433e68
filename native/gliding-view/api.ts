import type { ComponentType, ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

interface GlidingViewProps {
  readonly style?: StyleProp<ViewStyle>;
  /** How far down from its place in the layout it stands. */
  readonly y: number;
  /** How long it takes to get there; 0 puts it there at once. */
  readonly glideMs: number;
  readonly children?: ReactNode;
}

/** A view that glides to each new place, slowly at both ends of the way. It takes no touches, and readers pass over it. */
export type GlidingViewComponent = ComponentType<GlidingViewProps>;
