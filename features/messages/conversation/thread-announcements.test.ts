/*
 * Checks which announcements come out of comparing a snapshot of earlier messages with a later
 * list.
 */
import { expect, test } from 'vitest';
import type { Message } from '../../../storage';
import { storedMessage } from '../../../test/stored-message';
import { snapshotOf, threadAnnouncements } from './thread-announcements';

const sent = (id: string, state: Message['state']) =>
  storedMessage({ id, text: id, direction: 'out', state, createdAt: 10 });
const received = (id: string, createdAt: number) => storedMessage({ id, text: id, peer: 'Q1ABC', createdAt });

test('tells of new messages and of outcomes, each once', () => {
  const before = [received('old', 5), sent('a', 'transmitted'), sent('b', 'failed'), sent('c', 'acked')];
  // `late` was made at 10, no later than the newest message in `before`, so it is passed over,
  // while `new` at 11 counts. `unseen` has an outcome but no earlier state to have changed from,
  // and `c` was acked already.
  const after = [
    received('old', 5),
    received('late', 10),
    sent('a', 'rejected'),
    sent('b', 'acked'),
    sent('c', 'acked'),
    sent('unseen', 'acked'),
    received('new', 11),
  ];
  expect(threadAnnouncements(snapshotOf(before), after)).toEqual([
    { kind: 'rejected', text: 'a' },
    { kind: 'delivered', text: 'b' },
    { kind: 'incoming', from: 'Q1ABC', text: 'new' },
  ]);
  const mail = storedMessage({ threadId: 'app:support', peer: 'APP', text: 'hello', createdAt: 11 });
  expect(threadAnnouncements(snapshotOf(before), [mail])).toMatchObject([{ from: 'Quilvane Support' }]);
  expect(threadAnnouncements(null, after)).toEqual([]);
  // An empty snapshot has minus infinity as its newest time, so even a message made at 1 is news.
  expect(threadAnnouncements(snapshotOf([]), [received('first', 1)])).toHaveLength(1);
});
