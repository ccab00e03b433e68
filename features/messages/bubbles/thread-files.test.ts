/*
 * Checks which files belong to a conversation and between which messages they stand. Both tests
 * draw on `VIEW`, where transfers and stored records overlap, so that a file known from both sides
 * has to come out once.
 */
import { expect, test } from 'vitest';
import { incomingFile, outgoingFile, receivedFile, sentFile } from '../../../test/radio-files';
import { storedMessage } from '../../../test/stored-message';
import { conversationOf } from '../conversation/conversation';
import { conversationRows } from '../conversation/conversation-rows';
import { placeFiles, threadFilesFor } from './thread-files';

const VIEW = {
  transfers: [
    incomingFile({ id: 'in:1', state: 'done', offeredAt: 10 }),
    incomingFile({ id: 'in:2', state: 'done' }),
    incomingFile({ id: 'in:3', from: 'Q1ABC-7', offeredAt: 40 }),
    outgoingFile(null, { id: 'out:1', accepted: ['Q1ABC'], createdAt: 30 }),
    outgoingFile('Q9ZZZ', { id: 'out:3' }),
    outgoingFile('Q1ABC', { id: 'out:4', createdAt: 20 }),
  ],
  saved: {
    alwaysAccept: [],
    received: [receivedFile('Q1ABC', { id: 'a', transferId: 'in:1', receivedAt: 50 })],
    sent: [
      sentFile(null, { id: 'out:1', accepted: ['Q1ABC', 'Q9ZZZ'], sentAt: 30 }),
      sentFile('Q9ZZZ', { id: 'b' }),
      sentFile(null, { id: 'c', sentAt: 1 }),
    ],
  },
};

// `in:1` shows up as its record `a`, placed by its offer at 10 and not by its receipt at 50.
// `in:2` is done but has no record, so it is left out. `in:3` comes from another SSID and joins
// only when SSIDs are grouped.
test.each([
  ['q1abc ', false, ['in:a', 'out:out:4', 'out:out:1']],
  ['Q1ABC-9', true, ['in:a', 'out:out:4', 'out:out:1', 'in:in:3']],
  ['Q1ABC-9', false, []],
  ['', true, []],
])('the files exchanged with "%s" stand there once, by the time of their offer', (peer, groupSsids, keys) => {
  expect(threadFilesFor(VIEW, peer, groupSsids).map(({ key }) => key)).toEqual(keys);
});

// The comparison is strict: the file at 20 doesn't stand above the message at 20 but above the one
// at 35, and the file at 40 has no later message.
test('a file stands above the first message that is later', () => {
  const messages = [10, 20, 35].map((createdAt) => storedMessage({ id: `at ${createdAt}`, createdAt }));
  const rows = conversationRows(conversationOf('direct:Q1ABC', null)!, messages, { joinParts: true, unread: null });
  const { above, below } = placeFiles(threadFilesFor(VIEW, 'Q1ABC', true), rows);
  expect([...above].map(([row, files]) => [row, files.map(({ at }) => at)])).toEqual([
    ['at 20', [10]],
    ['at 35', [20, 30]],
  ]);
  expect(below.map(({ at }) => at)).toEqual([40]);
});
