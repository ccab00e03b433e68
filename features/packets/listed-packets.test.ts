/*
 * Checks how the packet list is put together from made-up rows: which gaps and packets are listed
 * and in what order, which quick filter is in force, and which part of a long list is shown.
 * Results of listItems and nextPart are handed back in as the previous state, so the tests also
 * cover what is kept between calls.
 */
import { expect, test } from 'vitest';
import type { ReceptionGap, StoredPacket } from '../../storage';
import { listItems, quickFilterChoice, quickFilterTest, silentGaps } from './listed-packets';
import { NOTHING_SHOWN, nextPart } from './shown-part';

const packet = (id: number, change: Partial<StoredPacket> = {}) =>
  ({ id, receivedAt: id * 100, path: '', handled: [], errors: [], ...change }) as unknown as StoredPacket;
const gap = (id: number, startedAt: number, endedAt: number) => ({ id, startedAt, endedAt }) as ReceptionGap;

test('shows a gap between the packets around it, unless something was heard meanwhile after all', () => {
  const packets = [packet(9), packet(5), packet(1)];
  // The packets came in at 900, 500 and 100. Gap 3 runs from 300 to 500 and the packet at 500
  // falls inside it, so it is dropped; gap 4 has no packet before its end and stays.
  const gaps = silentGaps([gap(1, 950, 990), gap(2, 510, 899), gap(3, 300, 500), gap(4, 20, 90)], packets);
  const of = { packets, gaps, copies: null, highlighted: null, selected: null };
  const items = listItems([], of);
  expect(items.map(({ id }) => id)).toEqual(['gap-1', '9', 'gap-2', '5', '1', 'gap-4']);

  const selected = listItems(items, { ...of, selected: 5 });
  // Compares by identity: only the packet that became selected gets a new record, the other five
  // are reused.
  expect(selected.map((item, i) => item === items[i])).toEqual([true, true, true, false, true, true]);
});

test('"mine" is the bare call and the own SSID; a filter that can find nothing falls back to all', () => {
  const isMine = quickFilterTest('mine', { call: 'N1CALL', ssid: 9 });
  expect(['N1CALL', 'N1CALL-9', 'N1CALL-7', 'N1CALLX'].filter((source) => isMine(packet(1, { source })))).toEqual([
    'N1CALL',
    'N1CALL-9',
  ]);
  const window = [packet(1, { handled: ['digi'] })];
  expect(quickFilterChoice('gated', window, false)).toEqual({
    offered: ['all', 'mine', 'digipeated', 'errors'],
    inForce: 'all',
  });
  expect(quickFilterChoice('digipeated', window, true).inForce).toBe('digipeated');
  // A chosen "iss" stays offered and in force even with an empty window, unlike "gated" above.
  expect(quickFilterChoice('iss', [], true)).toMatchObject({
    inForce: 'iss',
    offered: expect.arrayContaining(['iss']),
  });
});

test('whoever reads further down keeps their place while packets come in above', () => {
  const rows = (newest: number) => Array.from({ length: newest }, (_, i) => ({ id: String(newest - i) }));
  const filters = {};
  const top = nextPart(NOTHING_SHOWN, rows(1000), { atTop: true, pages: 0, filters });
  expect([top.items.length, top.growsAtTop]).toEqual([200, false]);
  const grown = nextPart(top, rows(1010), { atTop: false, pages: 0, filters });
  expect([grown.items.length, grown.growsAtTop]).toEqual([210, true]);
  expect(grown.items.at(-1)).toEqual(top.items.at(-1));
  const more = nextPart(grown, rows(1010), { atTop: false, pages: 1, filters });
  expect([more.items.length, more.growsAtTop]).toEqual([410, false]);

  // The end of the window passes by the reader.
  const cut = rows(1020).slice(0, 300);
  // The cut window ends at id 721, but the reader already had rows down to 601. Those stay, which
  // makes 1020 to 601, or 420 rows. A new filters object starts over with the window alone.
  const kept = nextPart(more, cut, { atTop: false, pages: 1, filters });
  expect(kept.items).toEqual(rows(1020).slice(0, 420));
  expect(nextPart(kept, cut, { atTop: false, pages: 1, filters: {} }).items).toEqual(cut);

  // However long they read, the list doesn't grow for ever.
  let part = kept;
  // Each step brings 200 new rows in a window of 300, so it overlaps the one before by 100.
  for (let newest = 1100; newest < 50_000; newest += 200) {
    part = nextPart(part, rows(newest).slice(0, 300), { atTop: false, pages: 1, filters });
  }
  expect(part.items.length).toBeLessThan(11_000);
  expect(part.items.at(-1)).toEqual(kept.items.at(-1));
  expect(nextPart(part, rows(50_000), { atTop: true, pages: 0, filters }).items).toEqual(rows(50_000).slice(0, 200));
});
