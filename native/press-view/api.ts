import type { ComponentType, ReactNode, Ref } from 'react';
import type { PressableProps, StyleProp, View, ViewStyle } from 'react-native';

export interface PressViewProps extends Omit<PressableProps, 'children' | 'style' | 'unstable_pressDelay'> {
  readonly ref?: Ref<View>;
  readonly style?: StyleProp<ViewStyle>;
  readonly children?: ReactNode;
  /** How long a touch waits before it counts as a press: one that begins to scroll shows nothing. */
  readonly pressDelay: number;
  /** The view springs to this scale whenever it changes. */
  readonly scale: number;
  /** Takes the press of a screen reader or another aid, which touches nothing and can't hold, in place of `onPress`. */
  readonly onAssistedPress?: () => void;
}

/** The pressable under every button and row. */
export type PressViewComponent = ComponentType<PressViewProps>;
