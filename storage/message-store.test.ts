/*
 * Checks how the store files APRS messages, recognises repeats, follows delivery, pages and
 * searches threads, and clears out old ones. Incoming messages go in as raw packet lines through
 * hear, outgoing ones as records through send, and the results are read back from messages and
 * threads. Each test gets a new store with two extra identities and one group. Times are offsets
 * from a fixed moment, so the clock of the machine plays no part.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { parseCallsign } from '../core';
import { openTestStore, received } from '../test/test-store';
import type { AprsStore } from './aprs-store';
import type { OutboundRecord } from './message-outbound';
import type { Stretch } from './message-store';
import { MOST_UNREAD_THREADS } from './stranger-threads';
import { wireTextFor } from './thread-ids';

const HOUR = 3_600_000;
/**
 * Date.UTC counts months from 0, so the 3 means April.
 */
const NOW = Date.UTC(2031, 3, 9, 12);

let store: AprsStore;
beforeEach(async () => {
  store = await openTestStore();
  // Both identities leave the SSID open, so Q0CLUB-1 is taken as Q0CLUB. They differ in filing:
  // mail to Q0CLUB gets a thread of its own, mail to Q0SHOP joins the sender's ordinary one.
  store.setExtraIdentities([
    { call: 'Q0CLUB', ssid: null, mergeThreads: false },
    { call: 'Q0SHOP', ssid: null, mergeThreads: true },
  ]);
  // The name is given in mixed case, yet the tests address and find the group as RELIEF.
  store.setMessageGroups(['Relief'], [{ name: 'Relief', receiveVia: [] }]);
});
afterEach(() => store.close());

/**
 * An APRS message pads its addressee to nine characters, so a shorter one must be filled up for
 * the line to parse. Answers the filing of the message.
 */
async function hear(from: string, text: string, at = NOW, to = 'Q0OWN') {
  return (await store.ingest(...received(`${from}>APRS::${to.padEnd(9)}:${text}`, at))).inbound;
}

/**
 * Runs on through all tests of the file. It keeps ids and wire numbers apart and also spaces
 * messages out in time in the paging test.
 */
let numbers = 0;
/**
 * The extra fields come last, so a test can take away the wire number or force an id that is
 * already in use.
 */
function send(to: string, text: string, extra: Partial<OutboundRecord> = {}) {
  numbers++;
  const from = parseCallsign('Q0OWN')!;
  const record = { id: `out:${numbers}`, to: parseCallsign(to)!, from, text, wireId: String(numbers), createdAt: NOW };
  return store.outbound.recordOutbound({ ...record, ...extra });
}

// The near misses matter most. An SMS line without words stays whole in the service thread, as
// does one from SMS-1. The N: form opens a net thread when a station sends it to us, but not
// inside a group or from ANSRVR itself. WLNK is filed under WLNK-1. A bulletin without a name goes
// to the general thread.
test.each([
  ['Q0ABC-7', 'Q0OWN', 'hello', 'direct:Q0ABC-7', 'hello'],
  ['Q0ABC-7', 'Q0CLUB-1', 'hello', 'direct:Q0ABC-7@Q0CLUB-1', 'hello'],
  ['Q0ABC-7', 'Q0SHOP', 'hello', 'direct:Q0ABC-7', 'hello'],
  ['Q0ABC', 'RELIEF', 'N:HAM posts here', 'group:RELIEF', 'N:HAM posts here'],
  ['SMS', 'Q0OWN', '@+155512 on my way', 'sms:+155512', 'on my way'],
  ['SMS', 'Q0OWN', '@+155512', 'service:SMS', '@+155512'],
  ['SMS-1', 'Q0OWN', '@+155512 on my way', 'service:SMS-1', '@+155512 on my way'],
  ['Q0ABC', 'Q0OWN', 'N:HAM good evening', 'net:HAM', 'good evening'],
  ['ANSRVR', 'Q0OWN', 'N:HAM good evening', 'service:ANSRVR', 'N:HAM good evening'],
  ['WLNK', 'Q0OWN', 'mail for you', 'service:WLNK-1', 'mail for you'],
  ['Q0WX', 'BLN3STORM', 'stay inside', 'bulletin:STORM', 'stay inside'],
  ['Q0WX', 'BLNA', 'fair on Sunday', 'bulletin:general', 'fair on Sunday'],
])('files what %s writes to %s: "%s"', async (from, to, text, thread, stored) => {
  const filed = await hear(from, text, NOW, to);
  expect(filed).toMatchObject({ isNew: true, message: { threadId: thread, text: stored, peer: from, tocall: 'APRS' } });
  expect(await store.threads.getThread(thread)).toMatchObject({
    unreadCount: 1,
    lastMessageText: stored,
    muted: false,
  });
});

