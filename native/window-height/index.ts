/*
 * Passes on React Native's window height, rendering again when it changes.
 */
import { useWindowDimensions } from 'react-native';
import type { UseWindowHeight } from './api';

export const useWindowHeight: UseWindowHeight = () => useWindowDimensions().height;
