import { useSyncExternalStore } from 'react';
import { AccessibilityInfo } from 'react-native';
import { Announced } from '../foundation/state/published';

/** Whether anything may move: the app's own setting and the system's wish for less motion decide together. */
let allowed = true;
let systemReduces = false;
let watching = false;
const changes = new Announced<void>();

export function useMotion(): boolean {
  return useSyncExternalStore(subscribe, motionOn, motionOn);
}

export function useSystemReducesMotion(): boolean {
  return useSyncExternalStore(subscribe, systemReducesMotion, systemReducesMotion);
}

/** The same answer as `useMotion`, outside components. */
export function motionOn(): boolean {
  return allowed && !systemReduces;
}

export function setAnimations(on: boolean): void {
  if (on === allowed) return;
  allowed = on;
  changes.announce();
}

function systemReducesMotion(): boolean {
  return systemReduces;
}

function subscribe(listener: () => void): () => void {
  watchSystem();
  return changes.listen(listener);
}

/** Begins with the first listener and goes on for the life of the app. */
function watchSystem(): void {
  if (watching) return;
  watching = true;
  AccessibilityInfo.addEventListener('reduceMotionChanged', setSystemReduces);
  // A system that cannot answer leaves the decision to the app's own setting.
  AccessibilityInfo.isReduceMotionEnabled().then(setSystemReduces, () => {});
}

function setSystemReduces(on: boolean): void {
  if (on === systemReduces) return;
  systemReduces = on;
  changes.announce();
}
