/*
 * Shows a picture that can be enlarged and moved by pinch, drag, double tap or wheel. The gestures
 * write one scale and two offsets, counted from the middle of the view, and the animated style
 * turns these into a transform. Pinch and drag may pass the limits while they last, and settle
 * brings the picture back when they end; double tap and wheel compute a target within the limits
 * at once. The gestures run simultaneously, so flags in shared values keep them from undoing each
 * other's work.
 */
import { useEffect, useState } from 'react';
import { Image, type LayoutChangeEvent, StyleSheet } from 'react-native';
import {
  Animated,
  Gesture,
  GestureDetector,
  GestureHandlerRootView,
  glide,
  useAnimatedStyle,
  useSharedValue,
} from '../../native/gestures';
import type { SharedValue } from '../../native/gestures/api';
import { pointer } from '../../native/pointer';
import { useMotion } from '../motion';
import {
  anchoredOffset,
  clampOffset,
  containedSize,
  DOUBLE_TAP_SCALE,
  MAX_SCALE,
  PINCH_MAX,
  PINCH_MIN,
  panLimit,
  rubberBand,
  type Size,
} from './zoom-math';

const SETTLE_MS = 180;
/** A double tap above this scale zooms out again. */
const ZOOMED_IN = 1.01;

interface ZoomableImageProps {
  readonly uri: string;
  /** The picture's own size, null until it is known. */
  readonly size: Size | null;
  readonly label: string;
  /** The picture can't be shown. */
  readonly onError?: () => void;
}

