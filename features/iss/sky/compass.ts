import { asError } from '../../../foundation/as-error';
import { degrees, fullTurn, radians } from '../../../foundation/great-circle';
import { noteApp } from '../../../foundation/logs/app-log';
import { platformLocation } from '../../../native/location';

/** How much of each new reading counts: a hand is never quite still. */
const NEW_SHARE = 0.25;

/** Smooths the readings of a compass, also across north. */
export class HeadingAverage {
  private north = 0;
  private east = 0;
  private share = 1;

  /** Answers whole degrees, from 0 to 359. */
  add(reading: number): number {
    this.east += (Math.sin(radians(reading)) - this.east) * this.share;
    this.north += (Math.cos(radians(reading)) - this.north) * this.share;
    this.share = NEW_SHARE;
    return Math.round(fullTurn(degrees(Math.atan2(this.east, this.north)))) % 360;
  }
}

let loggedFailure: string | null = null;

/** Tells which way the top of this device points, until `ended`. Nobody is asked for anything, and nothing fails. */
export async function followCompass(onHeading: (heading: number) => void, ended: AbortSignal): Promise<void> {
  try {
    const permission = await platformLocation?.getForegroundPermissions();
    if (ended.aborted) return;
    if (!platformLocation || !permission?.granted) return noteFailure('location is not allowed');
    const average = new HeadingAverage();
    const watch = await platformLocation.watchHeading(({ trueHeading, magHeading }) => {
      const reading = trueHeading >= 0 ? trueHeading : magHeading;
      if (Number.isFinite(reading) && !ended.aborted) onHeading(average.add(reading));
    });
    loggedFailure = null;
    if (ended.aborted) watch.remove();
    else ended.addEventListener('abort', () => watch.remove(), { once: true });
  } catch (error) {
    noteFailure(asError(error).message);
  }
}

/** Charts come and go; the log needs the same reason only once. */
function noteFailure(reason: string): void {
  if (reason === loggedFailure) return;
  loggedFailure = reason;
  noteApp('gps', `compass: not started: ${reason}`);
}
