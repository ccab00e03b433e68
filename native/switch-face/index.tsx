/*
 * Draws the platform's own switch in the given state and colours, without handling presses itself.
 */
import { Switch } from 'react-native';
import type { SwitchFaceComponent } from './api';

export const SwitchFace: SwitchFaceComponent = ({ value, disabled, onColor, offColor }) => (
  <Switch value={value} disabled={disabled} trackColor={{ false: offColor, true: onColor }} thumbColor="#ffffff" />
);