// Each pair stands on the two sides of a time limit. With a message number a repeat is still known
// after 23 hours but not after 25. Without one, four minutes (HOUR / 15) is a repeat and six (HOUR
// / 10) is a new message. For bulletins three days is a repeat and five is not.
test.each([
  ['Q0ABC', 'hello{12', 23 * HOUR, false],
  ['Q0ABC', 'hello{12', 25 * HOUR, true],
  ['Q0ABC', 'hello', HOUR / 15, false],
  ['Q0ABC', 'hello', HOUR / 10, true],
  ['BLN1', 'storm', 3 * 24 * HOUR, false],
  ['BLN1', 'storm', 5 * 24 * HOUR, true],
])('%s "%s" repeated after %i ms is new: %s', async (to, text, later, isNew) => {
  // A bulletin row names its addressee. The other rows name the sender, and those messages go to
  // Q0OWN.
  const addressee = to === 'BLN1' ? to : 'Q0OWN';
  const first = await hear('Q0ABC', text, NOW, addressee);
  const again = await hear('Q0ABC', text, NOW + later, addressee);
  expect(again?.isNew).toBe(isNew);
  expect(again?.message.id === first?.message.id).toBe(!isNew);
});

// One number with different words means two messages, unless the words are the same text damaged
// on its way. In UTF-8, ü is the bytes C3 BC. Without their top bit these become 43 3C, which
// reads "C<", so "MC<de" is "Müde". It must be recognised whichever copy comes first.
test.each([
  ['on my way', 'stuck in the mud', 1000, true],
  ['Müde', 'MC<de', 1000, false],
  ['MC<de', 'Müde', 1000, false],
  ['Müde', 'Später', HOUR, true],
])('"%s" and "%s" with the same number, %i ms apart, are two messages: %s', async (first, second, later, isNew) => {
  await hear('Q0ABC', `${first}{1`);
  expect((await hear('Q0ABC', `${second}{1`, NOW + later))?.isNew).toBe(isNew);
});

test('a repeat is known wherever the first copy was filed', async () => {
  await hear('Q0ABC-7', 'hello{12');
  // From here on, messages of all SSIDs of a station share a thread, so the repeat would be filed
  // elsewhere than the first copy. It must be found all the same. Sent to a group, the same line
  // is a new message.
  store.filing.setGroupPeerSsids(true);
  expect((await hear('Q0ABC-7', 'hello{12', NOW + 1000))?.isNew).toBe(false);
  expect((await hear('Q0ABC-7', 'hello{12', NOW + 2000, 'RELIEF'))?.isNew).toBe(true);
});

test('a busy time is listed whole, however few messages are asked for', async () => {
  for (let minute = 0; minute < 6; minute++) await hear('Q0ABC', `at ${minute}`, NOW + minute * 60_000);
  const since = NOW + 60_000;
  expect(await store.messages.listMessages('direct:Q0ABC', { limit: 2 })).toHaveLength(2);
  // The start is included: of the messages at minutes 0 to 5, those from minute 1 on make five,
  // although the limit is 2.
  expect(await store.messages.listMessages('direct:Q0ABC', { limit: 2, since })).toHaveLength(5);
});

test('a thread tells of its newest message, whatever order they come in', async () => {
  await hear('Q0ABC', 'second{2', NOW + 2000);
  await store.threads.setThreadArchived('direct:Q0ABC', true, NOW + 2500);
  expect(await store.threads.archivedCount()).toBe(1);
  // The older message arrives last. It counts as unread and brings the thread back from the
  // archive, but the preview and the time stay with the newer one.
  await hear('Q0ABC', 'first{1', NOW + 1000);
  const thread = { lastMessageText: 'second', lastActivityAt: NOW + 2000, unreadCount: 2, archivedAt: null };
  expect(await store.threads.listThreads()).toMatchObject([{ ...thread, lastMessageDirection: 'in' }]);

  const [first, second] = await store.messages.listMessages('direct:Q0ABC');
  // The older message is read and the unknown id passed over, which leaves one unread: the newer
  // one, deleted next.
  await store.messages.markMessagesRead([first!.id, 'unknown'], NOW);
  expect(await store.threads.totalUnread()).toBe(1);
  await store.messages.deleteMessage(second!.id);
  expect(await store.threads.getThread('direct:Q0ABC')).toMatchObject({ lastMessageText: 'first', unreadCount: 0 });
  // With its last message gone the thread remains, without a preview or direction, but with the
  // time of its last activity.
  await store.messages.deleteMessage(first!.id);
  expect(await store.threads.getThread('direct:Q0ABC')).toMatchObject({
    lastMessageText: null,
    lastActivityAt: NOW + 1000,
    lastMessageDirection: null,
  });
});

