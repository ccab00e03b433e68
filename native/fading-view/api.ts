import type { ComponentType, ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

interface FadingViewProps {
  readonly style?: StyleProp<ViewStyle>;
  /** How long it stays fully visible after it appears. */
  readonly holdMs: number;
  /** How long it then takes to vanish. */
  readonly fadeMs: number;
  readonly children?: ReactNode;
}

/**
 * A view that fades out once, by itself, without a word from the script meanwhile. It takes no touches, and readers pass
 * over it.
 */
export type FadingViewComponent = ComponentType<FadingViewProps>;
