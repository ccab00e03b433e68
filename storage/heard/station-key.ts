import { parseCallsign } from '../../core';

/** The two columns by which a station is stored and found. */
interface StationKey {
  readonly call: string;
  readonly ssid: number;
}

/**
 * The one way from callsign text to a station's columns. Internet names such as N0CALL-AB are stored whole, so the
 * callsign parser decides first; text that is no callsign at all is split at its dash.
 */
export function stationKey(text: string): StationKey {
  const callsign = parseCallsign(text);
  return callsign ? { call: callsign.call, ssid: callsign.ssid } : splitCallsign(text);
}

/** The text before the first "-" in capitals, and the number that the rest begins with. */
export function splitCallsign(text: string): StationKey {
  const dash = text.indexOf('-');
  if (dash < 0) return { call: text.toUpperCase(), ssid: 0 };
  const digits = /^\d+/.exec(text.slice(dash + 1));
  return { call: text.slice(0, dash).toUpperCase(), ssid: digits ? Number(digits[0]) : 0 };
}
