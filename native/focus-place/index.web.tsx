import { type FocusEvent, useEffect, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import { pointer } from '../pointer';
import type { FocusPlaceComponent } from './api';

export const FocusPlace: FocusPlaceComponent = ({ inFront, children }) => {
  const last = useRef<HTMLElement>(null);
  useEffect(() => {
    // On a phone, a text field that has the focus brings the keyboard with it.
    if (inFront && pointer.mouseFirst() && focusGoesWithItsScreen()) last.current?.focus({ preventScroll: true });
  }, [inFront]);
  const keep = ({ target, currentTarget }: FocusEvent<HTMLElement>) => {
    // Dialogs tell the screen that opened them, too.
    if (currentTarget.contains(target)) last.current = target;
  };
  return (
    <View {...({ onFocus: keep } as object)} style={styles.whole}>
      {children}
    </View>
  );
};

/** The screen that was in front goes a moment later, and the navigation and the list beside it stay. */
function focusGoesWithItsScreen(): boolean {
  const focused = document.activeElement;
  return focused === document.body || focused?.closest('[role="main"]') != null;
}

const styles = StyleSheet.create({ whole: { flex: 1 } });
