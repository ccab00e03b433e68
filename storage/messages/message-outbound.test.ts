/*
 * Records outgoing messages in a test store and follows them from filing to their outcome.
 * Messages of this device move through delivery updates, those marked as coming from another
 * device through witnessed evidence, and old ones arrive as finished history. Most tests send
 * through one helper and then read the row back, because what matters is which earlier times,
 * routes and reasons survive a later change.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { parseCallsign } from '../../core';
import { openTestStore } from '../../test/test-store';
import type { AprsStore } from '../aprs-store';
import { wireTextFor } from '../threads/thread-ids';
import type { OutboundRecord } from './message-outbound';

const NOW = Date.UTC(2031, 3, 9, 12);

let store: AprsStore;
beforeEach(async () => {
  store = await openTestStore();
  store.setMessageGroups(['Relief'], [{ name: 'Relief', receiveVia: [] }]);
});
afterEach(() => store.close());

/**
 * The count runs on through all tests in the file, so messages get different ids and wire numbers
 * unless a test sets its own.
 */
let numbers = 0;
function send(to: string, text: string, extra: Partial<OutboundRecord> = {}) {
  numbers++;
  const from = parseCallsign('Q0OWN')!;
  const record = { id: `out:${numbers}`, to: parseCallsign(to)!, from, text, wireId: String(numbers), createdAt: NOW };
  // The extra fields come last and so override the defaults, which is how a test reuses an id or
  // drops the number.
  return store.outbound.recordOutbound({ ...record, ...extra });
}

// The addressee decides before the words do: "CQ HAM" leads to the net only when sent to ANSRVR-1,
// and RELIEF-1 is a station, not the group.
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
  // What the thread already tells may be missing from the stored text, and must come back exactly
  // for the air.
  expect(wireTextFor(message)).toBe(text);
});

test('a message that carries out a relay request takes its place', async () => {
  const request = await send('Q0ABC', 'help', { relay: true, wireId: null });
  const kept = await send('Q0ABC', 'mine');
  // The id is taken, so the insert fails. The request is still listed afterwards: removing it and
  // adding its successor succeed or fail together.
  await expect(send('Q0ABC', 'again', { id: kept.id, replaces: request.id })).rejects.toThrow('UNIQUE');
  expect(await store.outbound.listRelays()).toMatchObject([{ id: request.id }]);
  await send('Q0ABC', 'help', { replaces: request.id });
  // The message named here is no relay request, so it is not removed and "mine" stays in the list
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
  // The second transmission raises the attempts to 2 but leaves the time at 10, and a route that
  // is not given keeps the earlier "rf".
  await store.outbound.updateDelivery(id, { state: 'transmitted', at: 20, attempts: 2 });
  await store.outbound.updateDelivery(id, { state: 'digipeated', at: 30, digipeatedVia: 'rf' });
  // A digipeated message is still pending, since it has been repeated but not confirmed.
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
  // Queueing again clears the old outcome but not the first transmission. Without that, the
  // acknowledgement at 70 would keep the time of the failure, 40.
  await store.outbound.updateDelivery(id, { state: 'queued', at: 60, attempts: 0 });
  expect(await store.messages.getMessage(id)).toMatchObject({ transmittedAt: 10, resolvedAt: null });
  await store.outbound.updateDelivery(id, { state: 'acked', at: 70, resolvedVia: 'is' });
  // A second acknowledgement updates the route, while the time stays at the first, 70.
  await store.outbound.updateDelivery(id, { state: 'acked', at: 80, resolvedVia: 'rf' });
  expect(await store.messages.getMessage(id)).toMatchObject({ resolvedAt: 70, resolvedVia: 'rf' });
});

test('what another device sent takes evidence once', async () => {
  const { id } = await send('Q0ABC', 'hello');
  // The sync origin makes the row another device's. No WHERE is needed, as the store holds this
  // one message.
  await store.db.execute("UPDATE messages SET origin = 'sync', state = 'failed', failure_reason = 'elsewhere'");
  const digipeated = { at: 50, via: 'rf' } as const;
  expect(await store.outbound.recordWitnessed(id, { digipeated })).toBe(true);
  // The same evidence again changes nothing, which is what false reports.
  expect(await store.outbound.recordWitnessed(id, { digipeated })).toBe(false);
  // An acknowledgement outweighs a failure reported elsewhere and clears its reason.
  expect(await store.outbound.recordWitnessed(id, { resolved: { ...digipeated, state: 'acked' } })).toBe(true);
  expect(await store.messages.getMessage(id)).toMatchObject({ state: 'acked', failureReason: null, digipeatedAt: 50 });
});

// Without an acknowledgement the number decides: a numbered message is filed as failed, an
// unnumbered one stays transmitted with no outcome. Net posts and bulletins are not filed from
// history at all.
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
    // The same message dated 500 seconds later is still recognised, so reading overlapping history
    // does not file it twice.
    expect(await store.outbound.recordHistoryOutbound({ ...record, createdAt: NOW + 500_000 })).toBeNull();
  },
);
