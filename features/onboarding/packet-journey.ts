/** Where a packet is on its way, hop by hop. */
export interface JourneyMoment {
  /** The hop that it is at, or glides to. */
  readonly at: number;
  /** The last hop that it has reached. */
  readonly lit: number;
  readonly glides: boolean;
}

export const GLIDE_MS = 700;
const START_MS = 700;
const REST_MS = 450;
const PAUSE_MS = 1800;

/** Sends a packet along so many hops, over and over, until the function that this answers is called. */
export function playJourney(hops: number, show: (moment: JourneyMoment) => void): () => void {
  let timer: ReturnType<typeof setTimeout>;

  function start() {
    show({ at: 0, lit: 0, glides: false });
    timer = setTimeout(glideTo, START_MS, 1);
  }

  function glideTo(hop: number) {
    show({ at: hop, lit: hop - 1, glides: true });
    timer = setTimeout(arrive, GLIDE_MS, hop);
  }

  function arrive(hop: number) {
    show({ at: hop, lit: hop, glides: true });
    timer = hop + 1 < hops ? setTimeout(glideTo, REST_MS, hop + 1) : setTimeout(start, REST_MS + PAUSE_MS);
  }

  start();
  return () => clearTimeout(timer);
}
