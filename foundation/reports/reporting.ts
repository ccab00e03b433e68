import { appFront } from '../../native/app-front';
import { logStorage } from '../logs/log-files';
import { installLogStorage } from '../logs/persistent-log';
import { flushAnalytics } from './analytics';
import { flushCrashes, hydrateCrashQueue, installCrashReporter, persistTrail } from './crash-reports';
import { reportNativeExits } from './exit-reports';

const LAST_RUN_REPORTED_AFTER_MS = 8000;

/** The first thing in every runtime: from here on lines reach their logs, and errors the crash queue. */
export function beginReporting(): void {
  installLogStorage(logStorage);
  installCrashReporter();
  hydrateCrashQueue();
}

/** Sends what waits as the station runs, until the answered function is called. */
export function startReporting(): () => void {
  const timer = setTimeout(async () => {
    await reportNativeExits();
    await flushCrashes();
  }, LAST_RUN_REPORTED_AFTER_MS);
  const unwatch = appFront.watch((inFront) => {
    if (inFront) {
      void flushCrashes();
    } else {
      flushAnalytics();
      persistTrail();
    }
  });
  return () => {
    clearTimeout(timer);
    unwatch();
  };
}
