/*
 * Fades a view from opaque to transparent once, with an animation started on mount and stopped on
 * unmount.
 */
import { useEffect, useState } from 'react';
import { Animated } from 'react-native';
import type { FadingViewComponent } from './api';

export const FadingView: FadingViewComponent = ({ style, holdMs, fadeMs, children }) => {
  // Kept in state so that a later render doesn't start again from full opacity.
  const [opacity] = useState(() => new Animated.Value(1));
  // biome-ignore lint/correctness/useExhaustiveDependencies: it fades once, as it was asked when it appeared
  useEffect(() => {
    const fade = Animated.timing(opacity, { toValue: 0, delay: holdMs, duration: fadeMs, useNativeDriver: true });
    fade.start();
    return () => fade.stop();
  }, []);
  return (
    <Animated.View pointerEvents="none" aria-hidden style={[style, { opacity }]}>
      {children}
    </Animated.View>
  );
};
