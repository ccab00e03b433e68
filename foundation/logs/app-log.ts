import { timeOfDay } from '../time/timing';
import { lazyLog, logStamp } from './persistent-log';

const APP_LOG_LINES = 5000;

const log = lazyLog('app', APP_LOG_LINES);

type StationNote = (area: string, text: string, time: number) => Promise<unknown>;

let noteAtStation: StationNote | null = null;

/** For a window of the desktop host: its lines belong into the log of its station. */
export function followStationLog(note: StationNote): void {
  noteAtStation = note;
}

/** Writes one line about what the app did. The area is a short word: "message", "aprs-is", "update". */
export function noteApp(area: string, text: string, time = timeOfDay()): void {
  const noteHere = () => log.note(`${logStamp(time)} ${area.padEnd(7)} ${text}`);
  if (noteAtStation) noteAtStation(area, text, time).catch(noteHere);
  else noteHere();
}

export function readAppLog(): string[] {
  return log.lines();
}

/** Forgets the lines in memory; the next use reads them from the file again. */
export function clearAppLog(): void {
  log.clear();
}
