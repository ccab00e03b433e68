import { formatCallsign } from '../../core';
import { useEngineValue } from '../../engine/use-engine';

/** The callsign under which check-ins are looked up; null for a station that isn't set up. */
export function useOwnCall(): string | null {
  return useEngineValue(({ configured, identity }) => (configured ? formatCallsign(identity) : null));
}
