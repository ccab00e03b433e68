import { useState } from 'react';
import { useStationLost } from '../../engine/use-engine';
import type { MapModule } from '../../native/map-view/api';

/**
 * What draws a map. It has its ground, its letters and a part of its program from the station's host, and a map that began
 * while that was away would stay empty: until it is back, there is none.
 */
export function useMapView({ MapView }: MapModule): MapModule['MapView'] {
  const isLost = useStationLost();
  const [begins, setBegins] = useState(!isLost);
  if (!isLost && !begins) setBegins(true);
  return begins ? MapView : NoMapYet;
}

const NoMapYet = () => null;
