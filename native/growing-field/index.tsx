/*
 * Lets a multiline TextInput grow up to maxHeight, and gives the owner's ref focusAt in place of
 * the field.
 */
import { useImperativeHandle, useRef } from 'react';
import { TextInput } from 'react-native';
import type { GrowingFieldComponent } from './api';

/**
 * onEnter is taken out here so that it doesn't reach TextInput with the rest.
 */
export const GrowingField: GrowingFieldComponent = ({ ref, maxHeight, onEnter: _, label, style, ...rest }) => {
  const field = useRef<TextInput>(null);
  useImperativeHandle(ref, () => ({
    focusAt(place) {
      field.current?.focus();
      field.current?.setSelection(place, place);
    },
  }));
  return (
    <TextInput ref={field} {...rest} multiline aria-label={label ?? rest.placeholder} style={[style, { maxHeight }]} />
  );
};
