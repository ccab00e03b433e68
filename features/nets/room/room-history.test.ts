/*
 * Checks how a room's history is read page by page, how an answer is parsed, and how posts are
 * merged with stored messages. A made-up back-end with numbered posts stands in for the network,
 * so each expected range can be worked out by hand. The merging tests use a history whose clock is
 * 2000 ms ahead, so a post at T + 2000 shows at T.
 */
import { expect, test } from 'vitest';
import type { Message } from '../../../storage';
import { storedMessage } from '../../../test/stored-message';
import {
  earlierLineIndex,
  mergeRoom,
  type ReadPage,
  type RoomHistory,
  type RoomPost,
  readNewest,
  readRoomPosts,
  withOlder,
} from './room-history';

const MINUTE = 60_000;
const NOBODY = { isOwn: () => false, isBlocked: () => false };

/** A back-end that keeps the posts from 1 to `count`, one a second, and hands out `size` at once. */
function keeper(count: number, size: number): { readonly read: ReadPage; readonly asked: (number | null)[] } {
  // Keeps the `before` of each request in order, so that a test can check where reading went on
  // and where it stopped.
  const asked: (number | null)[] = [];
  const read: ReadPage = async (before) => {
    asked.push(before);
    // `before` itself is left out: with 32 posts, a size of 5 and a `before` of 28, the page holds
    // 23 to 27.
    const last = Math.min(count, (before ?? Number.POSITIVE_INFINITY) - 1);
    const first = Math.max(1, last - size + 1);
    const posts = Array.from({ length: last - first + 1 }, (_, n) => ({
      at: first + n,
      from: 'K1ABC',
      text: `${first + n}`,
    }));
    return { page: { now: count + 1, reach: 1, more: first > 1, posts }, ahead: 0 };
  };
  return { read, asked };
}
const times = (history: RoomHistory | null) => history?.posts.map(({ at }) => at);
const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, n) => from + n);

test('a refresh reads back until it meets what is held, and leaves no gap when it cannot', async () => {
  // Without a check-in time one page is enough, and the history is complete up to 21, the
  // back-end's `now`.
  const opened = await readNewest(null, null, keeper(20, 5).read);
  expect(times(opened.history)).toEqual(range(16, 20));

  const later = keeper(32, 5);
  const met = await readNewest(opened.history, null, later.read);
  // The pages start at 28, 23 and 18. Since 18 is not after 21, the third meets what is held and
  // reading stops.
  expect(later.asked).toEqual([null, 28, 23]);
  expect(times(met.history)).toEqual(range(16, 32));
  expect(met.history).toMatchObject({ from: 16, until: 33, more: true });

  const muchLater = await readNewest(met.history, null, keeper(100, 5).read);
  // Five pages reach back only to 76, far from the held end at 33, so the held posts are dropped.
  expect(muchLater.pages).toBe(5);
  expect(times(muchLater.history)).toEqual(range(76, 100));

  // Post 76 is the oldest one held, so this page brings 1 to 75 and closes the history at its
  // start.
  const older = await keeper(100, 75).read(76);
  expect(withOlder(muchLater.history!, older!.page)).toMatchObject({ from: 1, more: false, until: 101 });
});

test('a room that the station is in opens with posts from before it came', async () => {
  // Of the posts before 90, the first page brings 9, the second makes it 29 and the third 49,
  // which is past the 40 wanted.
  const { history, pages } = await readNewest(null, 90, keeper(100, 20).read);
  expect(pages).toBe(3);
  expect(times(history)).toEqual(range(41, 100));
});

test('what was read before a failure stays', async () => {
  const { read } = keeper(50, 5);
  const flaky: ReadPage = async (before) => (before === null ? read(before) : null);
  // Only 4 posts of the first page are from before 50, so a second page is asked for, and that one
  // fails.
  const { history, failed } = await readNewest(null, 50, flaky);
  expect(failed).toBe(true);
  expect(times(history)).toEqual(range(46, 50));
});

