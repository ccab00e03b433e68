import type { ComponentType, Ref } from 'react';
import type { StyleProp, TextStyle } from 'react-native';

interface GrowingFieldProps {
  readonly ref?: Ref<GrowingFieldHandle>;
  readonly value: string;
  readonly onChangeText: (text: string) => void;
  readonly placeholder: string;
  /** Its name for screen readers, where the placeholder is only an example. */
  readonly label?: string;
  readonly placeholderTextColor: string;
  /** With more lines than fit into this height, the text scrolls. */
  readonly maxHeight: number;
  /** What Enter does where people write with a keyboard; with Shift it begins a new line. Elsewhere it always does. */
  readonly onEnter: () => void;
  readonly autoFocus?: boolean;
  readonly style?: StyleProp<TextStyle>;
}

export interface GrowingFieldHandle {
  /** Takes the focus, with nothing selected and the cursor at that place. */
  focusAt(place: number): void;
}

/** A field for several lines that is as high as its text. */
export type GrowingFieldComponent = ComponentType<GrowingFieldProps>;
