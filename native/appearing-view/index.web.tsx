import { View } from 'react-native';
import { usePageAnimation } from '../page-animation';
import type { AppearingViewComponent } from './api';

export const AppearingView: AppearingViewComponent = ({ style, durationMs, rise = 0, children }) => {
  const view = usePageAnimation((element) => [
    element.animate(
      [
        { opacity: 0, translate: `0 ${rise}px` },
        { opacity: 1, translate: '0' },
      ],
      { duration: durationMs, easing: 'cubic-bezier(0.33, 1, 0.68, 1)' },
    ),
  ]);
  return (
    <View ref={view} style={style}>
      {children}
    </View>
  );
};
