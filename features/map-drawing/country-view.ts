import { useEffect, useState } from 'react';
import { deviceRegion } from '../../foundation/reports/usage-queue';
import { findCountry } from '../../native/place-finder';
import { type MapFitView, viewForPoints } from './fit-view';

/** Fits on a phone, and looks well on a large screen. */
const SIZE = { width: 360, height: 260 };

/** The user's country, for maps of a station that nobody can place; null until it is known. */
export function useCountryView(): MapFitView | null {
  const [view, setView] = useState<MapFitView | null>(null);
  useEffect(() => {
    let isWanted = true;
    async function find() {
      const bounds = await findCountry(deviceRegion() ?? '');
      if (!isWanted || !bounds) return;
      const [west, south, east, north] = bounds;
      const corners = [
        { latitude: south, longitude: west },
        { latitude: north, longitude: east },
      ];
      setView(viewForPoints(corners, SIZE));
    }
    // Without the list of towns the map begins where it always did.
    find().catch(() => undefined);
    return () => {
      isWanted = false;
    };
  }, []);
  return view;
}
