/*
 * Checks the packet log against a real test database: how copies, echoes and transmissions are
 * filed under one packet, and how packets are listed, linked, replayed and deleted. Each test
 * starts with a new store and writes to its log directly, so packet numbers begin at 1 and follow
 * the order of the calls. Many expectations name packets by these numbers, so an added or moved
 * line shifts them.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { openTestStore, received } from '../../test/test-store';
import type { AprsStore } from '../aprs-store';
import { deleteFirstInBatches, deleteInBatches } from '../batched-deletes';
import { type CopyMeta, type PacketListOptions, PacketLog, packetProvenance } from './packet-log';

const BODY = '!4903.50N/00831.25E>on the road';
const SENT = { sentByUs: true } as const;
const INTERNET = { transportId: 'aprs-is', isLocalRF: false } as const;

let store: AprsStore;
let log: PacketLog;
beforeEach(async () => {
  // The log works on the store's own database, which lets tests change rows behind its back.
  store = await openTestStore();
  log = new PacketLog(store.db);
});
afterEach(() => store.close());

/**
 * Appends without looking for an earlier copy, so every call makes a new packet and answers its
 * number.
 */
async function logged(line: string, at = 1000, meta: Partial<CopyMeta> = {}): Promise<number> {
  return log.append(...received(line, at, meta));
}

/**
 * `since` is the earliest reception that may count as the original; 0 lets the whole log qualify.
 */
const copy = (line: string, at: number, meta: Partial<CopyMeta> = {}, since = 0) =>
  log.addProvenance(...received(line, at, meta), since);

test('later copies add to a packet that was heard, and change nothing of how it came first', async () => {
  const id = await logged(`Q0ABC>APRS,WIDE1-1:${BODY}`);
  // Newer than the first and from the same station, but with another payload: the copies below
  // must pass it over.
  await logged(`Q0ABC>APRS,WIDE1-1:${BODY} again`, 1100);
  expect(await copy(`Q0ABC>APRS,Q0DIG*:${BODY}`, 1500)).toEqual({
    packetId: id,
    earlierPaths: ['WIDE1-1'],
    ownSentAt: null,
  });
  // Filed after the other copy but received before it. The earlier paths come in the order of
  // filing, the list of copies in that of reception.
  const third = await copy(`Q0ABC>APRS,WIDE1-1,qAR,Q0GATE:${BODY}`, 1400, { ...INTERNET, igate: 'Q0GATE' });
  expect(third.earlierPaths).toEqual(['WIDE1-1', 'Q0DIG*']);
  const packet = (await log.get(id))!;
  expect(packet).toMatchObject({ path: 'WIDE1-1', digipeated: false, transportId: 'tnc', copies: 2 });
  expect(packetProvenance(packet)).toBe('both');
  expect(await log.copiesOf(id)).toMatchObject([
    { receivedAt: 1400, igate: 'Q0GATE' },
    { receivedAt: 1500, path: 'Q0DIG*' },
  ]);
  // The original was received at 1000, just before this limit, and so is no longer found.
  expect(await copy(`Q0ABC>APRS:${BODY}`, 1500, {}, 1001)).toMatchObject({ packetId: null, earlierPaths: [] });
});

test("the station's own packet learns its way from the first echo, and its links from every transmission", async () => {
  const line = `Q0OWN>APRS,WIDE1-1:${BODY}`;
  // Sent over the internet first, with another path than the radio will use.
  const id = await logged(`Q0OWN>APRS,WIDE2-2:${BODY}`, 1000, { ...INTERNET, ...SENT });
  const [{ frame }, meta] = received(line, 1001, SENT);
  // The radio transmission replaces the stored line, path and link. Noting it a second time adds
  // no second entry to the links.
  expect(await log.addSentVia(frame, meta, 1000)).toBe(id);
  expect(await log.addSentVia(frame, meta, 1000)).toBe(id);
  const asTheRadioSentIt = { transportId: 'tnc', raw: line, path: 'WIDE1-1', isLocalRF: true };
  expect(await log.get(id)).toMatchObject({ ...asTheRadioSentIt, sentVia: ['aprs-is', 'tnc'] });

  // The path that the station sent with isn't among the earlier ones, as it shows no way
  // travelled. The first repeated echo becomes the packet's path, and the second leaves it alone.
  expect(await copy(`Q0OWN>APRS,Q0DIG*:${BODY}`, 1500)).toMatchObject({ earlierPaths: [], ownSentAt: 1000 });
  expect(await copy(`Q0OWN>APRS,Q0DIG*,Q0FAR*:${BODY}`, 1600)).toMatchObject({ earlierPaths: ['Q0DIG*'] });
  expect(await log.get(id)).toMatchObject({ path: 'Q0DIG*', digipeated: true });
  // The mark says that the packet was carried for another program, so it no longer counts as the
  // station's own traffic.
  await log.markHandled(frame, 'kiss-tx', 1000);
  expect((await copy(`Q0OWN>APRS:${BODY}`, 1700)).ownSentAt).toBeNull();
});

test('notes once what the station did with a packet', async () => {
  const id = await logged(`Q0ABC>APRS:${BODY}`);
  // The path differs from the logged one, which must not keep the packet from being found.
  const [{ frame }] = received(`Q0ABC>APRS,Q0DIG*:${BODY}`, 1000);
  for (const mark of ['digi', 'digi', 'gate-is'] as const) expect(await log.markHandled(frame, mark, 1000)).toBe(id);
  expect((await log.get(id))?.handled).toEqual(['digi', 'gate-is']);
  // The packet was received at 1000, before the time given, so there is nothing to mark.
  expect(await log.markHandled(frame, 'digi', 1001)).toBeNull();
});

