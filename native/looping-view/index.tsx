import { useEffect, useState } from 'react';
import { Animated, Easing } from 'react-native';
import type { LoopingViewComponent, Track } from './api';

export const LoopingView: LoopingViewComponent = ({ style, clock, opacity, scale, moves, children }) => {
  const { loopMs, delayMs = 0, loops = -1, slows = false, stillAt } = clock;
  const [time] = useState(() => new Animated.Value(stillAt ?? 0));
  useEffect(() => {
    time.setValue(stillAt ?? 0);
    if (stillAt !== null) return;
    const easing = slows ? Easing.out(Easing.quad) : Easing.linear;
    const loop = Animated.loop(
      Animated.timing(time, { toValue: 1, duration: loopMs, easing, useNativeDriver: true, isInteraction: false }),
      { iterations: loops },
    );
    const start = setTimeout(() => loop.start(), delayMs);
    return () => {
      clearTimeout(start);
      loop.stop();
    };
  }, [time, loopMs, delayMs, loops, slows, stillAt]);

  const along = (track: Track) =>
    time.interpolate({ inputRange: track.map(([at]) => at), outputRange: track.map(([, value]) => value) });
  const transform = [
    ...(moves ? [moves.to === 'down' ? { translateY: along(moves.by) } : { translateX: along(moves.by) }] : []),
    ...(scale ? [{ scale: along(scale) }] : []),
  ];
  return (
    <Animated.View pointerEvents="none" style={[style, opacity && { opacity: along(opacity) }, { transform }]}>
      {children}
    </Animated.View>
  );
};
