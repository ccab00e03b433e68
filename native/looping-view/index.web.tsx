/*
 * Plays the same tracks in a browser with the Web Animations API. Each given track becomes
 * keyframes for one CSS property, and all of them get the same timing, which keeps them in step.
 */
import { View } from 'react-native';
import { usePageAnimation } from '../page-animation';
import type { LoopingViewComponent, Pace, Track } from './api';

const PACES: Readonly<Record<Pace, string>> = {
  slowing: 'cubic-bezier(0.5, 1, 0.89, 1)',
  quickening: 'cubic-bezier(0.11, 0, 0.5, 0)',
};

export const LoopingView: LoopingViewComponent = ({ style, clock, opacity, scale, moves, children }) => {
  function animate(element: HTMLElement): readonly Animation[] {
    const { loopMs, delayMs = 0, loops = Number.POSITIVE_INFINITY, slows = false, stillAt } = clock;
    // Scale and translate are CSS properties of their own, so neither animation overwrites the
    // other as two on transform would.
    const parts = [
      ...(opacity ? [keyframes('opacity', opacity, String)] : []),
      ...(scale ? [keyframes('scale', scale, String)] : []),
      ...(moves ? [keyframes('translate', moves.by, (by) => (moves.to === 'down' ? `0 ${by}px` : `${by}px`))] : []),
    ];
    return parts.map((part) => {
      const animation = element.animate(part, {
        duration: loopMs,
        delay: delayMs,
        iterations: loops,
        easing: slows ? PACES.slowing : 'linear',
        fill: 'both',
      });
      if (stillAt !== null) {
        animation.pause();
        // An animation's time includes its delay: with a delay of 200, a loop of 1000 and stillAt
        // 0.5, it is held at 700.
        animation.currentTime = delayMs + stillAt * loopMs;
      }
      return animation;
    });
  }

  // As text, equal clocks and tracks compare equal even when a render made new objects.
  const view = usePageAnimation(animate, JSON.stringify([clock, opacity, scale, moves]));
  return (
    <View ref={view} pointerEvents="none" style={style}>
      {children}
    </View>
  );
};

function keyframes(property: string, track: Track, css: (value: number) => string): PropertyIndexedKeyframes {
  return {
    [property]: track.map(([, value]) => css(value)),
    offset: track.map(([at]) => at),
    easing: track.map(([, , pace]) => (pace ? PACES[pace] : 'linear')),
  };
}
