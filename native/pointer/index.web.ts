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
};
