/*
 * Plays tracks with React Native's Animated on the native driver. One value runs from 0 to 1 per
 * loop, and opacity, scale and movement are all interpolated from it, so they cannot drift apart.
 * Curved stretches are first cut into straight ones.
 */
import { useEffect, useState } from 'react';
import { Animated, Easing } from 'react-native';
import type { LoopingViewComponent, Pace, Track } from './api';

const PACES: Readonly<Record<Pace, (share: number) => number>> = {
  slowing: Easing.out(Easing.quad),
  quickening: Easing.in(Easing.quad),
};
/**
 * The share 1 is missing because the next point of the track supplies it; with it, that moment
 * would be there twice.
 */
const PIECES = [0, 0.125, 0.25, 0.375, 0.5, 0.625, 0.75, 0.875];

export const LoopingView: LoopingViewComponent = ({ style, clock, opacity, scale, moves, children }) => {
  const { loopMs, delayMs = 0, loops = -1, slows = false, stillAt } = clock;
  const [time] = useState(() => new Animated.Value(stillAt ?? 0));
  useEffect(() => {
    // Set before the delay, so that the view waits in its first state.
    time.setValue(stillAt ?? 0);
    if (stillAt !== null) return;
    const easing = slows ? PACES.slowing : Easing.linear;
    const loop = Animated.loop(
      Animated.timing(time, { toValue: 1, duration: loopMs, easing, useNativeDriver: true, isInteraction: false }),
      { iterations: loops },
    );
    const start = setTimeout(() => loop.start(), delayMs);
    // Clearing the timer matters as much as stopping: a loop still waiting for its delay would
    // otherwise start after the view is gone.
    return () => {
      clearTimeout(start);
      loop.stop();
    };
  }, [time, loopMs, delayMs, loops, slows, stillAt]);

  function along(track: Track) {
    const line = straightened(track);
    return time.interpolate({ inputRange: line.map(([at]) => at), outputRange: line.map(([, value]) => value) });
  }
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

/** What animates without the script knows only straight lines, so that a curve becomes several. */
function straightened(track: Track): readonly Point[] {
  // From [0, 0, 'slowing'] to [1, 100], the share 0.5 gives [0.5, 75]. The last point has nothing
  // to head for, so its pace is ignored.
  return track.flatMap(([at, value, pace], index): Point[] => {
    const next = track[index + 1];
    if (!pace || !next) return [[at, value]];
    const [nextAt, nextValue] = next;
    return PIECES.map((share) => [at + share * (nextAt - at), value + PACES[pace](share) * (nextValue - value)]);
  });
}

type Point = readonly [at: number, value: number];
