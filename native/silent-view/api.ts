import type { ComponentType, ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

interface SilentViewProps {
  /** Its content stays as it is, but can be neither touched, nor reached by keyboard, nor read out. */
  readonly silent: boolean;
  readonly style?: StyleProp<ViewStyle>;
  readonly children?: ReactNode;
}

export type SilentViewComponent = ComponentType<SilentViewProps>;
