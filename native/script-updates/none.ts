/*
 * Stands in for the update service where scripts can't be replaced: its state is constant and its
 * actions fail.
 */
import type { ScriptUpdateState, ScriptUpdates } from './api';

export const NOTHING: ScriptUpdateState = {
  isChecking: false,
  isDownloading: false,
  isAvailable: false,
  isPending: false,
  downloadedId: null,
  progress: null,
  checkError: null,
  downloadError: null,
  checkedAt: null,
};

/**
 * Being async, it rejects rather than throwing at once; look at enabled before calling.
 */
const unable = async () => {
  throw new Error('This build gets no newer scripts');
};

/** Of a build whose scripts come with itself. */
export const NO_SCRIPT_UPDATES: ScriptUpdates = {
  enabled: false,
  running: { id: null, isBuiltIn: true, createdAt: null, runtimeVersion: null, channel: null, fallback: null },
  useState: () => NOTHING,
  check: unable,
  fetch: unable,
  reload: unable,
};