/** A picture fitted whole, which fingers, a mouse or a touchpad enlarge and move. It fills its parent. */
export function ZoomableImage({ uri, size, label, onError }: ZoomableImageProps) {
  const motion = useMotion();
  // The layout is held twice: as state, so that the effect below runs again when it changes, and
  // as the shared `frame`, which the gestures read.
  const [laidOut, setLaidOut] = useState<Size>({ width: 0, height: 0 });
  const scale = useSharedValue(1);
  const x = useSharedValue(0);
  const y = useSharedValue(0);
  const frame = useSharedValue<Size>({ width: 0, height: 0 });
  const drawn = useSharedValue<Size>({ width: 0, height: 0 });
  // Where the pinch began. Each update is computed from here and not from the update before, so
  // errors don't add up.
  const pinchStart = useSharedValue({ scale: 1, x: 0, y: 0, fx: 0, fy: 0 });
  const panStart = useSharedValue({ x: 0, y: 0 });
  const pinching = useSharedValue(false);
  // Set when a pinch ends, so that a drag still going on takes a new starting point.
  const panRestart = useSharedValue(false);
  /** Two quick drags are no double tap. */
  const hasMoved = useSharedValue(false);

  // The size may become known only after the layout. Until there is a layout, a fit into a width
  // of 0 would be useless.
  useEffect(() => {
    if (laidOut.width > 0) drawn.value = containedSize(size, laidOut);
  }, [size, laidOut, drawn]);

  function layOut({ nativeEvent }: LayoutChangeEvent) {
    const { width, height } = nativeEvent.layout;
    setLaidOut({ width, height });
    frame.value = { width, height };
    drawn.value = containedSize(size, { width, height });
    // Offsets that fitted the old frame may lie outside the new one, so each layout starts again
    // unzoomed and centred.
    scale.value = 1;
    x.value = 0;
    y.value = 0;
  }

  function move(value: SharedValue<number>, target: number) {
    'worklet';
    if (motion) glide(value, target, SETTLE_MS);
    else value.value = target;
  }

  /** Brings the picture back within its limits, shrinking or growing it about the middle of the view. */
  function settle() {
    'worklet';
    const settled = Math.min(MAX_SCALE, Math.max(1, scale.value));
    const limit = panLimit(drawn.value, frame.value, settled);
    // The offsets shrink or grow with the scale, which keeps the middle of the view in place: from
    // 6.25 to 5 the ratio is 0.8, and an offset of 300 becomes 240 before it is clamped. The ratio
    // is taken before the scale moves, because without motion `move` writes the new value at once.
    const ratio = settled / scale.value;
    move(scale, settled);
    move(x, clampOffset(x.value * ratio, limit.x));
    move(y, clampOffset(y.value * ratio, limit.y));
  }

  /** Gestures count from the corner of the view, everything else from its middle. */
  function fromCentre(at: { readonly x: number; readonly y: number }) {
    'worklet';
    // In a view 400 wide, a touch at 300 becomes 100, and one at 50 becomes -150.
    return { x: at.x - frame.value.width / 2, y: at.y - frame.value.height / 2 };
  }

  const pinch = Gesture.Pinch()
    .onStart(({ focalX, focalY }) => {
      pinching.value = true;
      const focal = fromCentre({ x: focalX, y: focalY });
      pinchStart.value = { scale: scale.value, x: x.value, y: y.value, fx: focal.x, fy: focal.y };
    })
    .onUpdate((event) => {
      const start = pinchStart.value;
      const focal = fromCentre({ x: event.focalX, y: event.focalY });
      // The offsets below use the bounded scale, not the raw one. Otherwise the picture would
      // slide on while its size stands still: 2 times 4 is 8, but counts as 6.25.
      const next = Math.min(PINCH_MAX, Math.max(PINCH_MIN, start.scale * event.scale));
      x.value = anchoredOffset(start.x, start.scale, start.fx, next, focal.x);
      y.value = anchoredOffset(start.y, start.scale, start.fy, next, focal.y);
      scale.value = next;
    })
    .onEnd(() => {
      pinching.value = false;
      panRestart.value = true;
      settle();
    });

  const drag = Gesture.Pan()
    .averageTouches(true)
    .onStart(() => {
      panStart.value = { x: x.value, y: y.value };
      hasMoved.value = true;
    })
    .onUpdate(({ translationX, translationY }) => {
      // The pinch already follows the fingers as they move along, so a drag would move the picture
      // twice.
      if (pinching.value) return;
      if (panRestart.value) {
        // The translation has gone on counting during the pinch. With the picture at 50 and a
        // translation of 120 the start becomes -70, so the drag goes on from 50 without a jump.
        panStart.value = { x: x.value - translationX, y: y.value - translationY };
        panRestart.value = false;
      }
      // At its fitted size the picture doesn't follow a drag.
      if (scale.value <= 1) return;
      const limit = panLimit(drawn.value, frame.value, scale.value);
      x.value = rubberBand(panStart.value.x + translationX, limit.x);
      y.value = rubberBand(panStart.value.y + translationY, limit.y);
    })
    .onEnd(() => {
      panRestart.value = false;
      // While a pinch goes on, its own end settles the picture.
      if (!pinching.value) settle();
    });

  const doubleTap = Gesture.Tap()
    .numberOfTaps(2)
    .onBegin(() => {
      hasMoved.value = false;
    })
    .onEnd((event) => {
      if (hasMoved.value) return;
      if (scale.value > ZOOMED_IN) {
        move(scale, 1);
        move(x, 0);
        move(y, 0);
        return;
      }
      const tap = fromCentre(event);
      const limit = panLimit(drawn.value, frame.value, DOUBLE_TAP_SCALE);
      // The tapped point is both start and end, so only the scale changes about it: from scale 1
      // and offset 0, a tap at 100 gives 100 - 2.5 × 100 = -150.
      const offset = (from: number, at: number) => anchoredOffset(from, scale.value, at, DOUBLE_TAP_SCALE, at);
      move(x, clampOffset(offset(x.value, tap.x), limit.x));
      move(y, clampOffset(offset(y.value, tap.y), limit.y));
      // The scale moves last, since `offset` reads the old one.
      move(scale, DOUBLE_TAP_SCALE);
    });

  /** A wheel turns the picture larger and smaller about the mouse, always within its limits. */
  function wheel(factor: number, at: { readonly x: number; readonly y: number }) {
    const focal = fromCentre(at);
    // From 4, a factor of 1.5 would give 6 and stops at 5. Here too the scale is written last, as
    // both offsets need the old one.
    const next = Math.min(MAX_SCALE, Math.max(1, scale.value * factor));
    const limit = panLimit(drawn.value, frame.value, next);
    x.value = clampOffset(anchoredOffset(x.value, scale.value, focal.x, next, focal.x), limit.x);
    y.value = clampOffset(anchoredOffset(y.value, scale.value, focal.y, next, focal.y), limit.y);
    scale.value = next;
  }

  // Moving comes before scaling in the list, so the offsets are points of the view and aren't
  // multiplied by the scale.
  const transform = useAnimatedStyle(
    () => ({ transform: [{ translateX: x.value }, { translateY: y.value }, { scale: scale.value }] }),
    [x, y, scale],
  );

  // The gestures are attached to an outer layer that never moves; the transform is on the one
  // inside it. Touch positions therefore stay in the view's own coordinates however far the
  // picture is enlarged.
  return (
    <GestureHandlerRootView style={styles.view} onLayout={layOut} {...pointer.wheelProps(wheel)}>
      <GestureDetector gesture={Gesture.Simultaneous(pinch, drag, doubleTap)}>
        <Animated.View collapsable={false} style={styles.layer}>
          <Animated.View style={[styles.layer, transform]}>
            <Image
              source={{ uri }}
              resizeMode="contain"
              accessible
              role="img"
              aria-label={label}
              onError={onError}
              style={styles.layer}
            />
          </Animated.View>
        </Animated.View>
      </GestureDetector>
    </GestureHandlerRootView>
  );
}

const styles = StyleSheet.create({
  view: { flex: 1, overflow: 'hidden' },
  layer: StyleSheet.absoluteFill,
});
