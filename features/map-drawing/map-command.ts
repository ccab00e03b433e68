import { noteApp } from '../../foundation/logs/app-log';
import { captureCrash } from '../../foundation/reports/crash-reports';

/**
 * Moves a map's camera, at the place in the code that the name tells. A map may leave the screen before its command
 * arrives: that is worth a line in the log, anything else a report.
 */
export function mapCommand(place: string, command: () => unknown): void {
  const fail = (error: unknown) => {
    if (mapViewGone(error)) noteApp('map', `${place}: the map had gone, nothing moved`);
    else captureCrash(error, 'nonfatal', { where: place });
  };
  try {
    Promise.resolve(command()).catch(fail);
  } catch (error) {
    fail(error);
  }
}

/** Whether an error is the map view's own way to say that it is no longer there. */
export function mapViewGone(error: unknown): boolean {
  const text = error instanceof Error ? error.message : typeof error === 'string' ? error : '';
  return text.includes('ref is null, wait for the map') || /reactTag.*resolved to/s.test(text);
}
