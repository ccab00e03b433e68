import { useEffect, useState } from 'react';
import { useEngineValue, useStationsValue } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { useSnapshotPart } from '../../seam/use-snapshot';
import { type GridHere, hereAt, hereByBeacon } from './grid-target';

/**
 * The square that the station stands in, for screens that measure from it. `asked` tells when the user has answered
 * whether the app may know, so that there is nothing to wait for any more.
 */
export function useGridHere(): { readonly here: GridHere | null; readonly asked: boolean } {
  const { location } = useStation();
  const [asked, setAsked] = useState(false);
  const known = useSnapshotPart(location.place, ({ measured, home }) => {
    const point = measured ?? home;
    return point && hereAt(point);
  });
  const call = useEngineValue(({ identity }) => identity.call);
  const heard = useStationsValue(({ stations }) => (known ? null : hereByBeacon(call, stations)));
  useEffect(() => {
    async function ask() {
      const { granted } = await location.askForPermission();
      setAsked(true);
      const { measured, home } = location.place.get();
      if (granted && !measured && !home) await location.warm();
    }
    // Where the device can't tell, the station's own beacons do.
    ask().catch(() => undefined);
  }, [location]);
  return { here: known ?? heard, asked };
}
