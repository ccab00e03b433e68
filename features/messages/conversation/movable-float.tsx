import { type ReactNode, useEffect, useRef, useState } from 'react';
import { type LayoutChangeEvent, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { saveState, stateFile } from '../../../foundation/state/state-file';
import {
  Animated,
  Gesture,
  GestureDetector,
  GestureHandlerRootView,
  scheduleOnRN,
  useAnimatedStyle,
  useSharedValue,
} from '../../../native/gestures';
import { pointer } from '../../../native/pointer';
import { makeStyles } from '../../../ui';
import {
  clampFloat,
  type FloatArea,
  type FloatPosition,
  floatOnLeft,
  floatOnTop,
  movedFloat,
  parseFloatPosition,
} from './float-position';

/** How long a finger rests on the button before it can be moved; a shorter touch presses it. */
const MOVE_HOLD_MS = 200;
const LIFTED_SCALE = 1.15;
const NOTE_GAP = 8;
/** Stands in for the area's edges until it has been laid out. */
const ANYWHERE = 10_000;

interface MovableFloatProps {
  /** Where its place is kept between visits. */
  readonly file: string;
  /** Null until it has been laid out. */
  readonly area: FloatArea | null;
  readonly size: number;
  readonly home: FloatPosition;
  readonly gutter: number;
  readonly onLift?: () => void;
  /** Told where the button is drawn, whenever that changes. */
  readonly onPlaced?: (position: FloatPosition) => void;
  readonly button: (lifted: boolean) => ReactNode;
  /** A note beside the button, on the side that has room for it. */
  readonly children?: ReactNode;
}

/** A button that floats over a screen, and that the user lays where it is in nobody's way. */
export function MovableFloat({
  file,
  area,
  size,
  home,
  gutter,
  onLift,
  onPlaced,
  button,
  children,
}: MovableFloatProps) {
  const styles = useStyles();
  const [position, setPosition] = useState(() => savedPosition(file) ?? home);
  const [lifted, setLifted] = useState(false);
  // What is kept is where the user laid it: an area that shrinks for the keyboard gives it back its place afterwards.
  const { right, bottom } = area ? clampFloat(position, area, size, gutter) : position;

  const reportPlace = useRef(onPlaced);
  reportPlace.current = onPlaced;
  const drawnRight = useSharedValue(right);
  const drawnBottom = useSharedValue(bottom);
  const scale = useSharedValue(1);
  useEffect(() => {
    drawnRight.value = right;
    drawnBottom.value = bottom;
    reportPlace.current?.({ right, bottom });
  }, [right, bottom, drawnRight, drawnBottom]);

  function lift() {
    setLifted(true);
    onLift?.();
  }

  function drop(dropped: FloatPosition) {
    pointer.ignoreClickNow();
    setLifted(false);
    setPosition(dropped);
    saveState(file, dropped);
  }

  const bounds = area ?? { width: 2 * ANYWHERE, height: 2 * ANYWHERE };
  const nearest = area ? gutter : -ANYWHERE;
  const move = Gesture.Pan()
    .activateAfterLongPress(MOVE_HOLD_MS)
    .onStart(() => {
      scale.value = LIFTED_SCALE;
      scheduleOnRN(lift);
    })
    .onUpdate(({ translationX, translationY }) => {
      const place = clampFloat(movedFloat({ right, bottom }, translationX, translationY), bounds, size, nearest);
      drawnRight.value = place.right;
      drawnBottom.value = place.bottom;
    })
    .onFinalize(() => {
      if (scale.value === 1) return;
      scale.value = 1;
      scheduleOnRN(drop, { right: drawnRight.value, bottom: drawnBottom.value });
    });

  const place = useAnimatedStyle(
    () => ({
      transform: [{ translateX: -drawnRight.value }, { translateY: -drawnBottom.value }, { scale: scale.value }],
    }),
    [drawnRight, drawnBottom, scale],
  );
  return (
    <View style={styles.layer}>
      {children && !lifted && (
        <View style={[styles.note, notePlace({ right, bottom }, area, size, gutter)]}>{children}</View>
      )}
      <GestureDetector gesture={move}>
        <Animated.View style={[styles.button, { width: size, height: size }, place]}>{button(lifted)}</Animated.View>
      </GestureDetector>
    </View>
  );
}

interface MovableFloatAreaProps {
  readonly style?: StyleProp<ViewStyle>;
  readonly onLayout?: (event: LayoutChangeEvent) => void;
  readonly children?: ReactNode;
}

/** Holds a floating button and what it floats over. */
export function MovableFloatArea(props: MovableFloatAreaProps) {
  return <GestureHandlerRootView {...props} />;
}

function savedPosition(file: string): FloatPosition | null {
  try {
    return parseFloatPosition(stateFile(file).textSync());
  } catch {
    return null;
  }
}

function notePlace({ right, bottom }: FloatPosition, area: FloatArea | null, size: number, gutter: number): ViewStyle {
  const after = area && floatOnLeft({ right, bottom }, area, size);
  const below = area && floatOnTop({ right, bottom }, area, size);
  return {
    ...(after
      ? { left: area.width - right + NOTE_GAP, right: gutter, flexDirection: 'row' }
      : { left: gutter, right: right + size + NOTE_GAP, flexDirection: 'row-reverse' }),
    ...(below ? { top: area.height - bottom - size } : { bottom }),
  };
}

const useStyles = makeStyles(() => ({
  layer: { ...StyleSheet.absoluteFill, pointerEvents: 'box-none' },
  note: { position: 'absolute', pointerEvents: 'box-none' },
  button: { position: 'absolute', right: 0, bottom: 0 },
}));
