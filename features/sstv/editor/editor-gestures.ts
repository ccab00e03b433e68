/*
 * Builds the gesture object that the picture listens to, a different one for each editor tool.
 * Callbacks marked to run on JS call the `PictureEditor` directly. The others work on shared
 * values (`crop`, `sketch`) so that the picture follows the finger, and hand the result to the
 * editor through `scheduleOnRN` when the gesture ends. Outside the move tool a long press runs
 * beside the tool's own gestures and raises `isHeld`; cropping, drawing and boxing read that flag
 * and keep still. They lower it again when the next touch begins, so it has to outlast the
 * release.
 */
import { useMemo } from 'react';
import { Gesture, scheduleOnRN, useSharedValue } from '../../../native/gestures';
import type { AnyGesture, SharedValue } from '../../../native/gestures/api';
import {
  clampCrop,
  DEFAULT_CROP,
  type Placed,
  placeIn,
  type Size,
  type SstvCrop,
} from '../../../native/picture-maker/crop';
import { hapticHold } from '../../../ui';
import { pointIn, pointOn } from './editor-frame';
import type { EditorTool, PictureEditor } from './editor-session';
import { MIN_POINT_STEP, type Point } from './markup-edits';

/** A finger that rests on an item so long takes it along, whatever the tool. */
const HOLD_MS = 350;
/** A finger that goes further presses nothing. */
const TAP_DISTANCE = 10;

interface Canvas {
  readonly editor: PictureEditor;
  readonly frame: Placed;
  readonly photo: Size;
  readonly crop: SharedValue<SstvCrop>;
  /** What is being drawn: x and y in turns, or the two corners of a box. */
  readonly sketch: SharedValue<readonly number[]>;
}

interface Touches extends Canvas {
  /** The finger has an item, and the tool rests. */
  readonly isHeld: SharedValue<boolean>;
}

/** What fingers and the mouse do on the picture with a tool. */
export function useEditorGestures(tool: EditorTool, { editor, frame, photo, crop, sketch }: Canvas): AnyGesture {
  const isHeld = useSharedValue(false);
  const cropAtStart = useSharedValue(DEFAULT_CROP);
  const zoomAtStart = useSharedValue(1);
  const hasMoved = useSharedValue(false);
  return useMemo(() => {
    const touches = { editor, frame, photo, crop, sketch, isHeld };
    // This tool grabs an item at the first touch, so it has no use for the long press.
    if (tool === 'move') return moving(touches);
    const own = () => {
      switch (tool) {
        case 'photo':
          return cropping({ ...touches, cropAtStart, zoomAtStart, hasMoved });
        case 'text':
          return [tapping((at) => editor.textAt(pointOn(frame, at)))];
        case 'sticker':
          return [tapping(editor.openStickers)];
        case 'box':
          return [boxing(touches)];
        default:
          return [drawing(touches)];
      }
    };
    return Gesture.Simultaneous(holding(touches), ...own());
  }, [tool, editor, frame, photo, crop, sketch, isHeld, cropAtStart, zoomAtStart, hasMoved]);
}

function holding({ editor, frame, sketch, isHeld }: Touches) {
  // These can be taken out of the editor without losing `this`, because they are arrow function
  // fields.
  const { grab, dragTo, release } = editor;
  return Gesture.Pan()
    .runOnJS(true)
    .activateAfterLongPress(HOLD_MS)
    .onStart((event) => {
      // Without an item no drag is set in the editor, and the `dragTo` calls that follow change
      // nothing.
      if (!grab(pointOn(frame, event))) return;
      isHeld.value = true;
      // Wipes the bit of line or box that the same finger began before the hold was recognised.
      sketch.value = [];
      hapticHold();
    })
    .onUpdate(({ translationX, translationY }) => dragTo(translationX / frame.width, translationY / frame.height))
    .onEnd(release);
}

function tapping(tap: (at: Point) => void) {
  // A record, since every function that may run on the interface thread has its own copy of plain variables.
  const touch = { fingers: 0 };
  // The longest tap is as long as the hold takes to start, so one touch doesn't count as both.
  return Gesture.Tap()
    .runOnJS(true)
    .maxDuration(HOLD_MS)
    .maxDistance(TAP_DISTANCE)
    .onTouchesDown(({ numberOfTouches }) => {
      touch.fingers = numberOfTouches;
    })
    .onEnd((event, success) => {
      // A pinch too small to be one looks like a tap.
      if (success && touch.fingers < 2) tap(event);
    });
}

function moving({ editor, frame }: Touches) {
  const { grab, dragTo, drop, selectAt, beginResize, resizeTo, endResize } = editor;
  // The item is grabbed on touching down, before the finger has gone 4 points. `drop` hangs on
  // `onFinalize`, which also runs when the pan fails, so a mere touch leaves no drag behind. An
  // offset of 0 makes no undo step.
  const drag = Gesture.Pan()
    .runOnJS(true)
    .minDistance(4)
    .onBegin((event) => grab(pointOn(frame, event)))
    .onUpdate(({ translationX, translationY }) => dragTo(translationX / frame.width, translationY / frame.height))
    .onFinalize(drop);
  // A tap beside all items passes on null or finds nothing, which clears the selection. `grab`
  // alone leaves it as it was.
  const tap = tapping((at) => selectAt(pointOn(frame, at)));
  // The focal point only matters while nothing is selected; otherwise the selected item is
  // resized, wherever the fingers are.
  const pinch = Gesture.Pinch()
    .runOnJS(true)
    .onStart(({ focalX, focalY }) => beginResize(pointOn(frame, { x: focalX, y: focalY })))
    .onUpdate(({ scale }) => resizeTo(scale))
    .onEnd(endResize);
  return Gesture.Simultaneous(pinch, Gesture.Race(drag, tap));
}

