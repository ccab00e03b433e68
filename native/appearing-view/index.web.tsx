import { View } from 'react-native';
import type { AppearingViewComponent } from './api';

export const AppearingView: AppearingViewComponent = ({ style, durationMs, rise = 0, children }) => {
  const appearance = {
    animationKeyframes: {
      from: { opacity: 0, transform: [{ translateY: rise }] },
      to: { opacity: 1, transform: [{ translateY: 0 }] },
    },
    animationDuration: `${durationMs}ms`,
    animationTimingFunction: 'cubic-bezier(0.33, 1, 0.68, 1)',
  };
  return <View style={[style, appearance as object]}>{children}</View>;
};
