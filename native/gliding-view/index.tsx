import { useEffect, useState } from 'react';
import { Animated, Easing } from 'react-native';
import type { GlidingViewComponent } from './api';

export const GlidingView: GlidingViewComponent = ({ style, y, glideMs, children }) => {
  const [place] = useState(() => new Animated.Value(y));
  useEffect(() => {
    const easing = Easing.inOut(Easing.cubic);
    const glide = Animated.timing(place, { toValue: y, duration: glideMs, easing, useNativeDriver: true });
    glide.start();
    return () => glide.stop();
  }, [place, y, glideMs]);
  return (
    <Animated.View
      pointerEvents="none"
      aria-hidden
      importantForAccessibility="no-hide-descendants"
      style={[style, { transform: [{ translateY: place }] }]}
    >
      {children}
    </Animated.View>
  );
};
