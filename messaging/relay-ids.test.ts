/*
 * Checks that a relay request's id carries its route and its wish for an acknowledgement, that a
 * stored note overrides that route, and which notes survive reading. The ids are matched
 * literally, because the same strings are parsed again later.
 */
import { expect, test } from 'vitest';
import { storedMessage } from '../test/stored-message';
import { heldRoute, readHeld, relayHeldTo, relayRequestId, restoredResend, withHeld } from './relay-ids';

const DAY = 86_400_000;

test.each([
  [{}, 'out:abc:1000:relay', null],
  [{ heldTo: 'internet', noAck: true }, 'out:abc:1000:relay:is:noack', 'internet'],
  [{ heldTo: 'rf' }, 'out:abc:1000:relay:rf', 'rf'],
] as const)('a request that is sent %j says so in its id', (options, id, heldTo) => {
  expect(relayRequestId('abc', 1000, options)).toBe(id);
  expect(relayHeldTo(id)).toBe(heldTo);
});

test('a route that was told to this device wins over the one in the id', () => {
  const id = 'out:abc:1:relay:is';
  const held = withHeld([], [id], { heldTo: 'rf', slug: 'net-1' }, 0);
  expect(heldRoute(new Map([[id, held[0]!]]), id)).toMatchObject({ heldTo: 'rf', slug: 'net-1' });
  expect(heldRoute(new Map(), id)).toEqual({ heldTo: 'internet', slug: null });
  expect(heldRoute(new Map(), 'out:abc:1:00')).toBeNull();
});

// A wire id alone is enough to ask for one. Without it, the id must be a relay request that
// doesn't end in the no-acknowledgement suffix.
test.each([
  ['00', 'out:abc:1:00', true],
  [null, 'out:abc:1:relay', true],
  [null, 'out:abc:1:relay:rf:noack', false],
  [null, 'out:abc:1:x', false],
])('a restored message with number %s and id %s asks for an acknowledgement: %s', (wireId, id, requestAck) => {
  const message = storedMessage({ id, wireId, direction: 'out', state: 'failed' });
  expect(restoredResend({ ...message, failureReason: 'restored' })).toEqual({ requestAck });
  expect(restoredResend(message)).toBeNull();
});

// The 250 valid notes are a millisecond apart, so the limit drops the oldest 50. The broken ones
// have a slug that is refused, an id one character too long and an age one millisecond over 30
// days. The first shares its id with the newest valid note and would replace it if accepted.
test('the newest 200 held messages of the last 30 days are kept', () => {
  const entry = (at: number, changes = {}) => ({ id: `out:${at}`, heldTo: 'rf', slug: null, at, ...changes });
  const many = Array.from({ length: 250 }, (_, i) => entry(31 * DAY - i));
  const broken = [entry(31 * DAY, { slug: 'Net-1' }), entry(31 * DAY, { id: 'x'.repeat(201) }), entry(DAY - 1)];
  const held = readHeld([...many, ...broken], 31 * DAY);
  expect(held).toHaveLength(200);
  expect(held.at(-1)).toEqual(entry(31 * DAY));
  expect(readHeld([entry(1), entry(1, { slug: 'later' })], 1)).toEqual([entry(1, { slug: 'later' })]);
});
