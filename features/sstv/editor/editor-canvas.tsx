/*
 * Draws the picture that is being edited and hands touches, wheel and keys to the editor's
 * gestures and steering. The laid-out area and the scene's aspect give a frame, and the photo, the
 * dimming, the marks and the typed text are all placed by it. Finished marks arrive through state
 * and scene. The crop and the unfinished stroke are shared values instead, handed to the gestures
 * and read by Photo and Sketch in animated hooks. Bounds of marks are fractions of the frame, so
 * they are scaled by its width and height before drawing.
 */
import { memo, useMemo } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg, { Path, Rect, Text as SvgText } from 'react-native-svg';
import { useT } from '../../../foundation/locale/i18n-provider';
import {
  Animated,
  GestureDetector,
  GestureHandlerRootView,
  useAnimatedProps,
  useAnimatedStyle,
  useSharedValue,
} from '../../../native/gestures';
import type { SharedValue } from '../../../native/gestures/api';
import { pictureFonts } from '../../../native/picture-maker';
import { type Placed, placeIn, type Size, type SstvCrop } from '../../../native/picture-maker/crop';
import type { SstvMarkupItem } from '../../../native/picture-maker/markup';
import { type LetteringShape, MARKER_OPACITY, shapeOf, strokePath } from '../../../native/picture-maker/markup-shapes';
import { pointer } from '../../../native/pointer';
import { keepEditing, mouseFirst, Touchable, useLaidOutSize } from '../../../ui';
import { frameIn, pointOn } from './editor-frame';
import { useEditorGestures } from './editor-gestures';
import { drawnItems, type EditorScene, type EditorState, type EditorTool, type PictureEditor } from './editor-session';
import { useSteering } from './editor-steering';
import { TypedText } from './editor-typed-text';
import { boundsOf, MARKER_WIDTHS, PEN_WIDTHS } from './markup-edits';

/**
 * The plain Path of the SVG library doesn't take animatedProps, which Sketch needs.
 */
const AnimatedPath = Animated.createAnimatedComponent(Path);
/**
 * Used until the first layout is known. The frame then has no width, and nothing is drawn in it.
 */
const NO_AREA: Size = { width: 0, height: 0 };
/** Stands in for the photo of a card, which has none. */
const NO_PHOTO: Size = { width: 1, height: 1 };
/**
 * A tool that isn't listed, such as "move", sets no cursor of its own.
 */
const CURSORS: Readonly<Partial<Record<EditorTool, string>>> = {
  photo: 'move',
  text: 'text',
  pen: 'crosshair',
  marker: 'crosshair',
  box: 'crosshair',
};

interface EditorCanvasProps {
  readonly editor: PictureEditor;
  readonly state: EditorState;
  readonly scene: EditorScene;
  /** Null for a card. */
  readonly photo: (Size & { readonly uri: string }) | null;
  /**
   * Fills the frame only when there is no photo.
   */
  readonly cardColour: string;
}

