import type { MouseEvent, WheelEvent } from 'react';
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
  wheelProps: (onZoom) => ({
    onWheel: (event: WheelEvent) => {
      const { left, top } = event.currentTarget.getBoundingClientRect();
      // A pinch on a touchpad arrives as a wheel with the control key, in far smaller steps.
      const step = event.ctrlKey ? 0.01 : 0.0015;
      onZoom(Math.exp(-event.deltaY * step), { x: event.clientX - left, y: event.clientY - top });
    },
  }),
  ignoreClickNow() {
    const ignore = (event: Event) => event.stopPropagation();
    window.addEventListener('click', ignore, { capture: true });
    // The click comes with the same release, or not at all.
    setTimeout(() => window.removeEventListener('click', ignore, { capture: true }));
  },
};
