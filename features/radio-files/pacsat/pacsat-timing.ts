/** How long the stations of a file transfer wait for each other, in milliseconds unless the name says otherwise. */
export const PACSAT_TIMING = {
  /** From pressing the key to the first bit on the air. */
  txDelayMs: 400,
  /** A burst ends with the piece that fills this much air time. */
  burstAirMs: 15_000,
  /** How long a receiver lets the channel rest before it answers a header it has just heard. */
  turnMs: 500,
  /** How long the sender listens after a check-in or a probe. */
  listenMs: 4000,
  /** Share of the air time sent since the last answer that the first listening window grows by. */
  patienceMeasured: 0.03,
  /** Repeats of an unanswered check-in on a link that keeps up with the sender. */
  checkInRetries: 2,
  /** The same on a link of which that is not known. */
  checkInRetriesUnmeasured: 4,
  /** Between a burst without a check-in and the next one. */
  gapMs: 2000,
  /** Air time of pieces after which the sender asks how the receivers are doing. */
  checkInAirMs: 60_000,
  /** Unanswered check-ins in a row that end the sending. */
  checkInMisses: 3,
  /** Offers and bursts let the channel rest for so long after a frame of another station. */
  holdMs: 500,
  /** A station heard sending a file keeps the frequency for so long after its last piece. */
  yieldMs: 20_000,
  /** The least quiet time before a request that doesn't answer a header just heard. */
  quietMs: 2000,
  /** Receivers of a file for everyone spread their requests over this time. */
  broadcastJitterMs: 3000,
  /** A radio that took nothing, since it sends a picture or Morse code, is tried again after this time. */
  refusedMs: 10_000,
  offerEveryMs: 10_000,
  offerTimes: 3,
  /** How long an offer waits for its first answer. */
  offerWaitMs: 120_000,
  /** How long an offer can be accepted after it was last heard, and how long a finished file takes late answers. */
  offerLapseMs: 600_000,
  /** A declined file that is offered again within this time is declined again. */
  reofferAfterMs: 60_000,
  /** Waiting offers kept from one station. */
  offersPerStation: 5,
  /** Waiting offers kept from all stations. */
  offersInAll: 20,
  /** Headers sent after the last byte to draw a receiver's last report. */
  probeTimes: 5,
  /** A receiver that hears nothing of its file asks for it again after this time. */
  nudgeMs: 20_000,
  /** How often it asks in a row. */
  nudgeTimes: 6,
  /** Repeats of the report that a file has arrived. */
  doneRepeats: 2,
  doneRepeatMs: 15_000,
  /** A file of which nothing was heard for so long has stalled. */
  stallMs: 180_000,
} as const;

/** The one receiver of a file has nobody to wait for, so its requests spread over this time only. */
export const DIRECT_JITTER_MS = 150;

/** The largest content, before compression. */
export const MAX_UNPACKED = 50 * 1024 * 1024;
/** The largest content as it goes on the air. */
export const MAX_FILE_BODY = 1440 * 1024;
/** The largest file taken in as an offer: the largest content with room for its header. */
export const MAX_OFFERED_FILE = MAX_FILE_BODY + 4096;
