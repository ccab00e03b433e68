import type { TextInputProps, ViewProps } from 'react-native';

/** The end of editing a field, with the text as it then stood. */
export interface EndOfEditing {
  readonly nativeEvent: { readonly text: string };
}

export interface TextField {
  /** The properties that call the handler once when editing ends: focus went elsewhere, or Enter was pressed. */
  endEditing(handler: (event: EndOfEditing) => void): TextInputProps;
  /** The properties that turn what is typed into capitals, wherever the cursor stands. */
  capitals(onChangeText: (text: string) => void): TextInputProps;
  /** The properties of a field that can hold nothing but ASCII. Those for capitals and for figures have them already. */
  readonly ascii: TextInputProps;
  /** The properties of a view whose controls can be pressed while a field is being edited, without ending that. */
  readonly keepEditing: ViewProps;
}
