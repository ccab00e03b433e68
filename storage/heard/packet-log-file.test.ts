/*
 * Checks the packet log's file format from both ends: what an export writes, and what reading
 * makes of good, damaged and foreign files. The export tests fill a test store with received lines
 * and collect the written pieces in memory. The others pass text or entries straight to the
 * functions, without a database.
 */
import { expect, test } from 'vitest';
import { openTestStore, received } from '../../test/test-store';
import { readPacketLog, serializePacketLog, toReplayEntries } from './packet-log-file';

const NOW = Date.UTC(2031, 3, 9, 12);
/**
 * Left open at the end, so that the test can append the count and times that depend on its
 * packets.
 */
const HEADER = '{"app":"quilvane","kind":"packet-log","formatVersion":1,"exportedAt":9,"appVersion":null';

test('the log leaves in batches and comes back as it was', async () => {
  const store = await openTestStore();
  // Quotes need escaping in JSON, and the umlaut and sharp s take two bytes each, so a count of
  // characters would give the wrong size.
  const lines = ['Q0ABC>APRS:>say "hi"', 'Q0ABC>APRS:>gr\u00fc\u00dfe', 'Q0ABC>APRS:>three'];
  for (const [index, line] of lines.entries()) await store.ingest(...received(line, NOW + index));
  const written: string[] = [];
  const write = async (text: string) => void written.push(text);
  const result = await store.exportPacketLog(write, { now: 9, batchSize: 2 });
  const text = written.join('');
  expect(result).toEqual({ count: 3, bytes: Buffer.byteLength(text), stopped: false });
  // One write for the header, then batches of two packets and one.
  expect(written).toHaveLength(3);
  expect(text).toBe(serializePacketLog([...(await store.packets.list())], { now: 9 }));
  expect(text.startsWith(`${HEADER},"count":3,"firstAt":${NOW},"lastAt":${NOW + 2}}\n`)).toBe(true);
  expect(readPacketLog(text).entries.map(({ raw }) => raw)).toEqual(lines);

  // The stop is asked for before the first batch, so just the header goes out.
  expect(await store.exportPacketLog(write, { now: 9, shouldStop: () => true })).toMatchObject({
    count: 0,
    stopped: true,
  });
  // Equal bounds still select the packet received at that very moment.
  expect(await store.exportPacketLog(write, { now: 9, since: NOW + 1, until: NOW + 1 })).toMatchObject({ count: 1 });
  await store.close();
});

test('counts a log that a wrong clock has stretched over millennia', async () => {
  const store = await openTestStore();
  // The last is the greatest time that a JavaScript date can hold. The statistics advance by
  // packet number, so the distance between the times costs nothing.
  for (const at of [1, NOW, NOW + 86_400_000, 8.64e15]) await store.ingest(...received('Q0ABC>APRS:>hello', at));
  expect(await store.packetLogStats()).toMatchObject({ count: 4, firstAt: 1, lastAt: 8.64e15 });
  await store.close();
});

test('reads what can be read and says what cannot', () => {
  const lines = [
    '{"kind":"packet-log","app":"tollenby","formatVersion":"old"}',
    '{"raw":"Q0ABC>APRS:>one","at":"noon","rf":"true"}',
    '',
    '{"raw":',
    '[]',
    '{}',
    '{"raw":"Q0ABC>APRS:>two","at":8,"rf":true,"via":"tnc"}',
  ];
  expect(readPacketLog(lines.join('\r\n'))).toMatchObject({
    header: { app: 'quilvane', formatVersion: 1 },
    entries: [
      { at: 0, raw: 'Q0ABC>APRS:>one', rf: false, via: 'replay' },
      { at: 8, raw: 'Q0ABC>APRS:>two', rf: true, via: 'tnc' },
    ],
    skipped: ['Line 4: not valid JSON', 'Line 5: not an object', 'Line 6: no packet on it'],
    error: null,
  });
  // Of 25 unreadable lines, 20 are noted.
  expect(readPacketLog('x\n'.repeat(25)).skipped).toHaveLength(20);
});

test.each([
  ['{"kind":"packet-log","app":7}', 'This is not a Quilvane packet log (app is 7).'],
  ['{"kind":"packet-log","formatVersion":2}', 'Written by a newer version of the app (format 2, this build reads 1).'],
])('refuses %s', (header, error) => {
  expect(readPacketLog(`${header}\n{"raw":"Q0ABC>APRS:>one"}`)).toEqual({
    header: null,
    entries: [],
    skipped: [],
    error,
  });
});

// In the first case 5000 is the first known time: 8000 follows 3000 later, and 4000, which lies
// before it, is held at 0. Without any times, the packets follow each other by a second.
test.each([
  { times: [0, 5000, 8000, 4000], offsets: [0, 0, 3000, 0] },
  { times: [0, 0, 0], offsets: [0, 1000, 2000] },
])('replays packets of $times at $offsets', ({ times, offsets }) => {
  const entries = times.map((at) => ({ at, raw: 'Q0ABC>APRS:>one', rf: true, via: 'tnc' }));
  expect(toReplayEntries(entries).map(({ offsetMs }) => offsetMs)).toEqual(offsets);
});