// The numbers are those of the six packets logged below, newest first. Packets 3 and 4 share a
// time, so the higher number leads. `%` and `_` are searched for literally: `50%_` finds packet 1
// but not the "50% full" of packet 3. `q0dig` finds only packet 4, because packet 2 names that
// digipeater without the mark of use and packet 3 was repeated by Q0DIG-1.
test.each<[options: PacketListOptions, ids: number[]]>([
  [{}, [6, 5, 4, 3, 2, 1]],
  [{ limit: 2, offset: 4 }, [2, 1]],
  [{ since: 2000, until: 3000 }, [4, 3, 2]],
  [{ source: 'q0abc-7' }, [2]],
  [{ source: 'Q0ABC-B' }, [3]],
  [{ source: 'Q0ABC-B', since: Number.NaN }, []],
  [{ source: 'Q0ABC-B', since: -1 }, [3]],
  [{ type: 'status' }, [3, 1]],
  [{ rawContains: '50%_' }, [1]],
  [{ rawContains: 'battery', limit: 1 }, [3]],
  [{ withErrorsOnly: true }, [5]],
  [{ handled: ['digi', 'gate-is'] }, [2]],
  [{ repeatedBy: ['q0dig'] }, [4]],
  [{ repeatedBy: ['Q0ISS', 'q0ss'] }, [4]],
  [{ addresseeField: ':Q0ABC-7  :' }, [6]],
])('lists %o', async (options, ids) => {
  await logged('Q0ABC>APRS:>battery 50%_full', 1000);
  await log.append(...received(`Q0ABC-7>APRS,Q0DIG:${BODY}`, 2000), ['digi']);
  await logged('Q0ABC-B>APRS,Q0DIG-1*:>Battery 50% full', 3000);
  await logged(`Q0XYZ>APRS,Q0DIG*,Q0SS*,WIDE2-1:${BODY}`, 3000);
  await logged('Q0XYZ>APRS:!what', 4000);
  // The text after the addressee holds a second field of the same shape, which the search must not
  // take for the addressee.
  await logged('Q0XYZ>APRS::q0abc-7  :See :Q0ABC    :', 5000);
  expect((await log.list(options)).map((packet) => packet.id)).toEqual(ids);
});

test('leads from packet to packet of one station, by time and then by number', async () => {
  // Packets 1 and 3 share a time, so the number decides that 3 is the newer. The one from Q0ABC-7
  // belongs to another station and is in nobody's way.
  for (const at of [2000, 1000, 2000]) await logged('Q0ABC>APRS:>a', at);
  await logged('Q0ABC-7>APRS:>a', 2000);
  expect(await log.adjacent(1)).toEqual({ older: 2, newer: 3 });
  expect(await log.adjacent(2)).toEqual({ older: null, newer: 1 });
  expect(await log.adjacent(99)).toEqual({ older: null, newer: null });
});

test('knows whom it heard without help', async () => {
  // Q0NEAR was heard under two paths, which have to merge into one entry with the later time. Its
  // unused WIDE1-1 is only a request and doesn't speak against direct reception, while the DMR
  // path rules Q0VOICE out.
  await logged('Q0NEAR>APRS,WIDE1-1:>a', 1000);
  await logged('Q0NEAR>APRS:>b', 3000);
  await logged('Q0FAR>APRS,Q0DIG*:>a', 2000);
  await logged('Q0VOICE>APRS,DMR:>a', 2000);
  await logged('Q0NET>APRS:>a', 2000, INTERNET);
  expect(await log.heardDirectSince(1000)).toEqual([{ callsign: 'Q0NEAR', lastAt: 3000 }]);
});

test('replays what still decodes, in the order it was logged', async () => {
  for (const text of ['a', 'b', 'c', 'd']) await logged(`Q0ABC>APRS:>${text}`, 1000, { ...INTERNET, igate: 'Q0GATE' });
  // This line no longer decodes. The replay has to go on past it without counting it.
  await store.db.execute("UPDATE packets SET raw = 'torn' WHERE id = 2");
  const seen: unknown[] = [];
  // Pages of two make the replay cross a page boundary. The gateway comes from its own column, as
  // the raw lines don't name it.
  const count = await log.replay((packet, meta, id) => void seen.push([packet.status, meta.igate, id]), 2);
  expect(count).toBe(3);
  expect(seen).toEqual([
    ['a', 'Q0GATE', 1],
    ['c', 'Q0GATE', 3],
    ['d', 'Q0GATE', 4],
  ]);
});

test('deletes many rows in short passes', async () => {
  // Fills the table with start times from 1 to 4510.
  await store.db.execute(`WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 4510)
    INSERT INTO reception_gaps (started_at, ended_at, reason) SELECT i, i + 1, 'offline' FROM n`);
  // The limit is cut down to 10, and the descending order takes the latest rows first: 4510 down
  // to 4501.
  expect(await deleteFirstInBatches(store.db, 'reception_gaps', 'started_at > ?', [5], 'started_at DESC', 10.7)).toBe(
    10,
  );
  expect(await store.db.query('SELECT max(started_at) AS last FROM reception_gaps')).toEqual([{ last: 4500 }]);
  // The answer is the total over all passes, here everything that was left.
  expect(await deleteInBatches(store.db, 'reception_gaps', 'started_at <= ?', [4500])).toBe(4500);
});
