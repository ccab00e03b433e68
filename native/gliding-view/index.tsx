/*
 * Shifts its children by a transform, which leaves the layout alone, and has Reanimated run a
 * transition whenever x or y changes.
 */
import Animated, { cubicBezier } from 'react-native-reanimated';
import { type GlidingViewComponent, SLOW_AT_BOTH_ENDS } from './api';

export const GlidingView: GlidingViewComponent = ({
  style,
  x = 0,
  y = 0,
  glideMs,
  curve = SLOW_AT_BOTH_ENDS,
  children,
}) => {
  const glide = {
    transitionProperty: 'transform',
    transitionDuration: glideMs,
    transitionTimingFunction: cubicBezier(...curve),
  } as const;
  // This transform comes after the caller's style and replaces one given there.
  return (
    <Animated.View
      pointerEvents="none"
      aria-hidden
      style={[style, { transform: [{ translateX: x }, { translateY: y }] }, glide]}
    >
      {children}
    </Animated.View>
  );
};
