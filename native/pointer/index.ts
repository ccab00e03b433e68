/*
 * Meets the pointer interface without any effect, so shared views need no check.
 */
import type { Pointer } from './api';

const NO_PROPS = {};

export const pointer: Pointer = {
  mouseFirst: () => false,
  rightClickProps: () => NO_PROPS,
  keepsFocus: NO_PROPS,
  wheelProps: () => NO_PROPS,
  dragProps: () => NO_PROPS,
  ignoreClickNow() {},
};
