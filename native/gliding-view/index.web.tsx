/*
 * Shifts its children by a transform and leaves the gliding to a CSS transition of the browser.
 */
import { View } from 'react-native';
import { type GlidingViewComponent, SLOW_AT_BOTH_ENDS } from './api';

export const GlidingView: GlidingViewComponent = ({
  style,
  x = 0,
  y = 0,
  glideMs,
  curve = SLOW_AT_BOTH_ENDS,
  children,
}) => {
  // CSS wants a unit and commas: the default curve becomes cubic-bezier(0.65,0,0.35,1).
  const glide = {
    transitionProperty: 'transform',
    transitionDuration: `${glideMs}ms`,
    transitionTimingFunction: `cubic-bezier(${curve})`,
  };
  return (
    <View
      pointerEvents="none"
      aria-hidden
      style={[style, { transform: [{ translateX: x }, { translateY: y }] }, glide as object]}
    >
      {children}
    </View>
  );
};
