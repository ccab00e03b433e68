import type { ComponentType, ReactNode } from 'react';
import type { ImageProps, ImageStyle, ViewProps, ViewStyle } from 'react-native';

/**
 * Gestures, and the views that follow them. The names are those of the phones' libraries, by which the builder finds what
 * has to run on the interface thread. These libraries are large, and a page loads whatever its screens are made of before
 * it shows the first one, so it has a small way of its own.
 */
export interface GestureKit {
  readonly Gesture: {
    Pan(): PanGesture;
    Pinch(): PinchGesture;
    Tap(): TapGesture;
    Simultaneous(...gestures: AnyGesture[]): AnyGesture;
    /** The first that begins ends the others. */
    Race(...gestures: AnyGesture[]): AnyGesture;
    /** Each waits until those before it have failed. */
    Exclusive(...gestures: AnyGesture[]): AnyGesture;
  };
  GestureDetector(props: { readonly gesture: AnyGesture; readonly children?: ReactNode }): ReactNode;
  /** Stands around all views with gestures. */
  readonly GestureHandlerRootView: ComponentType<ViewProps>;

  useSharedValue<Value>(initial: Value): SharedValue<Value>;
  useAnimatedStyle<Style extends ViewStyle | ImageStyle>(update: () => Style, dependencies: unknown[]): Style;
  useAnimatedProps<Props extends object>(update: () => Partial<Props>, dependencies: unknown[]): Partial<Props>;
  /** The only views that take animated styles and properties. */
  readonly Animated: {
    readonly View: ComponentType<ViewProps>;
    readonly Image: ComponentType<ImageProps>;
    createAnimatedComponent<Props extends object>(
      component: ComponentType<Props>,
    ): ComponentType<Props & { readonly animatedProps: Partial<Props> }>;
  };
  /** Lets a value glide to a new one, slowly at the end of the way. */
  glide(value: SharedValue<number>, target: number, glideMs: number): void;
  /** Calls from the interface thread what it doesn't have. */
  scheduleOnRN<Args extends unknown[]>(call: (...args: Args) => void, ...args: Args): void;
}

/** What a gesture changes while it goes on. */
export interface SharedValue<Value> {
  value: Value;
}

interface Point {
  readonly x: number;
  readonly y: number;
}

export interface PanEvent extends Point {
  readonly translationX: number;
  readonly translationY: number;
}

export interface PinchEvent {
  readonly focalX: number;
  readonly focalY: number;
  readonly scale: number;
}

/** One gesture, or several. */
export interface AnyGesture {
  toGestureArray(): unknown[];
}

interface GestureOf<Event> extends AnyGesture {
  runOnJS(onJS: boolean): this;
  /** A finger touches. */
  onBegin(react: (event: Event) => void): this;
  /** It does what the gesture is about. */
  onStart(react: (event: Event) => void): this;
  /** Only after `onStart`. */
  onEnd(react: (event: Event, success: boolean) => void): this;
  /** After every `onBegin`. */
  onFinalize(react: (event: Event, success: boolean) => void): this;
}

interface MovingGestureOf<Event> extends GestureOf<Event> {
  onUpdate(react: (event: Event) => void): this;
}

export interface PanGesture extends MovingGestureOf<PanEvent> {
  minDistance(distance: number): this;
  maxPointers(fingers: number): this;
  averageTouches(average: boolean): this;
  activateAfterLongPress(holdMs: number): this;
}

export type PinchGesture = MovingGestureOf<PinchEvent>;

export interface TapGesture extends GestureOf<Point> {
  numberOfTaps(taps: number): this;
  maxDuration(ms: number): this;
  maxDistance(distance: number): this;
  onTouchesDown(react: (event: { readonly numberOfTouches: number }) => void): this;
}