/** The picture as it will be sent, with the rest of the photo dimmed around it. */
export function EditorCanvas({ editor, state, scene, photo, cardColour }: EditorCanvasProps) {
  const t = useT();
  const [area, onLayout] = useLaidOutSize();
  const { aspect } = scene;
  const { tool, typing } = state;
  // Kept as the same object while area and aspect stay the same. Item is memoized on it, so a new
  // frame on every render would draw every mark again.
  const frame = useMemo(() => frameIn(area ?? NO_AREA, aspect), [area, aspect]);
  // state.crop is only the starting value: a later one doesn't get into the shared value through
  // this line.
  const crop = useSharedValue(state.crop);
  // A flat list of x and y in turn, empty while nothing is being drawn.
  const sketch = useSharedValue<readonly number[]>([]);
  const gesture = useEditorGestures(tool, { editor, frame, photo: photo ?? NO_PHOTO, crop, sketch });
  const steering = useSteering({ editor, tool, frame, photo: photo ?? NO_PHOTO, crop });
  const items = drawnItems(state, scene);
  // The drawn items are searched first, so their version of a mark wins over the one in the
  // history. While a text is typed nothing is outlined.
  const selected = typing ? undefined : [...items, ...state.history.present].find(({ id }) => id === state.selected);
  const place = { left: frame.left, top: frame.top, width: frame.width, height: frame.height };
  // From the bottom up lie the photo, the dimming, the marks and the border. All of these let
  // touches through to the group that carries the gesture. The photo lies outside the frame's own
  // box because it may reach beyond it. The text being typed comes after the gesture's view, so
  // that it can take touches itself.
  return (
    <GestureHandlerRootView
      style={styles.area}
      onLayout={onLayout}
      {...pointer.wheelProps((factor, at) => steering.zoom(factor, pointOn(frame, at)))}
      {...({ onKeyDown: steering.onKeyDown } as object)}
    >
      {frame.width > 0 && (
        <>
          <GestureDetector gesture={gesture}>
            <View
              collapsable={false}
              role="group"
              aria-label={t('sstv.picture.title')}
              tabIndex={0}
              style={[styles.layer, mouseFirst() && ({ cursor: CURSORS[tool] } as object)]}
              // A press beside the text that is typed ends the typing by itself.
              {...(typing ? keepEditing : {})}
            >
              <View style={[styles.layer, styles.untouched]}>
                {photo && <Photo photo={photo} frame={frame} crop={crop} />}
                <Surroundings frame={frame} />
                <View style={[styles.frame, place, !photo && { backgroundColor: cardColour }]}>
                  <Svg width={frame.width} height={frame.height}>
                    {items.map((item) => (
                      <Item key={item.id} item={item} frame={frame} />
                    ))}
                    {selected && <Selection item={selected} frame={frame} />}
                    <Sketch sketch={sketch} frame={frame} state={state} />
                  </Svg>
                </View>
                <View style={[styles.frame, styles.edge, place]} />
              </View>
            </View>
          </GestureDetector>
          {tool === 'move' && <ItemButtons items={items} frame={frame} editor={editor} state={state} />}
          {typing && (
            <View style={[styles.frame, styles.typing, place]}>
              <TypedText typing={typing} frame={frame} onChange={editor.type} onEnd={editor.finishTyping} />
            </View>
          )}
        </>
      )}
    </GestureHandlerRootView>
  );
}

interface PhotoProps {
  readonly photo: Size & { readonly uri: string };
  readonly frame: Placed;
  readonly crop: SharedValue<SstvCrop>;
}

function Photo({ photo: { uri, width, height }, frame, crop }: PhotoProps) {
  const place = useAnimatedStyle(() => {
    // The place is counted from the frame's corner, but the photo is laid out in the whole area,
    // so the frame's offset is added. With a frame at 20, a placed left of -50 becomes -30.
    const placed = placeIn(crop.value, frame, { width, height });
    return { ...placed, left: frame.left + placed.left, top: frame.top + placed.top };
  }, [crop, frame, width, height]);
  // "stretch" makes the image fill the computed box exactly, so placeIn alone decides its size.
  return <Animated.Image source={{ uri }} resizeMode="stretch" fadeDuration={0} style={[styles.frame, place]} />;
}

/** Dims what the crop cuts off. */
function Surroundings({ frame: { left, top, width, height } }: { readonly frame: Placed }) {
  // The upper and lower strips take the full width and the side strips only the frame's height, so
  // no two overlap. An overlap would show as a darker patch, about 0.86 instead of 0.62.
  return (
    <>
      <View style={[styles.dim, { left: 0, right: 0, top: 0, height: top }]} />
      <View style={[styles.dim, { left: 0, right: 0, top: top + height, bottom: 0 }]} />
      <View style={[styles.dim, { left: 0, width: left, top, height }]} />
      <View style={[styles.dim, { left: left + width, right: 0, top, height }]} />
    </>
  );
}

interface ItemProps {
  readonly item: SstvMarkupItem;
  readonly frame: Size;
}

/**
 * Drawn again only when the item or the frame is another object, so an item has to be replaced to
 * show a change, not altered in place.
 */
const Item = memo(({ item, frame }: ItemProps) => {
  const shape = shapeOf(item, frame);
  switch (shape.kind) {
    case 'area':
      return <Rect x={shape.x} y={shape.y} {...shape.size} fill={shape.colour} />;
    case 'line':
      return (
        <Path
          d={shape.path}
          fill="none"
          stroke={shape.colour}
          strokeWidth={shape.width}
          strokeLinecap="round"
          strokeLinejoin="round"
          opacity={shape.opacity}
        />
      );
    case 'lettering':
      return <Lettering {...shape} />;
  }
});

/**
 * The outline is a second copy of the text beneath the filled one. A stroke lies half inside the
 * letter's edge, so the fill covers that half: of a width of 6, about 3 stay visible. Text without
 * an outline gets the emoji font.
 */
