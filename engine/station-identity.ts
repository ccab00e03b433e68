import type { AppConfig } from '../config/app-config';
import { type Callsign, parseCallsign } from '../core';

/** Stands in for a callsign that isn't one. Nothing is ever transmitted under it. */
const NO_CALLSIGN: Callsign = { call: 'N0CALL', ssid: 0 };

export function stationIdentity({ callsign }: Pick<AppConfig, 'callsign'>): Callsign {
  return parseCallsign(callsign) ?? NO_CALLSIGN;
}
