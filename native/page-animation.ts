import { type RefObject, useLayoutEffect, useRef } from 'react';
import type { View } from 'react-native';

/**
 * Lets the browser animate a view, which goes on by itself however busy the script is. The UI kit knows keyframes only
 * in styles that are made while a module loads. The animation begins anew when the score changes, a text that says all
 * that it is made of.
 */
export function usePageAnimation(
  animate: (element: HTMLElement) => readonly Animation[],
  score = '',
): RefObject<View | null> {
  const view = useRef<View>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the score stands for what the function has taken in
  useLayoutEffect(() => {
    const animations = animate(view.current as unknown as HTMLElement);
    return () => {
      for (const animation of animations) animation.cancel();
    };
  }, [score]);
  return view;
}
