/*
 * Checks which source `hostFacts` takes the minutes left from when the list is old and the op's
 * page is fresh, missing or tells of the end.
 */
import { expect, test } from 'vitest';
import type { OtaNow, OtaOp, OtaOpPage } from '../site/site-pages';
import { deriveChase } from './chase-state';
import { hostFacts } from './host-facts';

const MINUTE = 60_000;
const callsign = 'N2CALL-7';

/** Of an op that had 15 minutes left when the list was read, 18 minutes ago. */
function minutesLeft(page: Partial<OtaOpPage> | null): number | null {
  const now = 18 * MINUTE;
  const op = { station: callsign, opNumber: 7, minutesLeft: 15 } as OtaOp;
  const snapshot: OtaNow = { fetchedAt: 0, cacheSeconds: 60, stale: false, onAir: [op], recent: [] };
  const opPage = page && { fetchedAt: now, stale: false, positions: [], page: { opNumber: 7, ...page } as OtaOpPage };
  const chase = deriveChase([], { hostCallsign: callsign, now });
  return hostFacts({ callsign, snapshot, opPage, profile: null, botInfo: null, chase, now }).minutesLeft;
}

// The list alone gives 15 - 18 minutes, which is held at 0. A deadline at minute 45 gives 45 - 18
// = 27 and overrules the list. An ended op has no time at all, hence null.
test.each([
  ['nothing', null, 0],
  ['that contacts have made it longer', { status: 'on_air', deadline: 45 * MINUTE }, 27],
  ['that it is over', { status: 'ended', deadline: null }, null],
] as const)('an op whose page tells %s', (_, page, minutes) => expect(minutesLeft(page)).toBe(minutes));