interface Cropping extends Touches {
  readonly cropAtStart: SharedValue<SstvCrop>;
  readonly zoomAtStart: SharedValue<number>;
  /** Two quick drags are no double tap. */
  readonly hasMoved: SharedValue<boolean>;
}

function cropping({ editor, frame, photo, crop, isHeld, cropAtStart, zoomAtStart, hasMoved }: Cropping) {
  const { commitCrop } = editor;
  const pan = Gesture.Pan()
    .averageTouches(true)
    .minDistance(6)
    .onBegin(() => {
      isHeld.value = false;
    })
    .onStart(() => {
      // Translations count from the start of the pan, so they are applied to this copy and not to
      // the crop that already moved.
      cropAtStart.value = crop.value;
      hasMoved.value = true;
    })
    .onUpdate(({ translationX, translationY }) => {
      if (isHeld.value) return;
      const { centreX, centreY } = cropAtStart.value;
      // By the zoom of this moment: a finger that stays after a pinch goes on moving the photo as fast as itself.
      const { width, height } = placeIn(crop.value, frame, photo);
      const { zoom } = crop.value;
      // The centre goes against the finger: with the photo laid out 600 wide, 60 to the right
      // takes `centreX` from 0.5 to 0.4, before clamping.
      const moved = { zoom, centreX: centreX - translationX / width, centreY: centreY - translationY / height };
      crop.value = clampCrop(moved, frame, photo);
    })
    .onEnd(() => scheduleOnRN(commitCrop, crop.value));
  const pinch = Gesture.Pinch()
    .onStart(() => {
      zoomAtStart.value = crop.value.zoom;
    })
    .onUpdate(({ scale }) => {
      // Sets the zoom and keeps the centre of the moment, which the pan may be changing at the
      // same time.
      crop.value = clampCrop({ ...crop.value, zoom: zoomAtStart.value * scale }, frame, photo);
    })
    .onEnd(() => scheduleOnRN(commitCrop, crop.value));
  const doubleTap = Gesture.Tap()
    .numberOfTaps(2)
    .onBegin(() => {
      hasMoved.value = false;
    })
    .onEnd((_, success) => {
      if (!success || hasMoved.value) return;
      crop.value = clampCrop(DEFAULT_CROP, frame, photo);
      scheduleOnRN(commitCrop, crop.value);
    });
  return [pan, pinch, doubleTap];
}

function drawing({ editor, frame, sketch, isHeld }: Touches) {
  const { commitStroke } = editor;
  // Shares of the width and of the height differ in length. Times the aspect, both are measured in
  // picture heights: at 1.25, 0.04 across counts as 0.05.
  const aspect = frame.width / frame.height;
  const stroke = Gesture.Pan()
    .minDistance(0)
    .maxPointers(1)
    .onBegin((event) => {
      isHeld.value = false;
      // Not `pointOn`, so a line may run on beside the picture.
      const { x, y } = pointIn(frame, event);
      sketch.value = [x, y];
    })
    .onUpdate((event) => {
      // Needed before the lines below: a hold has emptied the sketch, and there is no last point
      // to measure from.
      if (isHeld.value) return;
      const points = sketch.value;
      const { x, y } = pointIn(frame, event);
      const step = Math.hypot((x - points.at(-2)!) * aspect, y - points.at(-1)!);
      // Measured from the last point kept, so slow movement adds up until it is enough. A new
      // array is assigned because changing the old one in place would not be noticed.
      if (step >= MIN_POINT_STEP) sketch.value = [...points, x, y];
    })
    .onFinalize((_, success) => {
      if (success && !isHeld.value && sketch.value.length > 0) scheduleOnRN(commitStroke, sketch.value);
      sketch.value = [];
    });
  // Phones don't count a finger that never moves as drawing.
  const dot = Gesture.Tap()
    .maxDuration(HOLD_MS)
    .maxDistance(TAP_DISTANCE)
    .onEnd((event, success) => {
      if (!success) return;
      const { x, y } = pointIn(frame, event);
      scheduleOnRN(commitStroke, [x, y]);
    });
  // The dot has its turn only once the stroke has failed, so one touch doesn't leave both.
  return Gesture.Exclusive(stroke, dot);
}

function boxing({ editor, frame, sketch, isHeld }: Touches) {
  const commitBox = ([x0, y0, x1, y1]: readonly number[]) => editor.commitBox({ x: x0!, y: y0! }, { x: x1!, y: y1! });
  return Gesture.Pan()
    .minDistance(2)
    .maxPointers(1)
    .onBegin((event) => {
      isHeld.value = false;
      const { x, y } = pointIn(frame, event);
      // Both corners start at the finger. Later updates keep the first two numbers: [0.2, 0.3,
      // 0.2, 0.3] becomes [0.2, 0.3, 0.6, 0.5].
      sketch.value = [x, y, x, y];
    })
    .onUpdate((event) => {
      const { x, y } = pointIn(frame, event);
      if (!isHeld.value) sketch.value = [...sketch.value.slice(0, 2), x, y];
    })
    .onFinalize((_, success) => {
      if (success && !isHeld.value) scheduleOnRN(commitBox, sketch.value);
      sketch.value = [];
    });
}
