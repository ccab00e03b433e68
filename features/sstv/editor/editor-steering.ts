import { useEffect, useRef } from 'react';
import type { SharedValue } from '../../../native/gestures/api';
import { clampCrop, type Placed, placeIn, type Size, type SstvCrop } from '../../../native/picture-maker/crop';
import type { EditorTool, PictureEditor } from './editor-session';
import type { Point } from './markup-edits';

/** What the wheel or the keys change is one step, which ends when they rest so long. */
const REST_MS = 400;
/** How far an arrow key moves something, as a share of the picture; with the shift key further. */
const PUSH = 0.01;
const FAR_PUSH = 0.05;
const KEY_ZOOM = 1.1;

interface Steered {
  readonly editor: PictureEditor;
  readonly tool: EditorTool;
  readonly frame: Placed;
  readonly photo: Size;
  readonly crop: SharedValue<SstvCrop>;
}

/** The wheel and the keys move and zoom the photo, or what is selected. */
export function useSteering({ editor, tool, frame, photo, crop }: Steered) {
  const timers = useRef(new Map<() => void, ReturnType<typeof setTimeout>>());
  useEffect(() => {
    const { current } = timers;
    return () => current.forEach(clearTimeout);
  }, []);

  function soon(end: () => void) {
    clearTimeout(timers.current.get(end));
    timers.current.set(end, setTimeout(end, REST_MS));
  }

  function changeCrop(change: Partial<SstvCrop>) {
    crop.value = clampCrop({ ...crop.value, ...change }, frame, photo);
    editor.commitCrop(crop.value);
  }

  function zoom(factor: number, at: Point | null) {
    if (tool === 'photo') changeCrop({ zoom: crop.value.zoom * factor });
    if (tool !== 'move') return;
    editor.grow(factor, at);
    soon(editor.endResize);
  }

  function push(dx: number, dy: number) {
    if (tool === 'photo') {
      const { width, height } = placeIn(crop.value, frame, photo);
      const { centreX, centreY } = crop.value;
      changeCrop({ centreX: centreX - (dx * frame.width) / width, centreY: centreY - (dy * frame.height) / height });
    }
    if (tool !== 'move') return;
    editor.push(dx, dy);
    soon(editor.drop);
  }

  function onKeyDown(event: KeyboardEvent) {
    if (event.ctrlKey || event.metaKey || event.altKey) return;
    const by = event.shiftKey ? FAR_PUSH : PUSH;
    const reactions: Readonly<Record<string, () => void>> = {
      ArrowLeft: () => push(-by, 0),
      ArrowRight: () => push(by, 0),
      ArrowUp: () => push(0, -by),
      ArrowDown: () => push(0, by),
      '+': () => zoom(KEY_ZOOM, null),
      '=': () => zoom(KEY_ZOOM, null),
      '-': () => zoom(1 / KEY_ZOOM, null),
    };
    const react = Object.hasOwn(reactions, event.key) && reactions[event.key];
    if (!react) return;
    event.preventDefault();
    react();
  }

  return { zoom, onKeyDown };
}