function Lettering({ text, x, y, align, size, colour, outline }: LetteringShape) {
  const letters = {
    x,
    y,
    fontSize: size,
    textAnchor: align === 'center' ? 'middle' : 'start',
    ...(outline ? pictureFonts.letters : pictureFonts.emoji),
  } as const;
  return (
    <>
      {outline && (
        <SvgText {...letters} fill="none" stroke={outline.colour} strokeWidth={outline.width} strokeLinejoin="round">
          {text}
        </SvgText>
      )}
      <SvgText {...letters} fill={colour}>
        {text}
      </SvgText>
    </>
  );
}

/**
 * The dashed line stands 3 units clear on each side, hence the 6. In a frame 320 wide, bounds from
 * 0.25 to 0.75 give an x of 77 and a width of 166.
 */
function Selection({ item, frame }: ItemProps) {
  const { left, top, right, bottom } = boundsOf(item, frame.width / frame.height);
  return (
    <Rect
      x={left * frame.width - 3}
      y={top * frame.height - 3}
      width={(right - left) * frame.width + 6}
      height={(bottom - top) * frame.height + 6}
      fill="none"
      stroke="#ffffff"
      strokeWidth={1.5}
      strokeDasharray="5 4"
    />
  );
}

interface SketchProps {
  readonly sketch: SharedValue<readonly number[]>;
  readonly frame: Size;
  readonly state: EditorState;
}

/** The stroke or box that a finger draws. */
function Sketch({ sketch, frame, state: { tool, colour, thickness } }: SketchProps) {
  const isBox = tool === 'box';
  const path = useAnimatedProps(() => {
    // For a box the first four numbers are two opposite corners. 0.1, 0.2, 0.5, 0.6 become the
    // corners (0.1, 0.2), (0.5, 0.2), (0.5, 0.6) and (0.1, 0.6), and the fill closes the shape.
    const [x0 = 0, y0 = 0, x1 = 0, y1 = 0] = sketch.value;
    const corners = [x0, y0, x1, y0, x1, y1, x0, y1];
    // Without this check an empty sketch would turn into a box with all its corners at 0.
    const isEmpty = sketch.value.length === 0;
    return { d: isEmpty ? '' : strokePath(isBox ? corners : sketch.value, frame) };
  }, [sketch, frame, isBox]);
  // A share of the frame's height, so a line keeps its proportion to the picture at any size of
  // the window.
  const width = (tool === 'marker' ? MARKER_WIDTHS : PEN_WIDTHS)[thickness] * frame.height;
  return (
    <AnimatedPath
      animatedProps={path}
      fill={isBox ? colour : 'none'}
      stroke={isBox ? 'none' : colour}
      strokeWidth={width}
      strokeLinecap="round"
      strokeLinejoin="round"
      opacity={tool === 'marker' ? MARKER_OPACITY : 1}
    />
  );
}

interface ItemButtonsProps extends Pick<EditorCanvasProps, 'editor' | 'state'> {
  readonly items: readonly SstvMarkupItem[];
  readonly frame: Placed;
}

/** Lets keyboards and screen readers select what fingers pick on the picture. */
function ItemButtons({ items, frame, editor, state }: ItemButtonsProps) {
  const t = useT();
  return items.map((item) => {
    // The same bounds as in Selection, but the buttons lie outside the frame's box, so its left
    // and top are added below. They let pointers through, which leaves touches to the gesture. A
    // text is announced by its own words, other marks by the name of their tool.
    const { left, top, right, bottom } = boundsOf(item, frame.width / frame.height);
    return (
      <Touchable
        key={item.id}
        role="button"
        aria-label={item.kind === 'text' ? item.text : t(`sstv.edit.tool.${item.kind}`)}
        aria-selected={item.id === state.selected}
        onPress={() => editor.select(item.id)}
        style={[
          styles.frame,
          styles.untouched,
          {
            left: frame.left + left * frame.width,
            top: frame.top + top * frame.height,
            width: (right - left) * frame.width,
            height: (bottom - top) * frame.height,
          },
        ]}
      />
    );
  });
}

/**
 * "none" shuts out a view together with its children, while "box-none" shuts out only the view
 * itself. That way the typed text can be touched, and a press beside it reaches the layer below.
 */
const styles = StyleSheet.create({
  area: { flex: 1, overflow: 'hidden' },
  layer: StyleSheet.absoluteFill,
  untouched: { pointerEvents: 'none' },
  frame: { position: 'absolute' },
  typing: { overflow: 'hidden', pointerEvents: 'box-none' },
  edge: { borderWidth: 1, borderColor: 'rgba(255,255,255,0.75)' },
  dim: { position: 'absolute', backgroundColor: 'rgba(0,0,0,0.62)' },
});
