/*
 * Checks how file transfers are merged into the conversation list: which row they move, what it
 * then says and what counts as unread. Most cases run the activity map and the merge together and
 * compare rows as short texts. Times are given in minutes and the threads are listed newest first,
 * as the merge needs them. The last test covers the archive filter by itself.
 */
import { expect, test } from 'vitest';
import { parseThreadId, type Thread } from '../../../storage';
import { incomingFile, outgoingFile, receivedFile, sentFile } from '../../../test/radio-files';
import type { ShownRadioFiles } from '../../radio-files/transfers/radio-files-service';
import { fileActivityByPeer, withFileActivity, withoutPutAway } from './file-activity';

const MINUTE = 60_000;

/**
 * The last message is a failed one by default. A row that shows a file loses its state, so
 * 'failed' in an expected text means that the message is still what the row shows.
 */
function thread(id: string, minutes: number, more: Partial<Thread> = {}): Thread {
  return {
    ...parseThreadId(id)!,
    id,
    displayName: null,
    lastActivityAt: minutes * MINUTE,
    lastMessageText: 'hello',
    unreadCount: 0,
    muted: false,
    archivedAt: null,
    lastMessageDirection: 'out',
    lastMessageState: 'failed',
    lastMessageSentVia: null,
    ...more,
  };
}

/** Each row of the list as a text: its id, what it previews, and how much is unread. */
function listed(threads: readonly Thread[], files: Partial<ShownRadioFiles>, groupSsids = true, now = 30 * MINUTE) {
  const view = { transfers: [], ...files, saved: { received: [], sent: [], alwaysAccept: [], ...files.saved } };
  const activities = fileActivityByPeer(view, groupSsids, now);
  const merged = withFileActivity(threads, activities, groupSsids, ({ what, name }) => `${what} ${name}`);
  // Empty parts are left out, and an unread count of 0 becomes null, so a row ends in a number
  // only when something is unread.
  const rows = merged.threads.map(({ id, lastMessageText, lastMessageState, unreadCount }) =>
    [id, lastMessageText, lastMessageState, unreadCount || null].filter(Boolean).join(', '),
  );
  return { rows, fileOnly: [...merged.fileOnly] };
}

/**
 * The sender has an SSID while the threads are named without one, so these offers find their row
 * only through grouping.
 */
const offer = (minutes: number, from = 'Q1ABC-7') =>
  incomingFile({ id: `in:${from}`, from, offeredAt: minutes * MINUTE, offerHeardAt: minutes * MINUTE });

test('an offer moves its conversation up as a message would, and counts as unread while it can be accepted', () => {
  // The offer at 26 is newer than both threads. Q1ABC moves from 10 to the top, and its 2 unread
  // become 3.
  const threads = [thread('direct:Q2XYZ', 25), thread('direct:Q1ABC', 10, { unreadCount: 2 })];
  expect(listed(threads, { transfers: [offer(26)] }).rows).toEqual([
    'direct:Q1ABC, offer photo.jpg, 3',
    'direct:Q2XYZ, hello, failed',
  ]);
  // By minute 40 the offer from 26 has lapsed. It no longer adds to the 2 unread, but the row
  // keeps its place and its preview.
  expect(listed(threads, { transfers: [offer(26)] }, true, 40 * MINUTE).rows[0]).toBe(
    'direct:Q1ABC, offer photo.jpg, 2',
  );
  // What was written since stays what the row shows.
  const written = [thread('direct:Q1ABC', 28)];
  // The message at 28 is newer than the offer at 26, so the text stays, yet the offer still counts
  // as 1 unread.
  expect(listed(written, { transfers: [offer(26)] }).rows).toEqual(['direct:Q1ABC, hello, failed, 1']);
});

test('files exchanged with a station that nothing was written to make a row where their time belongs', () => {
  const threads = [thread('direct:Q2XYZ', 25), thread('direct:Q1ABC@Q0CLUB', 20), thread('service:Q1ABC', 5)];
  // The received file's sender is in lower case with a trailing space and is still filed under
  // Q1ABC. Its time of 20 wins over the file sent to the same station at 3. It equals that of the
  // Q0CLUB thread, and on a tie the file's row goes below.
  const saved = {
    alwaysAccept: [],
    received: [receivedFile('q1abc-7 ', { receivedAt: 20 * MINUTE, transferId: 'in:1' })],
    sent: [sentFile(null, { accepted: ['Q1ABC', 'Q3NEW'], sentAt: 3 * MINUTE })],
  };
  // Each of them is stored, and known as a transfer as well.
  const transfers = [incomingFile({ id: 'in:1', state: 'done' }), outgoingFile(null, { id: 'out:2' })];
  expect(listed(threads, { saved, transfers })).toEqual({
    rows: [
      'direct:Q2XYZ, hello, failed',
      'direct:Q1ABC@Q0CLUB, hello, failed',
      'direct:Q1ABC, file photo.jpg',
      'service:Q1ABC, hello, failed',
      'direct:Q3NEW, file photo.jpg',
    ],
    fileOnly: ['direct:Q1ABC', 'direct:Q3NEW'],
  });
  // Without grouping, Q1ABC-7 and Q1ABC are two stations and get a row each.
  expect(listed([], { saved }, false).fileOnly).toEqual(['direct:Q1ABC-7', 'direct:Q1ABC', 'direct:Q3NEW']);
});

test('a file brings a conversation back from the archive only when it is newer', () => {
  const archived = [
    thread('direct:Q1ABC', 1, { archivedAt: 20 * MINUTE }),
    thread('direct:Q1ABC@Q0CLUB', 1, { archivedAt: 28 * MINUTE }),
  ];
  // Counts the activities that are left after one offer at the given minute.
  const left = (minutes: number) => {
    const view = { transfers: [offer(minutes)], saved: { received: [], sent: [], alwaysAccept: [] } };
    return withoutPutAway(fileActivityByPeer(view, true, 0), archived, true).size;
  };
  // An offer at 20, the very time of archiving, stays away, and one at 21 comes back. The Q0CLUB
  // thread, archived at 28, must not matter: under the same key it would hold back the offer at 21
  // too.
  expect([left(20), left(21)]).toEqual([0, 1]);
});
