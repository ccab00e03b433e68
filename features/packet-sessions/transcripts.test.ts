/*
 * Checks how transcripts survive a trip through the state file, how they are written out as text,
 * and where the terminal shows times. The first tests fill packet-transcripts.json and load it
 * with a fixed clock, because loading also prunes the file and writes it back. That file is shared
 * between the tests, so it is deleted before each one. The later tests work on values alone.
 */
import { beforeEach, expect, test } from 'vitest';
import { stateFile } from '../../foundation/state/state-file';
import type { Message } from '../../storage';
import { showsTime, startsDay } from '../packet-terminal/line-times';
import type { PacketTranscript } from './packet-session';
import { chatText, stamp, transcriptFileName, transcriptText } from './transcript-text';
import { loadPacketTranscripts, savePacketTranscripts, worthKeeping } from './transcripts';

const NOW = Date.UTC(2025, 2, 4, 8, 5, 7);
const MONTH = 30 * 86_400_000;
const SESSION: PacketTranscript = {
  id: 'pt:1:Q2BBS-1',
  local: 'Q1',
  remote: 'Q2BBS-1',
  path: ['Q3DIG', 'Q4DIG-2'],
  radio: 'Shack',
  channelId: 'tnc',
  startedAt: NOW,
  endedAt: NOW + 60_000,
  lines: [
    { at: NOW, from: 'note', note: 'calling' },
    { at: NOW + 1000, from: 'them', text: 'Hello {remote}' },
    { at: NOW + 60_000, from: 'me', text: 'B' },
  ],
};
/**
 * The id is made from the end time, so the entries of a long list stay distinct.
 */
const endedAt = (endedAt: number) => ({ ...SESSION, id: `pt:${endedAt}`, endedAt });

const file = stateFile('packet-transcripts.json');
beforeEach(() => file.delete());

test('the newest hundred sessions of thirty days are kept, and the file follows', async () => {
  // Saved with the oldest first, so the newest can only lead if loading sorts. Of 150 sessions a
  // minute apart, 100 stay and 50 are dropped.
  const many = Array.from({ length: 150 }, (_, minute) => endedAt(NOW - minute * 60_000)).reverse();
  await savePacketTranscripts(many);
  const { kept, dropped } = await loadPacketTranscripts(NOW);
  expect([kept.length, dropped, kept[0]?.endedAt]).toEqual([100, 50, NOW]);
  expect(JSON.parse(await file.text())).toEqual(kept);

  // The limit is exclusive: an age of exactly thirty days is dropped, one millisecond less is
  // kept. At NOW + 1 the survivor reaches the limit too, and saving an empty list deletes the
  // file.
  await savePacketTranscripts([endedAt(NOW - MONTH), endedAt(NOW - MONTH + 1)]);
  expect(await loadPacketTranscripts(NOW)).toEqual({ kept: [endedAt(NOW - MONTH + 1)], dropped: 1 });
  expect(await loadPacketTranscripts(NOW + 1)).toEqual({ kept: [], dropped: 1 });
  expect(file.exists()).toBe(false);
  expect(await loadPacketTranscripts(NOW)).toEqual({ kept: [], dropped: 0 });
});

test.each([
  { ...SESSION, radio: undefined },
  { ...SESSION, path: 'Q3DIG' },
  { ...SESSION, endedAt: 1e300 },
  { ...SESSION, lines: [{ at: NOW, from: 'note', text: 'calling' }] },
  { ...SESSION, lines: [{ at: NOW, from: 'me', text: 1 }] },
  null,
])('a damaged session is left out of the file, and the others stay: %#', async (damaged) => {
  // JSON leaves out an undefined radio, so that case is a missing field. 1e300 is a number, but
  // lies beyond the latest date.
  file.write(JSON.stringify([damaged, SESSION]));
  expect(await loadPacketTranscripts(NOW)).toEqual({ kept: [SESSION], dropped: 1 });
});

test('a file of another kind loads nothing and is not written over', async () => {
  // An object counts as zero entries, so nothing is dropped and loading has no reason to save.
  file.write('{"sessions":[]}');
  expect(await loadPacketTranscripts(NOW)).toEqual({ kept: [], dropped: 0 });
  expect(await file.text()).toBe('{"sessions":[]}');
});

test('a session and a chat are written out for people', () => {
  expect(transcriptText(SESSION, () => 60)).toBe(
    [
      'Quilvane packet session',
      'Q1 and Q2BBS-1, on Shack, via Q3DIG, Q4DIG-2',
      '2025-03-04 09:05:07 +01:00 to 2025-03-04 09:06:07 +01:00',
      '',
      '2025-03-04 09:05:07 +01:00  ***      Calling Q2BBS-1',
      '2025-03-04 09:05:08 +01:00  Q2BBS-1  Hello {remote}',
      '2025-03-04 09:06:07 +01:00  Q1       B',
      '',
    ].join('\n'),
  );
  // Both messages carry the failed state, but only the outgoing one is expected to say so. An
  // offset of -210 minutes turns 08:05:07 UTC into 04:35:07.
  const said = { createdAt: NOW, direction: 'out', state: 'failed', text: 'You there?' } as Message;
  expect(chatText({ local: 'Q1', remote: 'Q2', messages: [said, { ...said, direction: 'in' }] }, () => -210)).toBe(
    [
      'Quilvane packet chat',
      'Q1 and Q2',
      '2025-03-04 04:35:07 -03:30 to 2025-03-04 04:35:07 -03:30',
      '',
      '2025-03-04 04:35:07 -03:30  Q1   You there? (not delivered)',
      '2025-03-04 04:35:07 -03:30  Q2   You there?',
      '',
    ].join('\n'),
  );
  // Built from local parts, so the expected name holds in whatever zone the test runs.
  const local = new Date(2025, 2, 4, 9, 5).getTime();
  expect(transcriptFileName('Q2BBS-1', local)).toBe('Packet Q2BBS-1 2025-03-04 0905.txt');
  expect(stamp(local)).toMatch(/^2025-03-04 09:05:00 [+-]\d\d:\d\d$/);
});

test('times stand beside the first line of a minute, and a day begins with a divider', () => {
  const at = (...time: [number, number, number, number]) => ({ at: new Date(2025, 2, ...time).getTime() });
  const lines = [at(4, 10, 0, 59), at(4, 10, 1, 0), at(4, 10, 1, 59), at(5, 10, 1, 59)];
  expect(lines.map((_, i) => showsTime(lines, i))).toEqual([true, true, false, true]);
  expect(lines.map((_, i) => startsDay(lines, i))).toEqual([true, false, false, true]);
  expect(worthKeeping(SESSION.lines.slice(0, 1))).toBe(false);
});
