import { useEffect, useState } from 'react';
import type { LatLon } from '../../foundation/great-circle';
import { findPlace } from '../../native/place-finder';
import type { FindPlace, PlaceAddress } from '../../native/place-finder/api';

export interface PlaceOptions {
  /** Also where the region is known. */
  readonly includeCountry?: boolean;
  /** Without the town, for places that are only roughly known. */
  readonly regionOnly?: boolean;
}

/** Null where nothing is known, or the name can't be had now. */
type PlaceName = (latitude: number, longitude: number, options?: PlaceOptions) => Promise<string | null>;

/** "Munich, Bavaria": what people call a place. */
const placeName: PlaceName = createPlaceName(findPlace);

/** A car passes as many within some hours. */
const MOST_KNOWN = 2000;

/** Asks once for each place of about a hundred metres. */
export function createPlaceName(lookUp: FindPlace): PlaceName {
  const known = new Map<string, string | null>();
  return async (latitude, longitude, { includeCountry = false, regionOnly = false } = {}) => {
    const key = [latitude.toFixed(3), longitude.toFixed(3), includeCountry, regionOnly].join();
    const name = known.get(key);
    if (name !== undefined) return name;
    try {
      const address = await lookUp(latitude, longitude);
      const found = address && formatPlace(address, { includeCountry, regionOnly });
      if (known.size >= MOST_KNOWN) known.clear();
      known.set(key, found);
      return found;
    } catch {
      // No network: the next one to ask may have more luck.
      return null;
    }
  };
}

/** Whoever shortens a name takes the last part off at ", ". */
export function formatPlace(address: PlaceAddress, { includeCountry, regionOnly }: PlaceOptions): string | null {
  const { city, subregion, region, country } = address;
  const parts = [regionOnly ? null : city || subregion, region, includeCountry || region === null ? country : null];
  return parts.filter(Boolean).join(', ') || null;
}

/** The name of a place that a screen shows; null while none is known. */
export function usePlaceName(
  place: { readonly [Degrees in keyof LatLon]: number | null },
  options: PlaceOptions = {},
): string | null {
  const { latitude, longitude } = place;
  const { includeCountry, regionOnly } = options;
  const at = `${latitude},${longitude},${includeCountry},${regionOnly}`;
  const [found, setFound] = useState<{ readonly at: string; readonly name: string | null } | null>(null);
  useEffect(() => {
    if (latitude === null || longitude === null) return;
    let isShown = true;
    void placeName(latitude, longitude, { includeCountry, regionOnly }).then(
      (name) => isShown && setFound({ at, name }),
    );
    return () => {
      isShown = false;
    };
  }, [latitude, longitude, includeCountry, regionOnly, at]);
  return found?.at === at ? found.name : null;
}
