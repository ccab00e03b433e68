import { StyleSheet, TextInput } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { takenByInputMethod } from '../../../native/input-method';
import { pictureFonts } from '../../../native/picture-maker';
import type { Size } from '../../../native/picture-maker/crop';
import { outlineFor } from '../../../native/picture-maker/markup-shapes';
import { endEditing } from '../../../ui';
import { MAX_LINE, type Typing } from './editor-session';

/** The field starts so far to the left of its letters, which leaves room for the cursor. */
const INSET = 2;
/** Of the size of its letters. With this height they stand where they will be drawn. */
const HEIGHT = 1.43;
const ABOVE_BASELINE = 1.05;
const NO_OFFSET = { width: 0, height: 0 };

interface TypedTextProps {
  readonly typing: Typing;
  readonly frame: Size;
  readonly onChange: (text: string) => void;
  readonly onEnd: () => void;
}

/** A text of the picture while it is typed, in its own place. */
export function TypedText({ typing, frame, onChange, onEnd }: TypedTextProps) {
  const t = useT();
  const { x, y, colour, align, text } = typing;
  const size = typing.size * frame.height;
  return (
    <TextInput
      autoFocus
      aria-label={t('sstv.edit.text.hint')}
      placeholder={t('sstv.edit.text.hint')}
      placeholderTextColor="rgba(255,255,255,0.55)"
      maxLength={MAX_LINE}
      returnKeyType="done"
      value={text}
      onChangeText={onChange}
      onKeyPress={({ nativeEvent }) => {
        if (nativeEvent.key === 'Escape' && !takenByInputMethod(nativeEvent)) onEnd();
      }}
      {...endEditing(onEnd)}
      style={[
        styles.field,
        pictureFonts.letters,
        {
          top: y * frame.height - ABOVE_BASELINE * size,
          left: align === 'center' ? 0 : x * frame.width - INSET,
          height: HEIGHT * size,
          fontSize: size,
          textAlign: align,
          color: colour,
          // A page makes one shadow of the three, so they belong together.
          textShadowColor: outlineFor(colour),
          textShadowOffset: NO_OFFSET,
          textShadowRadius: 4,
        },
      ]}
    />
  );
}

const styles = StyleSheet.create({
  field: {
    position: 'absolute',
    right: 0,
    paddingVertical: 0,
    paddingLeft: INSET,
    paddingRight: 0,
    textAlignVertical: 'center',
    includeFontPadding: false,
  },
});
