/*
 * Answers as the sole holder of the database from the start: the state is 'held', waiting work
 * runs within the call, and listeners are not kept, since nothing changes.
 */
import type { TabLock } from './api';

const always: TabLock = {
  holdTabLock: async () => {},
  whenTabLockHeld: (run) => run(),
  takeOver: async () => {},
  tabLockState: () => 'held',
  onTabLockChange: () => () => {},
  storageLost: () => false,
  reloadPage: () => {},
  askToKeepStorage: () => {},
  askToKeepStorageForRegions: () => {},
};

/**
 * They can be handed out as plain functions because none of them uses `this`.
 */
export const {
  holdTabLock,
  whenTabLockHeld,
  takeOver,
  tabLockState,
  onTabLockChange,
  storageLost,
  reloadPage,
  askToKeepStorage,
  askToKeepStorageForRegions,
} = always;