test('an answer is read post by post', () => {
  const good = { at: 5.4, from: 'k1abc-7 ', text: ' hi\nall ' };
  // One bad post is left out without harm to the others: a sender of more than 12 characters, a
  // time that isn't positive, a text with nothing to show, and an entry that is no record.
  const posts = [good, { ...good, from: 'K1ABC-7 AND MORE' }, { ...good, at: 0 }, { ...good, text: '\u200B' }, null];
  const answer = { status: 'ok', now: 10, reach: 1, posts };
  expect(readRoomPosts(answer)).toEqual({
    now: 10,
    reach: 1,
    more: false,
    posts: [{ at: 5, from: 'K1ABC-7', text: 'hi all' }],
  });
  // A wrong field of the answer itself, unlike a wrong post, makes the whole answer null.
  for (const wrong of [{ status: 'no' }, { now: 0 }, { reach: 'x' }, { posts: {} }]) {
    expect(readRoomPosts({ ...answer, ...wrong })).toBeNull();
  }
});

const historyOf = (...posts: readonly RoomPost[]): RoomHistory => ({
  posts,
  from: 0,
  until: 1e12,
  more: false,
  reach: 0,
  ahead: 2000,
});
const T = 1e9;

test.each<[string, Partial<Message>, string, number]>([
  ['the same words', { text: 'good  morning' }, 'good morning', 30 * MINUTE],
  ['what a narrow way has left of them', { text: 'Gr aus Kln' }, 'Grüße aus Köln', 0],
  ['the letters that every way keeps', { text: 'Gre aus Kln' }, 'Grüße aus Köln', 30 * MINUTE],
  ['two texts in another script', { text: 'สวัสดี' }, 'ขอบคุณ', 3 * MINUTE],
  ['the beginning of a long post', { text: 'I am on the summit +' }, 'I am on the summit and can see far', 30 * MINUTE],
  ['three letters of one', { text: 'I a +' }, 'I am on the summit', 0],
  ['own words', { direction: 'out', text: 'hello', peer: 'ANSRVR' }, 'hello', 30 * MINUTE],
  ['own words, cut', { direction: 'out', text: 'hello there +', peer: 'ANSRVR' }, 'hello there all', 0],
])('a post that is here as %s shows once', (_, message, text, within) => {
  const from = message.direction === 'out' ? 'N1CALL' : 'K1ABC';
  const people = { isOwn: (callsign: string) => callsign === 'N1CALL', isBlocked: () => false };
  const count = (apart: number) => {
    // The post shows at T, so `apart` is exactly the distance between the two.
    const here = storedMessage({ peer: 'K1ABC', createdAt: T + apart, ...message });
    return mergeRoom([here], historyOf({ at: T + 2000, from, text }), people).length;
  };
  expect(count(within)).toBe(within === 0 ? 2 : 1);
  // One millisecond beyond the limit, both show.
  expect(count(within + 1)).toBe(2);
});

test('earlier posts stand among those that were heard, without those of blocked stations', () => {
  const heard = [storedMessage({ createdAt: T, text: 'one' }), storedMessage({ createdAt: T + 10, text: 'three' })];
  const history = historyOf(
    { at: T + 1990, from: 'K1ABC', text: 'zero' },
    { at: T + 2005, from: 'K1ABC', text: 'two' },
    { at: T + 2006, from: 'K9BAD', text: 'spam' },
  );
  const entries = mergeRoom(heard, history, { ...NOBODY, isBlocked: (callsign) => callsign === 'K9BAD' });
  expect(entries.map((entry) => (entry.kind === 'local' ? entry.message.text : entry.post.text))).toEqual([
    'zero',
    'one',
    'two',
    'three',
  ]);
  // By this device's clock "zero" stands at T - 10, before the check-in at T, so the line goes
  // above "one". A check-in at T - 10 leaves nothing earlier, and without a check-in the line
  // comes after all 4.
  expect(earlierLineIndex(entries, T)).toBe(1);
  expect(earlierLineIndex(entries, T - 10)).toBeNull();
  expect(earlierLineIndex(entries, null)).toBe(4);
});
