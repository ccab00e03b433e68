import { useMemo, useRef } from 'react';
import { useStation } from '../../../engine/use-station';
import type { LatLon } from '../../../foundation/great-circle';
import { keepUnchanged } from '../../../foundation/state/keep-unchanged';
import { useSnapshot } from '../../../seam/use-snapshot';
import type { Station } from '../../../storage';
import { sameStation } from '../bot/calls';
import { type OtaPerson, type OtaPlacedPerson, placeOtaPeople } from './placed-people';

interface PlacingOptions {
  /** The user's own callsign: without a report of its own the station is where this device is. */
  readonly own: string;
  readonly stations: readonly Station[];
  /** For an op that is over: people have moved on since. */
  readonly preferGrid?: boolean;
}

/** Where the people of an op are. */
export function usePlacedPeople(
  people: readonly OtaPerson[],
  { own, stations, preferGrid = false }: PlacingOptions,
): readonly OtaPlacedPerson[] {
  const { measured, home } = useSnapshot(useStation().location.place);
  const here = measured ?? home;
  const placed = useMemo(() => {
    if (people.length === 0) return [];
    const heard = (callsign: string): LatLon | null => {
      const station = stations.find((one) => one.callsign === callsign);
      if (station && station.latitude !== null && station.longitude !== null) {
        return { latitude: station.latitude, longitude: station.longitude };
      }
      return sameStation(callsign, own) ? here : null;
    };
    return placeOtaPeople(people, heard, { preferGrid });
  }, [people, own, stations, here, preferGrid]);
  return useUnchanged(placed);
}

/** The same object for as long as it says the same, so that nothing is drawn or stored anew for it. */
export function useUnchanged<T>(value: T): T {
  const last = useRef(value);
  last.current = keepUnchanged(last.current, value);
  return last.current;
}
