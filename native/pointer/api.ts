import type { GestureResponderEvent } from 'react-native';

interface RightClickOptions {
  readonly disabled?: boolean;
  /** Leaves a right click to the browser's own menu: on links and text that people copy. */
  readonly browserMenu?: boolean;
}

type LongPress = ((event: GestureResponderEvent) => void) | null | undefined;

export interface Pointer {
  /** Whether one points with a mouse or touchpad first, so that hints speak of clicks. */
  mouseFirst(): boolean;
  /** The properties that make a right click, and the keyboard's menu key, do what a long press does. */
  rightClickProps(onLongPress: LongPress, options?: RightClickOptions): object;
  /** The properties of a button that leaves the focus where it is, and so a phone's keyboard open. */
  readonly keepsFocus: object;
  /** The properties by which a mouse wheel or touchpad zooms: by a factor, about a point of the view. */
  wheelProps(onZoom: (factor: number, at: { readonly x: number; readonly y: number }) => void): object;
  /** The properties that keep a touch from scrolling the page while something is dragged. */
  dragProps(isDragging: () => boolean): object;
  /** For whoever lets go of something that was dragged: browsers count that as a click on it. */
  ignoreClickNow(): void;
}
