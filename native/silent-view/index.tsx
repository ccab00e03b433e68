/*
 * Shuts out touch and screen readers while silent; its props follow the spread, so they win.
 */
import { View } from 'react-native';
import type { SilentViewComponent } from './api';

export const SilentView: SilentViewComponent = ({ silent, ...rest }) => (
  <View
    {...rest}
    aria-hidden={silent}
    importantForAccessibility={silent ? 'no-hide-descendants' : 'auto'}
    pointerEvents={silent ? 'none' : 'auto'}
  />
);
