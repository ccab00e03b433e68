import { useEffect, useState } from 'react';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import { keepUnchanged } from '../../foundation/state/keep-unchanged';
import type { CwStats } from '../../native/link-modules/api';

const READ_EVERY_MS = 100;
/** A key that was down a moment ago is still seen as down: its dots are shorter than the time between two readings. */
const KEYED_FOR_MS = 150;

/** What is heard at this moment. */
export interface CwReading {
  readonly level: number;
  /** 0 while none is found. */
  readonly pitchHz: number;
  readonly wpm: number;
  readonly keyed: boolean;
  /** The last dots and dashes. */
  readonly pattern: string;
}

const NOTHING: CwReading = { level: 0, pitchHz: 0, wpm: 0, keyed: false, pattern: '' };

export function useReading(active: boolean): CwReading {
  const { cw } = useStation();
  const [reading, setReading] = useState(NOTHING);
  useEffect(() => {
    if (!active) return;
    let isWaiting = false;
    let isOver = false;

    async function read() {
      if (isWaiting) return;
      isWaiting = true;
      const stats = await cw.cwStats().finally(() => {
        isWaiting = false;
      });
      if (!isOver) setReading((last) => keepUnchanged(last, stats ? readingOf(stats) : NOTHING));
    }

    const timer = setInterval(() => detached('cw.stats', read()), READ_EVERY_MS);
    return () => {
      isOver = true;
      clearInterval(timer);
      setReading(NOTHING);
    };
  }, [cw, active]);
  return reading;
}

function readingOf({ level, pitchHz, wpm, markMsAgo, pattern }: CwStats): CwReading {
  const keyed = markMsAgo !== null && markMsAgo >= 0 && markMsAgo < KEYED_FOR_MS;
  return { level, pitchHz: Math.round(pitchHz), wpm: Math.round(wpm), keyed, pattern };
}
