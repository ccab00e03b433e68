import { useState } from 'react';
import { StyleSheet, type ViewStyle } from 'react-native';
import { FadingView } from '../native/fading-view';
import { motionOn } from './motion';
import { makeStyles } from './theme';

const HOLD_MS = 2000;
const FADE_MS = 600;

/** Laid over a row that the operator was taken to, until the eye has found it. `style` gives it the row's corners. */
export function HighlightFrame({ style }: { readonly style?: ViewStyle }) {
  const styles = useStyles();
  const [fades] = useState(motionOn);
  return (
    <FadingView
      style={[styles.frame, style]}
      holdMs={fades ? HOLD_MS : HOLD_MS + FADE_MS}
      fadeMs={fades ? FADE_MS : 0}
    />
  );
}

const useStyles = makeStyles(({ colors }) => ({
  frame: { ...StyleSheet.absoluteFill, borderWidth: 2, borderColor: colors.brand500 },
}));
