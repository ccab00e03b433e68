import type { EndOfEditing, TextField } from './api';

/** A page's fields have no such event. Enter takes the focus from them, so losing it covers both ways to end. */
export const textField: TextField = {
  endEditing: (handler) => ({ onBlur: (event) => handler(event as unknown as EndOfEditing) }),
  // Going down, the mouse takes the focus from the field. What that changes on screen may move the control away from
  // under the mouse before it is up again, and then nothing was pressed.
  keepEditing: { onMouseDown: (event: MouseEvent) => event.preventDefault() } as object,
};
