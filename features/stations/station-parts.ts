import type { ComponentType } from 'react';

/** Parts of a station's page that are still being built. Whoever builds one puts it here, and the page shows it. */
export interface StationParts {
  readonly WhoisLookup: ComponentType<{ readonly target: string }> | null;
}

export const STATION_PARTS: StationParts = { WhoisLookup: null };
