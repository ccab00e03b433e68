import type { TextField } from './api';

export const textField: TextField = {
  endEditing: (handler) => ({ onEndEditing: handler }),
  capitals: (onChangeText) => ({
    autoCapitalize: 'characters',
    onChangeText: (typed) => onChangeText(typed.toUpperCase()),
  }),
  ascii: {},
  // The scroll view around the field decides it, with `keyboardShouldPersistTaps`.
  keepEditing: {},
};
