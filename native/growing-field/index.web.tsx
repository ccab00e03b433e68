import { useImperativeHandle, useLayoutEffect, useRef } from 'react';
import { type NativeSyntheticEvent, TextInput, type TextInputKeyPressEventData } from 'react-native';
import { takenByInputMethod } from '../input-method';
import { pointer } from '../pointer';
import type { GrowingFieldComponent } from './api';

type KeyPress = NativeSyntheticEvent<TextInputKeyPressEventData> & KeyboardEvent;

export const GrowingField: GrowingFieldComponent = ({ ref, maxHeight, onEnter, label, style, ...rest }) => {
  const field = useRef<TextInput>(null);
  const element = () => field.current as unknown as HTMLTextAreaElement;
  useImperativeHandle(ref, () => ({
    focusAt(place) {
      element().focus();
      element().setSelectionRange(place, place);
    },
  }));

  // biome-ignore lint/correctness/useExhaustiveDependencies: the height follows the text
  useLayoutEffect(() => {
    const { style } = element();
    style.height = 'auto';
    // Without its border the field would be too low for its text, and show a scroll bar.
    const { scrollHeight, offsetHeight, clientHeight } = element();
    style.height = `${scrollHeight + offsetHeight - clientHeight}px`;
  }, [rest.value]);

  function press(event: KeyPress) {
    // On a phone's keyboard Enter is the only way to a new line.
    if (event.key !== 'Enter' || event.shiftKey || !pointer.mouseFirst()) return;
    // This Enter ends a word of an input method.
    if (takenByInputMethod(event.nativeEvent)) return;
    event.preventDefault();
    onEnter();
  }

  return (
    <TextInput
      ref={field}
      {...rest}
      multiline
      numberOfLines={1}
      aria-label={label ?? rest.placeholder}
      onKeyPress={(event) => press(event as KeyPress)}
      // On a page that is enlarged to 300 %, the lower half of a long text and "Send" would stand outside of the window.
      style={[style, { maxHeight: `min(${maxHeight}px, 50vh)` } as object]}
    />
  );
};
