/*
 * Fades a view once through the browser's own element animation.
 */
import { View } from 'react-native';
import { usePageAnimation } from '../page-animation';
import type { FadingViewComponent } from './api';

export const FadingView: FadingViewComponent = ({ style, holdMs, fadeMs, children }) => {
  // Filling forwards holds opacity 0 after the end; otherwise the view would show again.
  const view = usePageAnimation((element) => [
    element.animate([{ opacity: 1 }, { opacity: 0 }], { delay: holdMs, duration: fadeMs, fill: 'forwards' }),
  ]);
  return (
    <View ref={view} pointerEvents="none" aria-hidden style={style}>
      {children}
    </View>
  );
};
