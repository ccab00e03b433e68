/*
 * Runs conversations with a group's server through deriveNetStatus and checks the membership that
 * comes out. Messages are stamped in whole hours since zero, and the number before the expectation
 * is the hour at which the status is asked for. Expectations name just the fields that matter to a
 * case.
 */
import { expect, test } from 'vitest';
import type { Message } from '../../storage';
import { storedMessage } from '../../test/stored-message';
import { deriveNetStatus } from './net-status';

const HOUR = 3_600_000;
const sent = (text: string, hour: number, state: Message['state'] = 'transmitted') =>
  storedMessage({ direction: 'out', text, state, createdAt: hour * HOUR });
const heard = (text: string, hour: number) => storedMessage({ text, createdAt: hour * HOUR });

// A renewal holds for twelve hours. Joined at hour 1, the station is in until 13, and at 13 sharp
// it has lapsed. In the last case 22 to 34 is a full twelve hours, so checkedInAt starts again at
// 34, while 40 merely moves since.
test.each<[string, readonly Message[], number, object]>([
  ['nothing was said', [], 1, { membership: 'unknown', since: null }],
  ['the command still waits', [sent('J HIKERS', 1, 'queued')], 2, { membership: 'unknown' }],
  ['another group', [sent('J HIKER', 1), heard('N:HIKER Now Monitoring', 1)], 2, { membership: 'unknown' }],
  ['joined', [sent('j hikers ', 1)], 2, { membership: 'in', confirmed: false, expiresAt: 13 * HOUR }],
  ['acknowledged', [sent('K HIKERS', 1, 'acked')], 2, { membership: 'in', confirmed: true }],
  ['a post was passed on', [heard('N:HIKERS 5 Messages Sent', 1)], 2, { membership: 'in', subscribers: 5 }],
  ['left', [sent('J HIKERS', 1), sent('U HIKERS', 2)], 3, { membership: 'out', confirmed: false, lapsed: false }],
  ['thrown out', [sent('J HIKERS', 1), heard('N:HIKERS Removed', 1)], 2, { membership: 'out', confirmed: true }],
  [
    'forgotten by the server',
    [sent('K HIKERS', 1, 'acked'), heard('Member Of HOTG(57) +', 2), heard('WXNET(23)', 3)],
    3,
    { membership: 'out', confirmed: true },
  ],
  ['on the list', [sent('J HIKERS', 1), heard('Member Of HIKERS(4)', 9)], 10, { membership: 'in', since: HOUR }],
  ['perhaps on the rest of the list', [sent('J HIKERS', 1), heard('Member Of HOTG(57) +', 2)], 3, { membership: 'in' }],
  ['silent for half a day', [sent('J HIKERS', 1)], 13, { membership: 'out', lapsed: true, since: null }],
  [
    'renewed in time, and once too late',
    [0, 11, 22, 34, 40].map((hour) => sent('K HIKERS', hour)),
    41,
    { membership: 'in', checkedInAt: 34 * HOUR, since: 40 * HOUR },
  ],
])('where the station stands: %s', (_, messages, hour, status) => {
  // Messages go in newest first and the name in mixed case; neither may change the result.
  expect(deriveNetStatus('Hikers', messages.toReversed(), [], hour * HOUR)).toMatchObject(status);
});

test('a post in the room renews the membership', () => {
  // Without the post at 11 the membership would have ended at 12; the received one at 12 renews
  // nothing.
  const posts = [sent('Anybody up the hill?', 11), heard('Me', 12)];
  expect(deriveNetStatus('HIKERS', [sent('J HIKERS', 0)], posts, 20 * HOUR)).toMatchObject({
    membership: 'in',
    since: 11 * HOUR,
    checkedInAt: 0,
  });
});
