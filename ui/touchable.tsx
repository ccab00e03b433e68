import { type ReactNode, type Ref, useState } from 'react';
import type { GestureResponderEvent, PressableProps, StyleProp, View, ViewStyle } from 'react-native';
import { pointer } from '../native/pointer';
import { PressView } from '../native/press-view';
import type { PressViewProps } from '../native/press-view/api';
import { motionOn } from './motion';
import { useTheme } from './theme';

/** From the touch to the reaction: a finger that begins to scroll presses nothing. */
export const PRESS_DELAY_MS = 90;

interface PressState {
  readonly pressed: boolean;
}

export interface TouchableProps
  extends Omit<PressableProps, 'children' | 'style'>,
    Pick<PressViewProps, 'onAssistedPress'> {
  readonly ref?: Ref<View>;
  readonly style?: StyleProp<ViewStyle> | ((state: PressState) => StyleProp<ViewStyle>);
  readonly children?: ReactNode | ((state: PressState) => ReactNode);
  /** The scale while pressed; 1 stays as it is. Icon buttons take 0.9. */
  readonly scaleTo?: number;
  /** Fills the background while pressed. */
  readonly wash?: boolean;
  /** A right click does what a long press does. This leaves it to the browser's own menu instead. */
  readonly browserMenu?: boolean;
}

/** The pressable of every button and row. Give it a `role`, and an `aria-label` when it shows no text. */
export function Touchable({
  style,
  children,
  scaleTo = 0.97,
  wash = false,
  browserMenu = false,
  onPressIn,
  onPressOut,
  ...rest
}: TouchableProps) {
  const { colors } = useTheme();
  const [pressed, setPressed] = useState(false);
  const disabled = rest.disabled ?? false;
  const state = { pressed };

  function pressIn(event: GestureResponderEvent) {
    setPressed(true);
    onPressIn?.(event);
  }

  function pressOut(event: GestureResponderEvent) {
    setPressed(false);
    onPressOut?.(event);
  }

  return (
    <PressView
      {...pointer.rightClickProps(rest.onLongPress, { disabled, browserMenu })}
      {...rest}
      pressDelay={PRESS_DELAY_MS}
      scale={pressed && !disabled && motionOn() ? scaleTo : 1}
      onPressIn={pressIn}
      onPressOut={pressOut}
      style={[
        typeof style === 'function' ? style(state) : style,
        pressed && wash && !disabled && { backgroundColor: colors.pressed },
      ]}
    >
      {typeof children === 'function' ? children(state) : children}
    </PressView>
  );
}
