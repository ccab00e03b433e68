import { formatCallsign, parseCallsign } from '../../core';
import type { LatLon } from '../../foundation/great-circle';
import type { Station } from '../../storage';

/** The callsign that goes into the paths, in its written form. */
export function digipeaterCallsign(stationCallsign: string): string | null {
  const callsign = parseCallsign(stationCallsign);
  return callsign && formatCallsign(callsign);
}

/** Where a digipeater stands by its own packets, or by those of the same callsign with another SSID. */
export function homeOf(digi: string | null, stations: readonly Station[]): LatLon | null {
  if (digi === null) return null;
  const [call] = digi.split('-');
  const isSameCall = ({ callsign }: Station) => callsign === call || callsign.startsWith(`${call}-`);
  const known = stations.filter(({ latitude, longitude }) => latitude !== null && longitude !== null);
  const home = known.find(({ callsign }) => callsign === digi) ?? known.find(isSameCall);
  return home ? (home as LatLon) : null;
}
