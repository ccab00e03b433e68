/*
 * Passes both operations straight on to expo-keep-awake, tags included.
 */
import { activateKeepAwakeAsync, deactivateKeepAwake } from 'expo-keep-awake';
import type { KeepAwake } from './api';

export const keepAwake: KeepAwake = {
  activate: activateKeepAwakeAsync,
  deactivate: deactivateKeepAwake,
};
