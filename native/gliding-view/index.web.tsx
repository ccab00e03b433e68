import { View } from 'react-native';
import type { GlidingViewComponent } from './api';

export const GlidingView: GlidingViewComponent = ({ style, y, glideMs, children }) => {
  const glide = {
    transitionProperty: 'transform',
    transitionDuration: `${glideMs}ms`,
    transitionTimingFunction: 'cubic-bezier(0.65, 0, 0.35, 1)',
  };
  return (
    <View pointerEvents="none" aria-hidden style={[style, { transform: [{ translateY: y }] }, glide as object]}>
      {children}
    </View>
  );
};
