/*
 * Gives a browser the gesture and animation API with pointer events and React state. A detector
 * hands the terms of its gestures to one Touch, which calls their handlers. Setting a shared value
 * calls its watchers, and these redraw the components that useFollowed has tied to it. glide
 * changes such a value frame by frame until it arrives or something else writes it.
 */
import {
  type ComponentProps,
  cloneElement,
  createElement,
  type ReactElement,
  useEffect,
  useLayoutEffect,
  useReducer,
  useState,
} from 'react';
import { Image, StyleSheet, View, type ViewProps, type ViewStyle } from 'react-native';
import type { GestureKit, SharedValue } from './api';
import { PageGesture, together } from './page-gesture';
import { SLOP, Touch } from './touch';

export const Gesture: GestureKit['Gesture'] = {
  Pan: () => new PageGesture({ fingers: 1, minDistance: SLOP }),
  Pinch: () => new PageGesture({ fingers: 2, minDistance: 0 }),
  // No distance reaches infinity, so moving never starts a tap; it is judged when the finger
  // lifts.
  Tap: () => new PageGesture({ fingers: 1, minDistance: Number.POSITIVE_INFINITY, numberOfTaps: 1 }),
  Simultaneous: together,
  Race: together,
  Exclusive: together,
};

export const GestureDetector: GestureKit['GestureDetector'] = ({ gesture, children }) => {
  const [touch] = useState(() => new Touch());
  // Set at each render, so the next finger down meets the latest handlers. Gestures that already
  // follow a touch keep the terms they joined with.
  touch.gestures = (gesture.toGestureArray() as PageGesture[]).map(({ terms }) => terms);
  // When the view goes, running gestures end without success and the listeners on the window are
  // removed.
  useEffect(() => touch.cancel, [touch]);
  const view = children as ReactElement<ViewProps>;
  return cloneElement(view, {
    style: [view.props.style, styles.touched],
    ...({ onPointerDown: touch.down } as object),
  });
};

export const GestureHandlerRootView: GestureKit['GestureHandlerRootView'] = View;

class PageValue<Value> implements SharedValue<Value> {
  readonly watchers = new Set<() => void>();
  private current: Value;

  constructor(initial: Value) {
    this.current = initial;
  }

  get value(): Value {
    return this.current;
  }

  set value(next: Value) {
    this.current = next;
    for (const onChange of this.watchers) onChange();
  }
}

export const useSharedValue: GestureKit['useSharedValue'] = (initial) => useState(() => new PageValue(initial))[0];

/** Draws a component anew whenever one of the values changes that it depends on. */
function useFollowed<Drawn>(update: () => Drawn, dependencies: readonly unknown[]): Drawn {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  // Without a dependency list this runs after each render, so a value that was swapped for another
  // is no longer watched.
  useLayoutEffect(() => {
    const values = dependencies.filter((one) => one instanceof PageValue);
    for (const { watchers } of values) watchers.add(redraw);
    return () => {
      for (const { watchers } of values) watchers.delete(redraw);
    };
  });
  return update();
}

export const useAnimatedStyle: GestureKit['useAnimatedStyle'] = useFollowed;
export const useAnimatedProps: GestureKit['useAnimatedProps'] = useFollowed;

export const Animated: GestureKit['Animated'] = {
  View,
  Image,
  createAnimatedComponent: (component) => {
    type Props = ComponentProps<typeof component>;
    // animatedProps come last and win over plain props of the same name.
    return ({ animatedProps, ...props }) => createElement(component, { ...(props as Props), ...animatedProps });
  },
};

const glides = new WeakMap<SharedValue<number>, number>();

export const glide: GestureKit['glide'] = (shared, target, glideMs) => {
  const from = shared.value;
  const began = performance.now();
  let last = from;
  const step = (now: number) => {
    // A finger has taken it.
    if (shared.value !== last) return;
    // A frame's time can lie before began, hence the upper bound. From 100 to 0 in 200 ms, rest is
    // 0.5 after 100 ms, and the value 100 * 0.125 = 12.5.
    const rest = Math.min(1, Math.max(0, 1 - (now - began) / glideMs));
    last = target + (from - target) * rest ** 3;
    shared.value = last;
    if (rest > 0) glides.set(shared, requestAnimationFrame(step));
  };
  // An older glide would write first in the next frame, and the new one would take that for a
  // finger and stop.
  cancelAnimationFrame(glides.get(shared) ?? 0);
  glides.set(shared, requestAnimationFrame(step));
};

export const scheduleOnRN: GestureKit['scheduleOnRN'] = (call, ...args) => call(...args);

const styles = StyleSheet.create({
  // The browser neither scrolls, nor selects text, nor offers a picture's menu to a finger that rests.
  touched: { userSelect: 'none', touchAction: 'none', WebkitTouchCallout: 'none' } as ViewStyle,
});
