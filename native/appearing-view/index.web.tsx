/*
 * Has the browser animate the element itself, so the rendered view carries only its own style.
 */
import { View } from 'react-native';
import { usePageAnimation } from '../page-animation';
import { type AppearingViewComponent, SPRING } from './api';

export const AppearingView: AppearingViewComponent = ({ style, durationMs, rise = 0, springs = false, children }) => {
  // No fill is set, so the element falls back to its own style at the end. In the template,
  // SPRING's numbers join with commas, as `cubic-bezier(0.33,1.37,0.67,1)`.
  const view = usePageAnimation((element) => [
    springs
      ? element.animate({ scale: [0, 1] }, { duration: durationMs, easing: `cubic-bezier(${SPRING})` })
      : element.animate(
          { opacity: [0, 1], translate: [`0 ${rise}px`, '0'] },
          { duration: durationMs, easing: 'cubic-bezier(0.33, 1, 0.68, 1)' },
        ),
  ]);
  return (
    <View ref={view} style={style}>
      {children}
    </View>
  );
};
