import { lazyLog, logStamp } from './persistent-log';

export const APP_LOG_LINES = 5000;

const log = lazyLog('app', APP_LOG_LINES);

/** Writes one line about what the app did. The area is a short word: "message", "aprs-is", "update". */
export function noteApp(area: string, text: string, time = Date.now()): void {
  log.note(`${logStamp(time)} ${area.padEnd(7)} ${text}`);
}

export function readAppLog(): string[] {
  return log.lines();
}

/** Forgets the lines in memory; the next use reads them from the file again. */
export function clearAppLog(): void {
  log.clear();
}
