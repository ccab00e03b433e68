import { type ReactNode, useEffect, useState } from 'react';
import { Keyboard, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { makeStyles } from '../ui/theme';

/** Keeps the app clear of the screen's edges. The top is the screens' own, which draw up to it. */
export function SafeFrame({ children }: { readonly children: ReactNode }) {
  const styles = useStyles();
  const { left, right, bottom } = useSafeAreaInsets();
  // The keyboard's own height reaches down to the edge.
  const paddingBottom = useKeyboardVisible() ? 0 : bottom;
  return <View style={[styles.frame, { paddingLeft: left, paddingRight: right, paddingBottom }]}>{children}</View>;
}

export function useKeyboardVisible(): boolean {
  const [visible, setVisible] = useState(false);
  useEffect(() => {
    const shown = Keyboard.addListener('keyboardDidShow', () => setVisible(true));
    const hidden = Keyboard.addListener('keyboardDidHide', () => setVisible(false));
    return () => {
      shown.remove();
      hidden.remove();
    };
  }, []);
  return visible;
}

const useStyles = makeStyles(({ colors }) => ({
  frame: { flex: 1, backgroundColor: colors.bg },
}));
