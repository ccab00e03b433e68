import { useEffect, useState } from 'react';
import type { CachedFix, OwnPosition } from '../../engine/features/location';
import { useStationLost } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import type { LatLon } from '../../foundation/great-circle';
import { useSnapshot } from '../../seam/use-snapshot';
import type { StationPlace } from './location-service';

export interface OwnLocation {
  /** Whether the map may show it. */
  readonly allowed: boolean;
  readonly position: OwnPosition | CachedFix | LatLon | null;
  readonly source: 'gps' | 'beacon' | null;
}

/** Where the station is, followed while somebody looks. The first map of a window asks for the permission. */
export function useOwnLocation(looking: boolean): OwnLocation {
  const { location } = useStation();
  const source = useSnapshot(location.source);
  const [allowed, setAllowed] = useState(false);
  const isLost = useStationLost();
  useEffect(() => {
    if (isLost || allowed) return;
    let isWanted = true;
    async function ask() {
      const { granted } = await location.askForPermission();
      if (!isWanted || !granted) return;
      setAllowed(true);
      // A receiver may take a minute to its first fix: where the device was last is good enough to begin with.
      if (!location.place.get().measured) await location.warm();
    }
    // A device without a position shows the map without one.
    ask().catch(() => undefined);
    return () => {
      isWanted = false;
    };
  }, [location, isLost, allowed]);
  const position = useFollowedPlace(looking && allowed);
  return { allowed, position: allowed ? position : null, source: looking ? source : null };
}

/** The newest known place of the station, kept new while somebody looks. */
export function useFollowedPlace(looking: boolean): OwnLocation['position'] {
  const { location } = useStation();
  const place = useSnapshot(location.place);
  // A station forgets whoever it loses, and one that was started again never knew them.
  const isLost = useStationLost();
  useEffect(() => {
    if (!looking || isLost) return;
    const following = location.follow();
    return () =>
      detached(
        'map.stopFollowing',
        following.then((end) => end()),
      );
  }, [location, looking, isLost]);
  return knownPlace(place);
}

/** A position that is followed comes at least twice as often. */
const FOLLOWED_MS = 60_000;

/** The newest point that is known, of any age and source. */
export function knownPlace({ position, measured, home }: StationPlace): OwnLocation['position'] {
  // A receiver goes on measuring when nobody follows the position any more.
  const isLeftBehind = position && measured && measured.timestamp - position.timestamp > FOLLOWED_MS;
  return (isLeftBehind ? measured : position) ?? measured ?? home;
}
