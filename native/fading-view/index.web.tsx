import { View } from 'react-native';
import type { FadingViewComponent } from './api';

export const FadingView: FadingViewComponent = ({ style, holdMs, fadeMs }) => {
  const fade = {
    animationKeyframes: { from: { opacity: 1 }, to: { opacity: 0 } },
    animationDelay: `${holdMs}ms`,
    animationDuration: `${fadeMs}ms`,
    animationFillMode: 'forwards',
  };
  return <View pointerEvents="none" style={[style, fade as object]} />;
};
