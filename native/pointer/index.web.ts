import type { MouseEvent } from 'react';
import type { GestureResponderEvent } from 'react-native';
import type { Pointer } from './api';

const NO_PROPS = {};

export const pointer: Pointer = {
  mouseFirst: () => window.matchMedia('(hover: hover) and (pointer: fine)').matches,
  rightClickProps: (onLongPress, { disabled = false, browserMenu = false } = {}) => {
    if (!onLongPress || disabled || browserMenu) return NO_PROPS;
    return {
      onContextMenu: (event: MouseEvent) => {
        event.preventDefault();
        event.stopPropagation();
        onLongPress(event as unknown as GestureResponderEvent);
      },
    };
  },
  keepsFocus: { onMouseDown: (event: MouseEvent) => event.preventDefault() },
  wheelProps(onZoom) {
    let view: HTMLElement | null = null;
    const turn = (event: WheelEvent) => {
      // A pinch would enlarge the whole page as well.
      event.preventDefault();
      const { left, top } = (event.currentTarget as HTMLElement).getBoundingClientRect();
      // A pinch on a touchpad arrives as a wheel with the control key, in far smaller steps.
      const step = event.ctrlKey ? 0.01 : 0.0015;
      onZoom(Math.exp(-event.deltaY * step), { x: event.clientX - left, y: event.clientY - top });
    };
    return {
      // React listens for the wheel in a way that can't keep it from the page.
      ref(next: HTMLElement | null) {
        view?.removeEventListener('wheel', turn);
        view = next;
        view?.addEventListener('wheel', turn, { passive: false });
      },
    };
  },
  dragProps(isDragging) {
    let view: HTMLElement | null = null;
    const move = (event: TouchEvent) => {
      if (isDragging() && event.cancelable) event.preventDefault();
    };
    return {
      ref(next: HTMLElement | null) {
        view?.removeEventListener('touchmove', move);
        view = next;
        view?.addEventListener('touchmove', move, { passive: false });
      },
    };
  },
  ignoreClickNow() {
    const ignore = (event: Event) => event.stopPropagation();
    window.addEventListener('click', ignore, { capture: true });
    // The click comes with the same release, or not at all.
    setTimeout(() => window.removeEventListener('click', ignore, { capture: true }));
  },
};

/**
 * The UI kit counts the press of the first mouse button alone but the release of every one, and complains of a release
 * without any press before it. A window whose first click is a right one shows it an ordinary click on nothing first.
 */
window.addEventListener(
  'mousedown',
  ({ button, ctrlKey, altKey }) => {
    if (button === 0 && !ctrlKey && !altKey) return;
    for (const type of ['mousedown', 'mouseup']) document.dispatchEvent(new window.MouseEvent(type));
  },
  { capture: true, once: true },
);