// The counterpart for outgoing messages. A digit after BLN makes a bulletin, a letter an
// announcement. RELIEF is the group, but RELIEF-1 is an ordinary station.
test.each([
  ['SMS', '@+155512 on my way', 'sms:+155512', 'message'],
  ['ANSRVR-1', 'CQ HAM good evening', 'net:HAM', 'message'],
  ['Q0ABC', 'CQ HAM good evening', 'direct:Q0ABC', 'message'],
  ['BLN1STORM', 'stay inside', 'bulletin:STORM', 'bulletin'],
  ['BLNZ', 'fair', 'bulletin:general', 'announcement'],
  ['RELIEF', 'all well', 'group:RELIEF', 'message'],
  ['RELIEF-1', 'all well', 'direct:RELIEF-1', 'message'],
  ['EMAIL-2', 'a@b.c hi', 'service:EMAIL-2', 'message'],
])('files what goes out to %s: "%s"', async (to, text, threadId, kind) => {
  const message = await send(to, text);
  expect(message).toMatchObject({ threadId, kind, state: 'queued', readAt: NOW });
  // Filing may strip the routing words from the stored text, so what goes on the air must be
  // rebuilt from the thread and come out exactly as typed.
  expect(wireTextFor(message)).toBe(text);
});

test('a message that carries out a relay request takes its place', async () => {
  const request = await send('Q0ABC', 'help', { relay: true, wireId: null });
  const kept = await send('Q0ABC', 'mine');
  // The id is already taken, so the insert fails. The relay request must survive that, or the plea
  // for help would be lost with nothing in its place.
  await expect(send('Q0ABC', 'again', { id: kept.id, replaces: request.id })).rejects.toThrow('UNIQUE');
  expect(await store.outbound.listRelays()).toMatchObject([{ id: request.id }]);
  await send('Q0ABC', 'help', { replaces: request.id });
  // The message named here is no relay request, so it is not removed: "mine" is still listed
  // below.
  await send('Q0ABC', 'other', { replaces: kept.id });
  expect((await store.messages.listMessages('direct:Q0ABC')).map((message) => message.text)).toEqual([
    'mine',
    'help',
    'other',
  ]);
});

test('delivery keeps the first time of each stage, and the last word on its outcome', async () => {
  const { id } = await send('Q0ABC', 'hello');
  await store.outbound.updateDelivery(id, { state: 'transmitted', at: 10, attempts: 1, transmittedVia: 'rf' });
  // A second attempt raises the count to 2 but doesn't move the first transmission time from 10.
  await store.outbound.updateDelivery(id, { state: 'transmitted', at: 20, attempts: 2 });
  await store.outbound.updateDelivery(id, { state: 'digipeated', at: 30, digipeatedVia: 'rf' });
  expect(await store.outbound.listPendingOutbound()).toMatchObject([{ id, attempts: 2, transmittedAt: 10 }]);
  await store.outbound.updateDelivery(id, { state: 'acked', at: 40, resolvedVia: 'is' });
  const times = { transmittedAt: 10, digipeatedAt: 30, resolvedAt: 40 };
  expect(await store.messages.getMessage(id)).toMatchObject({
    state: 'acked',
    transmittedVia: 'rf',
    resolvedVia: 'is',
    ...times,
  });
  expect(await store.outbound.listPendingOutbound()).toEqual([]);
  // Its own messages are followed by the messaging service; evidence is for those of other devices.
  expect(await store.outbound.recordWitnessed(id, { digipeated: { at: 50, via: 'rf' } })).toBe(false);
});

