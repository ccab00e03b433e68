/*
 * These tests run an APRS store as a whole, from text packet lines through filing to what the
 * stores answer afterwards. Lines go in through ingest, as heard, or through the calls for server
 * copies, history and later copies of a packet. The assertions then read the log, stations,
 * messages, coverage and statistics to see that they agree. Every test begins with a store opened
 * for it, and its times are offsets from one clock reading or from the moment the statistics
 * began.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { encodeMicE, parseLine } from '../core';
import { REPLAY_TRANSPORT_ID } from '../links/replay';
import { openTestStore, received } from '../test/test-store';
import { trafficLines } from '../test/traffic';
import type { AprsStore } from './aprs-store';
import { openDatabase } from './database';
import type { CopyMeta } from './heard/packet-log';
import { NEWER_KEPT_KEY } from './sql';
import { localDay } from './statistics/local-days';

const NOW = Date.now();
const SERVER = { transportId: 'server', isLocalRF: false, onInternet: true };

let store: AprsStore;
beforeEach(async () => {
  // Packet ids are expected to be exactly 1 or 2 in several tests, which holds only while no test
  // sees the packets of another.
  store = await openTestStore();
});
afterEach(() => store.close());

test('one packet fills the log, the station, its track and the coverage', async () => {
  const result = await store.ingest(...received('Q0ABC-9>APRS,Q0DIG*,WIDE2-1:!4903.50N/00831.25E>on the road', NOW));
  expect(result).toEqual({ packetId: 1 });
  expect(await store.stats()).toEqual({ packets: 1, stations: 1, threads: 0, unread: 0, coverageCells: 1 });
  expect(await store.stations.track('Q0ABC-9')).toHaveLength(1);
});

test('what a newer version has stored is copied once, before this one writes', async () => {
  await store.ingest(...received('Q0ABC>APRS::Q0OWN    :kept', NOW));
  // A version above the program's own makes the next open take the branch that keeps a copy, since
  // migrate then reports a from greater than its to.
  await store.db.execute("UPDATE meta SET value = '99' WHERE key = 'schema_version'");
  await store.open();
  const name = await store.settings.getJson(NEWER_KEPT_KEY, '');
  expect(name).toMatch(/\.version-99$/);
  const copy = await openDatabase(name);
  expect(await copy.query('SELECT text FROM messages')).toEqual([{ text: 'kept' }]);
  await copy.close();
  // With the name cleared, a second copy would show up here as a new name. The null below
  // therefore proves that the reopening made none.
  await store.settings.setJson(NEWER_KEPT_KEY, null, NOW);
  await store.open();
  expect(await store.settings.getJson(NEWER_KEPT_KEY, null)).toBeNull();
});

test('a blocked station stays in the log and on the map, and only its messages are refused', async () => {
  const line = 'Q0BAD>APRS::Q0OWN    :buy this{1';
  await store.blocks.block('Q0BAD', NOW);
  // The result has no inbound part, although the line carries a message: the packet is logged
  // first and the block is looked up only when its message is filed.
  expect(await store.ingest(...received(line, NOW))).toEqual({ packetId: 1 });
  expect(await store.fileFromServer(...received(line, NOW, SERVER))).toBeNull();
  expect(await store.stats()).toMatchObject({ packets: 1, stations: 1, threads: 0 });
});

test('an emergency is told once', async () => {
  const place = { latitude: 49, longitude: 8, symbol: { table: '/', code: '>' } };
  // Mic-E puts part of the position into the destination address, so the line must be built from
  // both the destination and the payload.
  const { destination, payload } = encodeMicE({ ...place, status: 'Emergency' })!;
  const emergency = (at: number) => store.ingest(...received(`Q0ABC>${destination}:${payload}`, at));
  expect((await emergency(NOW)).emergency).toEqual({ callsign: 'Q0ABC' });
  // Only the change into an emergency is reported. The station is already in that state one second
  // later, so the second packet carries no emergency.
  expect((await emergency(NOW + 1000)).emergency).toBeUndefined();
});

test("the back-end's copy of a message that was heard is no second one, and history comes read", async () => {
  const line = 'Q0ABC>APRS::Q0OWN    :Meet at noon{01';
  await store.ingest(...received(line, NOW));
  expect((await store.fileFromServer(...received(line, NOW + 60_000, SERVER)))?.isNew).toBe(false);

  const history = (text: string, at: number, acked: boolean) =>
    store.fileHistory(...received(text, at, SERVER), { acked });
  // 9e7 milliseconds are 25 hours, so the whole history lies before the message heard at NOW and
  // must be listed ahead of it.
  const yesterday = NOW - 9e7;
  expect(await history('Q0ABC>APRS::Q0OWN    :seen{02', yesterday, true)).toBe(true);
  // A numbered message without an acknowledgement counts as unseen, so it is filed unread, while
  // the acknowledged one above gets its own time as readAt.
  expect(await history('Q0ABC>APRS::Q0OWN    :missed{03', yesterday + 1, false)).toBe(true);
  // What a gateway has garbled arrives in the same moment as the whole one.
  expect(await history('Q0ABC>APRS::Q0OWN    :misse{03', yesterday + 1, false)).toBe(false);
  expect(await history('Q0OWN>APRS::Q0ABC    :answer{04', yesterday + 2, true)).toBe(true);
  expect(await history('Q0OWN>APRS::Q0ABC    :answer{04', yesterday + 3, true)).toBe(false);
  expect(await store.messages.listMessages('direct:Q0ABC')).toMatchObject([
    { text: 'seen', readAt: yesterday },
    { text: 'missed', readAt: null },
    { text: 'answer', direction: 'out', state: 'acked' },
    { text: 'Meet at noon', readAt: null },
  ]);
});

test('copies of a beacon that come back count its digipeaters and its reach', async () => {
  // Echoes of an own packet count only if it was sent no earlier than the statistics began, so the
  // beacon is dated to exactly that moment.
  const sentAt = store.statistics.startedAt;
  await store.ingest(...received('Q0DIG>APRS:!4903.50N/00931.25E#', sentAt));
  const beacon = (path: string) => `Q0OWN>APRS,${path}:!4903.50N/00831.25E-`;
  await store.ingest(...received(beacon('WIDE1-1,WIDE2-1'), sentAt, { sentByUs: true }));
  for (const path of ['Q0DIG*,WIDE2-1', 'Q0DIG*,WIDE2-1', 'Q0DIG,Q0FAR*']) {
    expect(await store.addProvenance(...received(beacon(path), sentAt + 2000), sentAt)).not.toBeNull();
  }
  // The search for the original starts at sentAt + 1000, after the beacon went out, so nothing
  // matches and the copy isn't filed.
  expect(await store.addProvenance(...received(beacon('Q0DIG*'), sentAt + 2000), sentAt + 1000)).toBeNull();

  // One hit for the packet, however many digipeaters are seen to repeat it first.
  expect(await store.coverage.list({ scope: 'mine' })).toMatchObject([{ hits: 1, cells: 1 }]);
  const { reachM, airLegs } = await store.statistics.totals({ from: localDay(sentAt) });
  // Both places lie at 49°03.5' north and one degree of longitude apart: about 111.2 km × cos
  // 49.06° ≈ 72.9 km, rounded to 73.
  expect(Math.round(reachM / 1000)).toBe(73);
  expect(airLegs).toBe(1);
  expect(await store.statistics.roster('carried')).toEqual({ seen: 2, fresh: 2 });
  // The digipeater's own beacon took id 1, so the station's beacon is 2. Identical copies count
  // too, which makes three, and the path is that of the first.
  expect(await store.packets.get(2)).toMatchObject({ digipeated: true, copies: 3, path: 'Q0DIG*,WIDE2-1' });
});

test('what is derived from the log can be made anew from it', async () => {
  const hear = async (lines: readonly string[], from: number, meta: Partial<CopyMeta>) => {
    for (const [index, line] of lines.entries()) {
      const receivedAt = from + index;
      const packet = parseLine(line, receivedAt);
      if (packet) await store.ingest(packet, { transportId: 'aprs-is', isLocalRF: false, receivedAt, ...meta });
    }
  };
  await hear(trafficLines(1, 600, { stations: 40 }), NOW, {});
  // Recorded an hour before, and imported after it.
  const recorded = { transportId: REPLAY_TRANSPORT_ID, fromCapture: true };
  // These have higher packet ids but earlier times than the first 600, so the replay has to cope
  // with a log whose order of filing differs from its order of time.
  await hear(trafficLines(2, 200, { stations: 40 }), NOW - 3_600_000, recorded);
  const derived = async () => [
    await store.stations.list(),
    await store.objects.list(),
    (await store.db.query('SELECT * FROM telemetry_defs')).length,
  ];
  const before = await derived();
  const { packetsReplayed } = await store.rebuildProjections();
  expect(packetsReplayed).toBe(await store.packets.count());
  expect(await derived()).toEqual(before);
});
