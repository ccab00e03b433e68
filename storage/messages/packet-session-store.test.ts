/*
 * Runs packet session lines through a test store and checks that a repeated inbound id is reported
 * as known, and that a sent line keeps the first outcome it was given.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { parseCallsign } from '../../core';
import { openTestStore } from '../../test/test-store';
import type { AprsStore } from '../aprs-store';

let store: AprsStore;
beforeEach(async () => {
  store = await openTestStore();
});
afterEach(() => store.close());

test('lines of a packet session are settled once', async () => {
  const line = { station: { call: 'q0bbs', ssid: 1 }, own: parseCallsign('Q0OWN')!, text: 'L', at: 5 };
  for (const id of ['a', 'b']) await store.packetSessions.recordPacketOutbound({ ...line, id });
  expect((await store.packetSessions.recordPacketInbound({ ...line, id: 'c' })).isNew).toBe(true);
  expect((await store.packetSessions.recordPacketInbound({ ...line, id: 'c' })).isNew).toBe(false);
  await store.packetSessions.setPacketOutboundState('a', 'acked', 10);
  await store.packetSessions.setPacketOutboundState('a', 'failed', 20);
  // Line a was acked at 10, so the failure at 20 changed nothing; b alone is still transmitted,
  // which makes the count 1.
  expect(await store.packetSessions.failUnfinishedPacket(30)).toBe(1);
  expect(await store.messages.listMessages('packet:Q0BBS-1')).toMatchObject([
    { state: 'acked', resolvedAt: 10 },
    { state: 'failed', resolvedAt: 30 },
    { state: null, peer: 'Q0BBS-1' },
  ]);
});