test('a message that failed and arrives when it is sent again shows when it arrived', async () => {
  const { id } = await send('Q0ABC', 'hello');
  await store.outbound.updateDelivery(id, { state: 'transmitted', at: 10 });
  await store.outbound.updateDelivery(id, { state: 'failed', at: 40 });
  // Sending again clears the time of the failure, so that the arrival at 70 can be entered. The
  // first transmission time is kept.
  await store.outbound.updateDelivery(id, { state: 'queued', at: 60, attempts: 0 });
  expect(await store.messages.getMessage(id)).toMatchObject({ transmittedAt: 10, resolvedAt: null });
  await store.outbound.updateDelivery(id, { state: 'acked', at: 70, resolvedVia: 'is' });
  // A second acknowledgement doesn't move the time from 70 to 80, but the path it came by replaces
  // the earlier one.
  await store.outbound.updateDelivery(id, { state: 'acked', at: 80, resolvedVia: 'rf' });
  expect(await store.messages.getMessage(id)).toMatchObject({ resolvedAt: 70, resolvedVia: 'rf' });
});

test('what another device sent takes evidence once', async () => {
  const { id } = await send('Q0ABC', 'hello');
  // Makes the message look like one that another device sent and that was given up as settled
  // elsewhere.
  await store.db.execute("UPDATE messages SET origin = 'sync', state = 'failed', failure_reason = 'elsewhere'");
  const digipeated = { at: 50, via: 'rf' } as const;
  expect(await store.outbound.recordWitnessed(id, { digipeated })).toBe(true);
  // The same evidence again changes nothing, and the answer says so.
  expect(await store.outbound.recordWitnessed(id, { digipeated })).toBe(false);
  // An acknowledgement overrules the failure and clears its reason.
  expect(await store.outbound.recordWitnessed(id, { resolved: { ...digipeated, state: 'acked' } })).toBe(true);
  expect(await store.messages.getMessage(id)).toMatchObject({ state: 'acked', failureReason: null, digipeatedAt: 50 });
});

// A numbered message without an acknowledgement is filed as failed, with "elsewhere" as the
// reason. Without a number none can be expected, so it stays transmitted. Net posts and bulletins
// are not filed at all.
test.each([
  ['Q0ABC', 'hello', '7', NOW + 5000, { state: 'acked', resolvedVia: 'is', resolvedAt: NOW + 5000 }],
  ['Q0ABC', 'hello', '7', null, { state: 'failed', failureReason: 'elsewhere' }],
  ['Q0ABC', 'hello', null, null, { state: 'transmitted', resolvedAt: null }],
  ['Q0ABC', 'N:HAM hello', null, null, null],
  ['BLN1', 'hello', null, null, null],
])(
  'files the history of a message to %s: "%s" number %s, acknowledged %s',
  async (to, text, wireId, ackedAt, filed) => {
    const record = { to: parseCallsign(to)!, from: parseCallsign('Q0OWN')!, text, wireId, createdAt: NOW, ackedAt };
    const message = await store.outbound.recordHistoryOutbound(record);
    if (filed) expect(message).toMatchObject({ ...filed, via: 'server', attempts: 1 });
    else expect(message).toBeNull();
    // The same message more than eight minutes later brings nothing new: it is either on file
    // already or of a kind that isn't filed.
    expect(await store.outbound.recordHistoryOutbound({ ...record, createdAt: NOW + 500_000 })).toBeNull();
  },
);

