import { useEffect, useState } from 'react';
import { timeOfDay } from '../../foundation/time/timing';
import type { WorldStation } from './world-answers';
import type { KeptDetail, KeptWeather } from './world-feed';
import { useWorld } from './world-provider';

const AGAIN_MS = 300_000;

/** What the back-end tells of a station: undefined until it is known, null when that is nothing. Of null it isn't asked. */
export function useWorldDetail(id: string | null): KeptDetail | null | undefined {
  return useKept(id, useWorld().detail);
}

export function useWorldWeather(id: string): KeptWeather | null | undefined {
  return useKept(id, useWorld().weather);
}

/** Asks again every five minutes. What was answered last stays until there is something newer. */
function useKept<Answer>(id: string | null, ask: (id: string) => Promise<Answer | null>): Answer | null | undefined {
  const [kept, setKept] = useState<{ readonly id: string; readonly answer: Answer | null } | null>(null);
  useEffect(() => {
    if (id === null) return;
    let isWanted = true;
    const take = (answer: Answer | null) => {
      if (isWanted) setKept({ id, answer });
    };
    // Without its database the station knows nothing, which is what to say unless it knew something before.
    const fail = () => {
      if (isWanted) setKept((before) => (before?.id === id ? before : { id, answer: null }));
    };
    const look = () => void ask(id).then(take, fail);
    look();
    const timer = setInterval(look, AGAIN_MS);
    return () => {
      isWanted = false;
      clearInterval(timer);
    };
  }, [id, ask]);
  if (id === null) return null;
  return kept?.id === id ? kept.answer : undefined;
}

/** How the map is opened on it; null for one that has told no position. */
export function worldOnMap(station: WorldStation): Readonly<Record<string, string>> | null {
  const { id, latitude, longitude, symbol, positionAt, heardAt } = station;
  if (latitude === null || longitude === null) return null;
  return {
    ...{ world: id, lat: String(latitude), lon: String(longitude) },
    worldSymbol: symbol ?? '',
    worldReported: String(positionAt ?? heardAt),
    ...{ at: String(timeOfDay()), focus: '', object: '' },
  };
}
