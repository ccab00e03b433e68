/*
 * Provides the two controls on the corners of an active tile: a button that removes it, and a
 * handle that turns the way of a drag into one of the four tile shapes. Both sit on the side they
 * are given, one at the top and one at the bottom. The handle reports a start, then a shape for
 * each movement, then an end, and leaves it to the caller to compare, show and store them.
 */
import { useRef, useState } from 'react';
import { PanResponder, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { IconX, makeStyles, radius, Touchable, useTheme } from '../../ui';
import { draggedShape, type Side } from './board-layout';
import type { TileShape } from './placement';

const SIZE = 28;
/**
 * Extends the touch area on each side: 28 + 2 * 12 = 52 across.
 */
const SLOP = 12;
/** How far they stand out over the tile's corner. */
const OUT = -12;

interface RemoveButtonProps {
  /**
   * Also the name of the style property that places the control, so it has to stay 'left' or
   * 'right'.
   */
  readonly side: Side;
  /** What it removes. */
  readonly label: string;
  readonly onPress: () => void;
}

export function RemoveButton({ side, label, onPress }: RemoveButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  return (
    <Touchable
      role="button"
      aria-label={t('dashboard.arrange.remove', { label })}
      hitSlop={SLOP}
      scaleTo={0.9}
      onPress={onPress}
      style={[styles.control, styles.remove, { top: OUT, [side]: OUT }]}
    >
      <IconX size={14} color={colors.bg} />
    </Touchable>
  );
}

interface ResizeHandleProps {
  readonly shape: TileShape;
  readonly side: Side;
  readonly onStart: () => void;
  readonly onResize: (shape: TileShape) => void;
  readonly onEnd: () => void;
}

/** Dragged outwards, it makes the tile larger. Screen readers find the shapes among the tile's actions. */
export function ResizeHandle(props: ResizeHandleProps) {
  const styles = useStyles();
  // The responder is made once and has to survive the renders that its own resizing causes.
  // Through the ref it still calls the latest callbacks.
  const now = useRef(props);
  now.current = props;
  const [handlers] = useState(() => {
    // The shape and side at the moment of the grab. Movements are counted from there, while the
    // tile changes underneath. Suppose a small tile was pulled out by 30 and became wide: back at
    // 10 it is small again, but measured from 'wide' it would stay wide until -24.
    let start: Pick<ResizeHandleProps, 'shape' | 'side'> = props;
    return PanResponder.create({
      onStartShouldSetPanResponder: () => true,
      // The page must not take the touch over to scroll in the middle of resizing.
      onPanResponderTerminationRequest: () => false,
      onPanResponderGrant: () => {
        start = now.current;
        now.current.onStart();
      },
      onPanResponderMove: (_, { dx, dy }) =>
        now.current.onResize(draggedShape(start.shape, start.side, { x: dx, y: dy })),
      onPanResponderRelease: () => now.current.onEnd(),
      // A gesture that the system breaks off has to end as well, or the board would count as being
      // resized from then on and the page couldn't be scrolled.
      onPanResponderTerminate: () => now.current.onEnd(),
    }).panHandlers;
  });
  return (
    <View
      {...handlers}
      aria-hidden
      hitSlop={SLOP}
      style={[styles.control, styles.resize, { bottom: OUT, [props.side]: OUT }]}
    >
      <View pointerEvents="none" style={styles.dot} />
    </View>
  );
}

const useStyles = makeStyles(({ colors, shadowMd }) => ({
  control: {
    position: 'absolute',
    width: SIZE,
    height: SIZE,
    borderRadius: radius.pill,
    alignItems: 'center',
    justifyContent: 'center',
    ...shadowMd,
  },
  remove: { backgroundColor: colors.text },
  resize: { backgroundColor: colors.surfaceRaised, ...({ cursor: 'nwse-resize', touchAction: 'none' } as object) },
  dot: { width: 12, height: 12, borderRadius: radius.pill, backgroundColor: colors.brand500 },
}));
