import { type Callsign, isAx25Address, MAX_DIGIPEATERS, parseCallsign } from '../../core';

/** A station that AX.25 can address; null for any other text. */
export function packetCallsign(text: string): Callsign | null {
  const parsed = parseCallsign(text);
  if (!parsed) return null;
  const { call, ssid } = parsed;
  return isAx25Address({ call, ssid }) ? { call, ssid } : null;
}

/** The repeaters of a path, with blanks or commas between them; null when one is none, or there are too many. */
export function packetPath(text: string): readonly Callsign[] | null {
  const hops = text.split(/[\s,]+/).filter((piece) => piece !== '');
  if (hops.length > MAX_DIGIPEATERS) return null;
  const path = hops.map(packetCallsign).filter((hop) => hop !== null);
  return path.length === hops.length ? path : null;
}
