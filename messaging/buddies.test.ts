/*
 * Checks the list of stations listened for, from adding and expiry to the size limit, the reading
 * of stored entries and the choice of net participants. Times are small numbers counted from 0, so
 * each expected end can be worked out by hand.
 */
import { expect, test } from 'vitest';
import { addBuddies, recentNetParticipants, sanitizeBuddies } from './buddies';

const HOUR = 3_600_000;

test('a station is listened for two hours, and anew when it is added again', () => {
  const buddies = addBuddies([], [' n0call-9 ', ''], 'net', 0, 'HAMS');
  expect(buddies).toEqual([{ callsign: 'N0CALL-9', expiresAt: 2 * HOUR, kind: 'net', group: 'HAMS' }]);
  // Adding a listed station deletes its entry first, so it moves to the end and loses its group.
  const again = addBuddies([...buddies, ...addBuddies([], ['N1PEER'], 'query', 0)], ['N0CALL-9'], 'pending', 1);
  expect(again.map(({ callsign, kind, group }) => [callsign, kind, group])).toEqual([
    ['N1PEER', 'query', undefined],
    ['N0CALL-9', 'pending', undefined],
  ]);
  // N1PEER ends at exactly two hours and is dropped; N0CALL-9, added again at 1, ends one
  // millisecond later and stays.
  expect(addBuddies(again, [], 'net', 2 * HOUR)).toHaveLength(1);
});

test('of too many stations those go whose time ends first', () => {
  const calls = Array.from({ length: 20 }, (_, i) => `N0CALL-${i + 1}`);
  const full = addBuddies(addBuddies([], calls.slice(0, 2), 'host', 0, undefined, HOUR), calls.slice(2), 'net', 0);
  // The 21st station forces a cut. N0CALL-1 and N0CALL-2 both end after one hour, and the stable
  // sort lets the earlier one go.
  const kept = addBuddies(full, ['N1PEER'], 'query', 0).map(({ callsign }) => callsign);
  expect(kept).toEqual([...calls.slice(1), 'N1PEER']);
});

test('what is stored and no buddy is left out', () => {
  const buddy = { callsign: 'N1PEER', expiresAt: 1, kind: 'host' };
  const others = [{ ...buddy, kind: 'friend' }, { ...buddy, callsign: ' ' }, { ...buddy, expiresAt: '1' }, null];
  expect(sanitizeBuddies([...others, { ...buddy, group: '' }])).toEqual([buddy]);
});

test('whoever took part in a net lately is listened for, but not the own stations', () => {
  const heard = (callsign: string, last = 3 * HOUR) => ({ callsign, last });
  const roster = [heard('n0call'), heard('N0CALL-9'), heard('n0callx'), heard('N1PEER', HOUR)];
  // The window opens at one hour, exclusive, so N1PEER falls out. N0CALL-9 counts as own whatever
  // its suffix.
  expect(recentNetParticipants(roster, 'N0CALL-7', 3 * HOUR)).toEqual(['N0CALLX']);
  expect(recentNetParticipants(Array(20).fill(heard('N1PEER')), '', 3 * HOUR)).toHaveLength(15);
});
