import type { TextField } from './api';

export const textField: TextField = {
  endEditing: (handler) => ({ onEndEditing: handler }),
  // The scroll view around the field decides it, with `keyboardShouldPersistTaps`.
  keepEditing: {},
};
