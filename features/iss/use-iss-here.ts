import { useEffect, useState } from 'react';
import { useEngineValue, useStationsValue } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import type { LatLon } from '../../foundation/great-circle';
import { useSnapshot } from '../../seam/use-snapshot';
import type { LocationService, StationPlace } from '../location/location-service';
import { heardPlace } from './heard-place';

export interface IssHere {
  /** Where the sky is looked at from; null while that isn't known. */
  readonly here: LatLon | null;
  /** Whether the operator has been asked for their position, where that was needed. */
  readonly asked: boolean;
}

/**
 * The first place that is known of the station stays as long as the screen: searches for passes take their time, and a
 * few kilometres change little. Without one, the place where others have heard the station stands in.
 */
export function useIssHere(enabled: boolean): IssHere {
  const { location } = useStation();
  const known = placeOf(useSnapshot(location.place));
  const [held, setHeld] = useState(known);
  if (!held && known) setHeld(known);
  const [asked, setAsked] = useState(false);
  useEffect(() => {
    if (!enabled) return;
    let isWanted = true;
    async function ask() {
      const isGranted = await askOnce(location);
      if (!isWanted) return;
      setAsked(true);
      if (isGranted && !placeOf(location.place.get())) await location.warm();
      if (isWanted && isGranted) setHeld(placeOf(location.place.get()));
    }
    // A station that can't be placed has no passes to show, and the screens say so.
    ask().catch(() => undefined);
    return () => {
      isWanted = false;
    };
  }, [enabled, location]);

  const call = useEngineValue(({ identity }) => identity.call);
  const heard = useStationsValue(({ stations }) => (held ? null : heardPlace(stations, call)));
  return { here: held ?? heard, asked };
}

async function askOnce(location: LocationService): Promise<boolean> {
  const { granted, canAskAgain } = await location.permission();
  return granted || (canAskAgain && (await location.askForPermission()).granted);
}

export function placeOf({ measured, home }: StationPlace): LatLon | null {
  const point = measured ?? home;
  return point && { latitude: point.latitude, longitude: point.longitude };
}
