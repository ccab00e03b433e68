import { useEffect, useState } from 'react';
import { Animated, Easing } from 'react-native';
import type { AppearingViewComponent } from './api';

export const AppearingView: AppearingViewComponent = ({ style, durationMs, rise = 0, children }) => {
  const [shown] = useState(() => new Animated.Value(0));
  // biome-ignore lint/correctness/useExhaustiveDependencies: it appears once, as it was asked when it was added
  useEffect(() => {
    const easing = Easing.out(Easing.cubic);
    const appearance = Animated.timing(shown, { toValue: 1, duration: durationMs, easing, useNativeDriver: true });
    appearance.start();
    return () => appearance.stop();
  }, []);
  const translateY = shown.interpolate({ inputRange: [0, 1], outputRange: [rise, 0] });
  return <Animated.View style={[style, { opacity: shown, transform: [{ translateY }] }]}>{children}</Animated.View>;
};
