/*
 * Wraps expo-updates in the app's own terms, or gives NO_SCRIPT_UPDATES where the native module is
 * missing or updates are switched off. That choice is made once, on loading, and the facts about
 * the running scripts are copied then. What changes later comes through useState(), while check(),
 * fetch() and reload() pass each request on.
 */
import { requireOptionalNativeModule } from 'expo';
import type { ScriptUpdates } from './api';
import { NO_SCRIPT_UPDATES } from './none';

export const scriptUpdates: ScriptUpdates = serviceOf(loadUpdates());

/** The package itself fails to load where the app was built without its native half. */
function loadUpdates(): typeof import('expo-updates') | null {
  return requireOptionalNativeModule('ExpoUpdates') && require('expo-updates');
}

function serviceOf(updates: typeof import('expo-updates') | null): ScriptUpdates {
  if (!updates?.isEnabled) return NO_SCRIPT_UPDATES;
  const { isEmbeddedLaunch, isEmergencyLaunch } = updates;
  return {
    enabled: true,
    running: {
      id: isEmbeddedLaunch ? null : updates.updateId,
      isBuiltIn: isEmbeddedLaunch,
      createdAt: updates.createdAt?.getTime() ?? null,
      runtimeVersion: updates.runtimeVersion,
      channel: updates.channel,
      fallback: isEmergencyLaunch ? { reason: updates.emergencyLaunchReason } : null,
    },
    // Calls a hook, so the rules of hooks apply to it. Errors shrink to their messages and dates
    // to milliseconds; whatever is undefined becomes null.
    useState() {
      const state = updates.useUpdates();
      return {
        isChecking: state.isChecking,
        isDownloading: state.isDownloading,
        isAvailable: state.isUpdateAvailable,
        isPending: state.isUpdatePending,
        downloadedId: state.downloadedUpdate?.updateId ?? null,
        progress: state.downloadProgress ?? null,
        checkError: state.checkError?.message ?? null,
        downloadError: state.downloadError?.message ?? null,
        checkedAt: state.lastCheckForUpdateTimeSinceRestart?.getTime() ?? null,
      };
    },
    async check() {
      const { isAvailable, isRollBackToEmbedded } = await updates.checkForUpdateAsync();
      // The way back to the built-in scripts isn't counted as available, but is fetched like any others.
      return isAvailable || isRollBackToEmbedded;
    },
    // Drops the result, so a caller learns only that it succeeded or failed.
    fetch: async () => void (await updates.fetchUpdateAsync()),
    reload: () => updates.reloadAsync(),
  };
}