test('reads a thread page by page and finds words in any of them', async () => {
  for (const text of ['one', 'two', 'three 100%', 'four', 'five']) {
    // Puts the messages one second apart. The start depends on earlier tests, so what follows uses
    // the stored times and not fixed ones.
    await hear('Q0ABC', text, NOW + 1000 * ++numbers);
  }
  const newest = await store.messages.listMessages('direct:Q0ABC', { limit: 2 });
  expect(newest.map((message) => message.text)).toEqual(['four', 'five']);
  // The bound is left out: "four" starts the newest page and doesn't appear again on this one.
  const older = await store.messages.listMessages('direct:Q0ABC', { before: newest[0]!.createdAt, limit: 2 });
  expect(older.map((message) => message.text)).toEqual(['two', 'three 100%']);

  const [second, third] = older.map((message) => message.createdAt) as [number, number];
  const read = async (stretch: Stretch) => {
    const part = await store.messages.listStretch('direct:Q0ABC', stretch);
    // A "…" at either end stands for more messages beyond the part that was read.
    return [part.hasOlder && '…', ...part.messages.map(({ text }) => text), part.hasNewer && '…'].filter(Boolean);
  };
  // One neighbour on each side of "three 100%" leaves "one" before and "five" after, so both ends
  // are marked.
  expect(await read({ from: third, to: third, older: 1, newer: 1 })).toEqual(['…', 'two', 'three 100%', 'four', '…']);
  // Without an end the stretch runs to the newest message. Asking for nine older ones finds just
  // "one", so no mark remains.
  expect(await read({ from: second, to: null, older: 9 })).toEqual(['one', 'two', 'three 100%', 'four', 'five']);

  await store.threads.setThreadArchived('direct:Q0ABC', true, NOW);
  // The blanks around the words are cut off, the percent sign is taken literally, and archived
  // threads are searched too.
  expect(await store.messages.searchMessagesGrouped(' 0% ')).toMatchObject([
    { archived: true, message: { text: 'three 100%' } },
  ]);
  // As a wildcard, the percent sign would find "one", "two" and "four". The next search finds
  // messages by the callsign of their sender, in either case.
  expect(await store.messages.searchMessages('%o')).toEqual([]);
  expect(await store.messages.searchMessages('q0a', { limit: 3 })).toHaveLength(3);
  expect(await store.messages.searchMessages('  ')).toEqual([]);
});

test('what strangers wrote and nobody ever looked at goes after a season, and the oldest of a flood at once', async () => {
  const [old, season] = [NOW - 120 * 24 * HOUR, 90 * 24 * HOUR];
  // Four old threads, of which three get a reason to stay: one is read, one answered, one pinned.
  // Q0NEW is unread too, but one hour short of the season of 90 days.
  for (const call of ['Q0GONE', 'Q0READ', 'Q0PAL', 'Q0PIN-7']) await hear(call, 'hello', old);
  await store.threads.markThreadRead('direct:Q0READ', old);
  await send('Q0PAL', 'hi');
  await store.pins.pin('Q0PIN-7', old);
  await hear('Q0NEW', 'hello', NOW - season + HOUR);
  const left = async () => (await store.threads.listThreads({ limit: 9999 })).map(({ peer }) => peer);

  // Without a limit in days for the packet log, the threads of strangers stay as well.
  await store.applyRetention({ now: NOW, packetLogDays: null, trackDays: null });
  expect(await left()).toHaveLength(5);
  // One day is the limit for the packet log, not for threads: Q0NEW is almost 90 days old and
  // stays, while Q0GONE goes with its messages.
  await store.applyRetention({ now: NOW, packetLogDays: 1, trackDays: null });
  expect((await left()).sort()).toEqual(['Q0NEW', 'Q0PAL', 'Q0PIN-7', 'Q0READ']);
  expect(await store.messages.listMessages('direct:Q0GONE')).toEqual([]);

  // Adds as many unread threads as may be kept, all newer than Q0NEW. Together with that one they
  // are one too many, so the oldest must go. Threads that were read, answered or pinned stay,
  // though they are older still.
  await store.db.execute(
    `WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ?)
     INSERT INTO threads (id, kind, peer, last_activity_at, unread_count)
     SELECT 'direct:Q' || i, 'direct', 'Q' || i, ? + i, 1 FROM n`,
    [MOST_UNREAD_THREADS, NOW],
  );
  await store.applyRetention({ now: NOW, packetLogDays: 1, trackDays: null });
  expect(await left()).not.toContain('Q0NEW');
  expect(await left()).toEqual(expect.arrayContaining(['Q0PAL', 'Q0PIN-7', 'Q0READ', `Q${MOST_UNREAD_THREADS}`]));
});

test('knows who takes long messages', async () => {
  // Length is counted in UTF-8 bytes: 34 times ä makes 68, just over the 67 of the next line,
  // which doesn't yet count as long. The answer holds for the exact SSID, so Q0ABC learns nothing
  // from Q0ABC-7.
  await hear('Q0ABC-7', 'ä'.repeat(34));
  await hear('Q0XYZ', 'a'.repeat(67));
  expect(await store.inbound.sendsLongMessages(parseCallsign('Q0ABC-7')!)).toBe(true);
  expect(await store.inbound.sendsLongMessages(parseCallsign('Q0ABC')!)).toBe(false);
  expect(await store.inbound.sendsLongMessages(parseCallsign('Q0XYZ')!)).toBe(false);
});
