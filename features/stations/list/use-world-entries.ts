import { useEffect, useState } from 'react';
import { useEngineValue } from '../../../engine/use-engine';
import { MINUTE_MS } from '../../../foundation/time/durations';
import { timeOfDay } from '../../../foundation/time/timing';
import { useWorld } from '../../world/world-provider';
import { type StationListEntry, worldEntry } from './station-entries';

const LISTED = 500;
const DAY_MINUTES = 1440;
const SHORTEST_SEARCH = 2;
/** Nobody needs an answer to half a callsign. */
const TYPING_MS = 400;

interface WorldEntriesOptions {
  readonly isWanted: boolean;
  readonly looking: boolean;
  readonly search: string;
}

interface WorldEntries {
  /** Whether there is anything to ask for: a build or a filter may leave the world out. */
  readonly isOffered: boolean;
  readonly recent: readonly StationListEntry[];
  /** What the back-end finds for the search. */
  readonly found: readonly StationListEntry[];
}

const NONE: readonly StationListEntry[] = [];

/** The back-end's stations as rows of the list. */
export function useWorldEntries({ isWanted, looking, search }: WorldEntriesOptions): WorldEntries {
  const world = useWorld();
  const { origin, hideGlobal, maxAgeMin } = useEngineValue((engine) => engine.viewFilter);
  const isOffered = world.enabled && origin !== 'rf' && !hideGlobal;
  const isOn = isOffered && isWanted;

  const [recent, setRecent] = useState(NONE);
  const { version, recent: askRecent, search: askSearch } = world;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new version knows of others
  useEffect(() => {
    if (!isOn) setRecent(NONE);
    if (!isOn || !looking) return;
    const since = timeOfDay() - (maxAgeMin ?? DAY_MINUTES) * MINUTE_MS;
    return whileWanted(askRecent(since, LISTED), (points) => setRecent(points.map(worldEntry)));
  }, [isOn, looking, version, maxAgeMin, askRecent]);

  const [found, setFound] = useState(NONE);
  const sought = search.trim().toUpperCase();
  useEffect(() => {
    if (!isOn || sought.length < SHORTEST_SEARCH) {
      setFound(NONE);
      return;
    }
    let stop = () => {};
    const timer = setTimeout(() => {
      stop = whileWanted(askSearch(sought), (stations) => setFound(stations.map(worldEntry)));
    }, TYPING_MS);
    return () => {
      clearTimeout(timer);
      stop();
    };
  }, [isOn, sought, askSearch]);
  return { isOffered, recent, found };
}

/** Takes an answer unless the answered function is called before it comes. What shows outlasts a failure. */
function whileWanted<Answer>(asked: Promise<Answer>, take: (answer: Answer) => void): () => void {
  let isWanted = true;
  asked.then(
    (answer) => isWanted && take(answer),
    () => {},
  );
  return () => {
    isWanted = false;
  };
}
