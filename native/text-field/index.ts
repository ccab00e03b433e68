import type { TextField } from './api';

export const textField: TextField = {
  endEditing: (handler) => ({ onEndEditing: handler }),
};
