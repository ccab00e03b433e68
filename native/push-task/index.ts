import { requireOptionalNativeModule } from 'expo';
import type * as TaskManager from 'expo-task-manager';
import { Platform } from 'react-native';

/** iOS shows a push that has a text by itself; Android leaves that to the app. */
export const systemShowsPushes = Platform.OS === 'ios';

/** Has the phone run this for every push, also while nobody has opened the app. Only its script at start may call this. */
export function definePushTask(name: string, run: (push: unknown) => Promise<void>): void {
  // In a build without its module, the package fails as soon as it is loaded.
  if (!requireOptionalNativeModule('ExpoTaskManager')) return;
  const { defineTask } = require('expo-task-manager') as typeof TaskManager;
  defineTask(name, ({ data }) => run(data));
}
