import { useState } from 'react';
import type { TextInputProps } from 'react-native';
import { insertFillIn, type OtaFillIn } from './fill-ins';
import { OTA_SAVED_TEXT_LENGTH } from './saved-messages';

type Selection = NonNullable<TextInputProps['selection']>;

interface FillInCursor {
  /** For the field. */
  readonly selection: Selection | undefined;
  readonly onSelectionChange: NonNullable<TextInputProps['onSelectionChange']>;
  readonly onChangeText: (text: string) => void;
  /** Puts a fill-in where the cursor was last. Whether the text had room for it. */
  insert(word: OtaFillIn): boolean;
  /** Takes another text and stands behind it. */
  replace(text: string): void;
}

/** Remembers where the cursor of a field stood when the user reached for a button beside it. */
export function useFillInCursor(text: string, onChange: (text: string) => void): FillInCursor {
  const [cursor, setCursor] = useState<Selection>({ start: text.length, end: text.length });
  // The field has its cursor to itself but for the moment after something was put in.
  const [forced, setForced] = useState<Selection | undefined>(undefined);
  return {
    selection: forced,
    onSelectionChange({ nativeEvent: { selection } }) {
      setForced(undefined);
      setCursor(selection);
    },
    onChangeText(typed) {
      setForced(undefined);
      // Not every way of typing tells where the cursor has gone: behind the text it goes on behind it.
      if (cursor.start >= text.length) setCursor({ start: typed.length, end: typed.length });
      onChange(typed);
    },
    insert(word) {
      const next = insertFillIn(text, { start: cursor.start, end: cursor.end ?? cursor.start }, word);
      if (next.text.length > OTA_SAVED_TEXT_LENGTH) return false;
      const behind = { start: next.cursor, end: next.cursor };
      setCursor(behind);
      setForced(behind);
      onChange(next.text);
      return true;
    },
    replace(other) {
      setForced(undefined);
      setCursor({ start: other.length, end: other.length });
      onChange(other);
    },
  };
}
