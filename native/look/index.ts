import { setBackgroundColorAsync } from 'expo-system-ui';
import type { Look } from './api';

export const look: Look = {
  shadow: ({ color, opacity, blur, down, elevation }) => ({
    shadowColor: color,
    shadowOpacity: opacity,
    shadowRadius: blur,
    shadowOffset: { width: 0, height: down },
    elevation,
  }),
  fontFamily: (face) => face,
  dressWindow: ({ background }) => setBackgroundColorAsync(background),
};
