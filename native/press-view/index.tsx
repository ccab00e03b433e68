/*
 * Wraps React Native's pressable so that it springs to its scale, and gives assisted presses a
 * handler of their own.
 */
import { useEffect, useState } from 'react';
import { Animated, Pressable } from 'react-native';
import type { PressViewComponent } from './api';

const AnimatedPressable = Animated.createAnimatedComponent(Pressable);

export const PressView: PressViewComponent = ({ style, scale, pressDelay, onAssistedPress, ...rest }) => {
  // Made once and kept between renders; a view that mounts at 0.9 springs there from 1.
  const [shown] = useState(() => new Animated.Value(1));
  useEffect(() => {
    Animated.spring(shown, { toValue: scale, speed: 40, bounciness: 0, useNativeDriver: true }).start();
  }, [shown, scale]);
  // What comes later wins: this transform replaces one in `style`.
  return (
    <AnimatedPressable
      {...rest}
      {...(onAssistedPress && assisted(onAssistedPress))}
      unstable_pressDelay={pressDelay}
      style={[style, { transform: [{ scale: shown }] }]}
    />
  );
};

/** Android tells of it as an action, iOS as a tap. */
function assisted(press: () => void) {
  return { accessibilityActions: [{ name: 'activate' }], onAccessibilityAction: press, onAccessibilityTap: press };
}
