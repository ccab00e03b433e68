/*
 * Runs one value from 0 to 1 after mounting and derives the whole look from it, with the native
 * driver moving it.
 */
import { useEffect, useState } from 'react';
import { Animated, Easing } from 'react-native';
import { type AppearingViewComponent, SPRING } from './api';

export const AppearingView: AppearingViewComponent = ({ style, durationMs, rise = 0, springs = false, children }) => {
  // Made once and kept across renders; a new value at a render would not be the one that the
  // animation moves.
  const [shown] = useState(() => new Animated.Value(0));
  // biome-ignore lint/correctness/useExhaustiveDependencies: it appears once, as it was asked when it was added
  useEffect(() => {
    const easing = springs ? Easing.bezier(...SPRING) : Easing.out(Easing.cubic);
    const appearance = Animated.timing(shown, { toValue: 1, duration: durationMs, easing, useNativeDriver: true });
    appearance.start();
    return () => appearance.stop();
  }, []);
  // With a rise of 20, a value of 0.25 puts the view 15 below its place.
  const translateY = shown.interpolate({ inputRange: [0, 1], outputRange: [rise, 0] });
  const look = springs ? { transform: [{ scale: shown }] } : { opacity: shown, transform: [{ translateY }] };
  return <Animated.View style={[style, look]}>{children}</Animated.View>;
};
