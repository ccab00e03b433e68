/*
 * Joins GGA and RMC sentences with the same time of day into one fix, and adds accuracy from the
 * newest GSA and GST. `accept` stores GSA and GST and passes the other two to `join`, which fills
 * the current epoch and has `giveOut` build the fix once the epoch is whole or a new time begins.
 * An epoch gives at most one fix. Sentences must arrive in the order sent, since only one epoch is
 * held.
 */
import type { GgaSentence, GsaSentence, GstSentence, NmeaSentence, RmcSentence } from './nmea-sentences';
import { RANGE_ERROR_M, type ReceiverFix } from './receiver-fix';

/** The sentences about one moment. */
interface NmeaEpoch {
  /**
   * A null time matches no other, so a sentence without one begins an epoch of its own.
   */
  readonly time: number | null;
  GGA: GgaSentence | null;
  RMC: RmcSentence | null;
  /**
   * Set at the first attempt to give the epoch out, even if that yields no fix.
   */
  emitted: boolean;
}

/** How far the error estimate may lie from the moment it stands for. */
const SAME_TIME_MS = 2000;

/** Makes one fix of all that a receiver says about one moment. */
export class NmeaFixTracker {
  private epoch: NmeaEpoch | null = null;
  /**
   * GSA carries no time, so the newest one counts for whatever epoch is given out next.
   */
  private gsa: GsaSentence | null = null;
  private gst: GstSentence | null = null;
  /** Receivers send one of the two or both. Whoever has sent both is waited for. */
  private readonly sent = new Set<'GGA' | 'RMC'>();
  private isFixed = false;
  private satelliteCount: number | null = null;

  /** Whether the receiver knows where it is, by the newest sentence that says so. */
  get hasFix(): boolean {
    return this.isFixed;
  }

  get satellites(): number | null {
    return this.satelliteCount;
  }

  accept(sentence: NmeaSentence): ReceiverFix | null {
    switch (sentence.kind) {
      case 'GSA':
        this.gsa = sentence;
        return null;
      case 'GST':
        this.gst = sentence;
        return null;
      case 'GGA':
        this.satelliteCount = sentence.satellites;
        // Set before joining, so `hasFix` is up to date even while the fix itself is still held
        // back.
        this.isFixed = isRealFixQuality(sentence.quality) && sentence.point !== null;
        return this.join({ GGA: sentence }, sentence);
      case 'RMC':
        this.isFixed = sentence.valid && sentence.point !== null;
        return this.join({ RMC: sentence }, sentence);
    }
  }

  private join(part: Partial<NmeaEpoch>, { kind, timeOfDayMs }: GgaSentence | RmcSentence): ReceiverFix | null {
    const isSameTime = timeOfDayMs !== null && this.epoch?.time === timeOfDayMs;
    // The old epoch has to be given out before the next line replaces it, or a second that lost
    // one of its halves would vanish.
    const left = isSameTime ? null : this.giveOut();
    if (!isSameTime || !this.epoch) this.epoch = { time: timeOfDayMs, GGA: null, RMC: null, emitted: false };
    Object.assign(this.epoch, part);
    this.sent.add(kind);
    const { epoch } = this;
    // At the very first GGA only GGA is expected, so its fix goes out at once. After an RMC has
    // come too, each epoch waits for both.
    const isWhole = [...this.sent].every((expected) => epoch[expected] !== null);
    // The two never compete: `left` holds a fix only if the old epoch lacked a half, so both kinds
    // are expected and the new epoch, with one, isn't whole.
    return (isWhole ? this.giveOut() : null) ?? left;
  }

  private giveOut(): ReceiverFix | null {
    const { epoch, gsa, gst } = this;
    if (!epoch || epoch.emitted) return null;
    epoch.emitted = true;
    const { time, GGA: gga, RMC: rmc } = epoch;
    // One half that denies the fix is enough to drop the epoch, even if the other has a point.
    if ((gga && !isRealFixQuality(gga.quality)) || rmc?.valid === false) return null;
    const point = gga?.point ?? rmc?.point;
    if (!point) return null;
    const date = rmc?.dateUtcMs ?? null;
    return {
      ...point,
      altitude: gga?.altitude ?? null,
      speedMps: rmc?.speedMps ?? null,
      course: rmc?.course ?? null,
      utcMs: date === null || time === null ? null : date + time,
      quality: gga?.quality ?? null,
      satellites: gga?.satellites ?? null,
      hdop: gga?.hdop ?? gsa?.hdop ?? null,
      ...accuracyOf(time, gga?.hdop ?? null, gsa, gst),
    };
  }
}

/** Found by satellites. What is reckoned from the last position, typed in or simulated isn't. */
function isRealFixQuality(quality: number): boolean {
  return quality >= 1 && quality <= 5;
}

type Accuracy = Pick<ReceiverFix, 'fixMode' | 'accuracyM' | 'accuracyMeasured' | 'altitudeAccuracyM'>;

function accuracyOf(
  time: number | null,
  ggaHdop: number | null,
  gsa: GsaSentence | null,
  gst: GstSentence | null,
): Accuracy {
  const fixMode = gsa?.mode === 3 ? '3d' : gsa?.mode === 2 ? '2d' : null;
  const { timeOfDayMs = null, latitudeErrorM = null, longitudeErrorM = null, altitudeErrorM = null } = gst ?? {};
  // An estimate for 12:00:04.5 still serves a fix of 12:00:03, but not one of 12:00:10.
  const isOfThisTime = time !== null && timeOfDayMs !== null && Math.abs(timeOfDayMs - time) <= SAME_TIME_MS;
  if (isOfThisTime && latitudeErrorM !== null && longitudeErrorM !== null) {
    return {
      fixMode,
      accuracyM: Math.hypot(latitudeErrorM, longitudeErrorM),
      accuracyMeasured: true,
      altitudeAccuracyM: fixMode === '2d' ? null : altitudeErrorM,
    };
  }
  return {
    fixMode,
    accuracyM: errorFrom(ggaHdop ?? gsa?.hdop ?? null),
    accuracyMeasured: false,
    altitudeAccuracyM: fixMode === '3d' ? errorFrom(gsa?.vdop ?? null) : null,
  };
}

/**
 * A dilution of 1.2 gives 6 m. It serves the position and, with the vertical dilution, the
 * altitude.
 */
export function errorFrom(dilution: number | null): number | null {
  return dilution === null ? null : dilution * RANGE_ERROR_M;
}
