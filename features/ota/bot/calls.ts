/** The pattern of a callsign in the replies of the programme's bot. A word without a digit is none. */
export const CALL = '(?=[A-Z]*\\d)[A-Z0-9]{1,9}(?:-\\d{1,2})?';

/** What all SSIDs of a station share: an op and its points belong to that. */
export function baseOf(callsign: string): string {
  return callsign.trim().toUpperCase().split('-', 1)[0] ?? '';
}

export function sameStation(a: string, b: string): boolean {
  const base = baseOf(a);
  return base !== '' && base === baseOf(b);
}
