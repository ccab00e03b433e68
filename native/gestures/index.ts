/*
 * Passes the phones' gesture and animation libraries on under the types of `GestureKit`. Only
 * `glide` has code of its own; the rest are the libraries' functions and components themselves.
 */
import * as Handler from 'react-native-gesture-handler';
import * as Reanimated from 'react-native-reanimated';
import { Easing, withTiming } from 'react-native-reanimated';
import * as Worklets from 'react-native-worklets';
import type { GestureKit } from './api';

export const Gesture: GestureKit['Gesture'] = Handler.Gesture;
export const GestureDetector: GestureKit['GestureDetector'] = Handler.GestureDetector;
export const GestureHandlerRootView: GestureKit['GestureHandlerRootView'] = Handler.GestureHandlerRootView;

export const useSharedValue: GestureKit['useSharedValue'] = Reanimated.useSharedValue;
// In place of the style it answers a handle, which means something to animated views alone.
export const useAnimatedStyle = Reanimated.useAnimatedStyle as unknown as GestureKit['useAnimatedStyle'];
export const useAnimatedProps: GestureKit['useAnimatedProps'] = Reanimated.useAnimatedProps;
export const Animated: GestureKit['Animated'] = Reanimated.default;

export const glide: GestureKit['glide'] = (shared, target, glideMs) => {
  'worklet';
  // Assigning the animation starts it from where the value is now. It slows towards the end: on a
  // way from 0 to 100, half of `glideMs` already brings it to 87.5.
  shared.value = withTiming(target, { duration: glideMs, easing: Easing.out(Easing.cubic) });
};

export const scheduleOnRN: GestureKit['scheduleOnRN'] = Worklets.scheduleOnRN;
