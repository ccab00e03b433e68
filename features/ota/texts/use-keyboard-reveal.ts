import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import {
  Keyboard,
  type NativeScrollEvent,
  type NativeSyntheticEvent,
  type ScrollView,
  type TextInput,
} from 'react-native';

/** What the button under a field needs. */
const ROOM_BELOW = 72;
/** The page moves first for the keyboard itself. */
const SETTLING_MS = 50;

interface KeyboardReveal {
  readonly isKeyboardShown: boolean;
  readonly scrollRef: React.RefObject<ScrollView | null>;
  readonly onScroll: (event: NativeSyntheticEvent<NativeScrollEvent>) => void;
  /** Takes the field that has just been focused. */
  readonly reveal: (field: TextInput) => void;
}

/** Scrolls a page just so far that the keyboard on the screen doesn't cover the field that is written in. */
export function useKeyboardReveal(): KeyboardReveal {
  const scrollRef = useRef<ScrollView>(null);
  const offset = useRef(0);
  const field = useRef<TextInput | null>(null);
  const keyboardTop = useRef<number | null>(null);
  const [isKeyboardShown, setKeyboardShown] = useState(false);

  const check = useCallback(() => {
    const top = keyboardTop.current;
    if (top === null) return;
    field.current?.measureInWindow((_x, y, _width, height) => {
      const overlap = y + height + ROOM_BELOW - top;
      if (overlap > 0) scrollRef.current?.scrollTo({ y: offset.current + overlap, animated: true });
    });
  }, []);

  useEffect(() => {
    const shown = Keyboard.addListener('keyboardDidShow', ({ endCoordinates }) => {
      keyboardTop.current = endCoordinates.screenY;
      setKeyboardShown(true);
      check();
    });
    const hidden = Keyboard.addListener('keyboardDidHide', () => {
      keyboardTop.current = null;
      setKeyboardShown(false);
    });
    return () => {
      shown.remove();
      hidden.remove();
    };
  }, [check]);

  return useMemo(
    () => ({
      isKeyboardShown,
      scrollRef,
      onScroll: ({ nativeEvent }) => {
        offset.current = nativeEvent.contentOffset.y;
      },
      reveal: (focused) => {
        field.current = focused;
        if (keyboardTop.current !== null) setTimeout(check, SETTLING_MS);
      },
    }),
    [isKeyboardShown, check],
  );
}
