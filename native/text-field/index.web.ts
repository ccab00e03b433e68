import type { EndOfEditing, TextField } from './api';

/** A page's fields have no such event. Enter takes the focus from them, so losing it covers both ways to end. */
export const textField: TextField = {
  endEditing: (handler) => ({ onBlur: (event) => handler(event as unknown as EndOfEditing) }),
};
