import type { LoopClock, Track } from '../../native/looping-view/api';

export interface StageProps {
  /** Otherwise the stage shows the whole scene, and nothing moves. */
  readonly running: boolean;
}

/** At this moment everything of a scene shows, and nothing has begun to fade. */
const STILL = 0.9;
/** From here on the scene fades, so that each loop begins on an empty stage. */
const FADE_OUT = 0.93;

export function sceneClock(loopMs: number, running: boolean): LoopClock {
  return { loopMs, stillAt: running ? null : STILL };
}

/** From one value to another between two moments of the clock, and back with the rest of the scene. */
export function during(from: number, to: number, [begins, ends]: readonly [number, number]): Track {
  return [
    [0, from],
    [begins, from],
    [ends, to],
    [FADE_OUT, to],
    [1, from],
  ];
}

/** How a text comes in: it rises a little while it fades in, and stays up. */
export function arriving(at: number, takes = 0.05) {
  const down: Track = [
    [0, 6],
    [at, 6],
    [at + takes, 0],
    [1, 0],
  ];
  return { opacity: during(0, 1, [at, at + takes]), moves: { to: 'down', by: down } } as const;
}
