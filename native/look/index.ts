/*
 * Gives the app's look in React Native's own style properties. Entries with nothing to add here
 * are empty objects, so a style that includes them stays as it was.
 */
import { setBackgroundColorAsync } from 'expo-system-ui';
import { barImage, type Look } from './api';

export const look: Look = {
  shadow: ({ color, opacity, blur, down, elevation }) => ({
    shadowColor: color,
    shadowOpacity: opacity,
    shadowRadius: blur,
    shadowOffset: { width: 0, height: down },
    elevation,
  }),
  bar: (color, width) => ({ experimental_backgroundImage: barImage(color, width) }),
  fontFamily: (face) => face,
  lines: (lineHeight) => ({ lineHeight }),
  // Phones cannot measure words while they lay out.
  wholeWords: {},
  ownColors: {},
  // Of the window's colours, only the background is used here.
  dressWindow: ({ background }) => setBackgroundColorAsync(background),
};
