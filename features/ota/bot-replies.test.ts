/*
 * Checks how the bot's replies and the blasts are read, from sample texts. A table runs the
 * readers one text at a time, and two further tests cover which answer to a blast counts and which
 * op a blast belongs to.
 */
import { expect, test, vi } from 'vitest';
import { botTalk } from '../../test/bot-talk';
import { storedMessage } from '../../test/stored-message';
import {
  parseChaseRefusal,
  parseHostInfo,
  parseMachineCq,
  parseMachineTime,
  parseNowChasing,
  parseOpComplete,
  parseOwnCall,
  parseOwnOpInfo,
  parsePositionRequest,
  parseRelay,
} from './bot-replies';
import { blastOutcome, extractBlasts, parseBlast } from './broadcasts';

// Keeps the other build settings and sets just the site, so that the links in the samples count as
// the programme's. Vitest lifts this call above the imports, so the readers already see the
// changed value.
vi.mock('../../foundation/build-settings', async (original) => ({
  ...(await original<object>()),
  ON_THE_AIR_SITE: 'https://ota.example',
}));

// Each row holds a reader, a text and what it should answer. Several pin down edges: `X` is too
// short for a callsign and ends the list after two ops although the count says 5, an unreadable
// `x` blanks its own field alone, and 12345 QSOs has too many digits, so the 3 is taken.
test.each([
  [parseMachineCq, 'CQ! 1/1 _', null],
  [parseMachineCq, 'CQ! 1/1', null],
  [
    parseMachineCq,
    'cq! 1/2 5 n1call fn42 30 N2CALL _ _ X FN42 3',
    {
      page: 1,
      pages: 2,
      count: 5,
      ops: [
        { station: 'N1CALL', grid: 'FN42', minutesLeft: 30 },
        { station: 'N2CALL', grid: null, minutesLeft: null },
      ],
    },
  ],
  [parseMachineTime, 'TIME! 45 _', null],
  [
    parseHostInfo,
    'INFO! N1CALL NIL',
    { callsign: 'N1CALL', notHosting: true, grid: null, qsos: null, minutesLeft: null },
  ],
  [
    parseHostInfo,
    'INFO! N1CALL FN42 x 3',
    { callsign: 'N1CALL', notHosting: false, grid: 'FN42', qsos: 3, minutesLeft: null },
  ],
  [
    parseHostInfo,
    'N1CALL-7 on air from fn42ab, 12345 QSOs, 3 QSOs, 35 minutes left',
    { callsign: 'N1CALL-7', notHosting: false, grid: 'FN42AB', qsos: 3, minutesLeft: 35 },
  ],
  [
    parseOwnOpInfo,
    '2 chasing, 7 QSOs, 40 pts. Off the air in 12min',
    { chasing: 2, qsos: 7, points: 40, minutesLeft: 12 },
  ],
  [
    parseOpComplete,
    'Op complete! 12 QSOs, 40 pts, 1 unanswered: ota.example/N1CALL/3.',
    { qsos: 12, points: 40, unanswered: 1, url: 'https://ota.example/N1CALL/3' },
  ],
  [parseOwnCall, ' chase @n1call  hi there', { callsign: 'N1CALL', message: 'hi there' }],
  [
    parseNowChasing,
    "You're now chasing N1CALL. http://ota.example/N1CALL/3",
    { callsign: 'N1CALL', url: 'http://ota.example/N1CALL/3' },
  ],
  [parseChaseRefusal, "N1CALL isn't on the air", { callsign: 'N1CALL', kind: 'not-on-air' }],
  [parseChaseRefusal, 'No beacon received. Send @N1CALL', { callsign: 'N1CALL', kind: 'no-beacon' }],
  [parseChaseRefusal, "That host isn't on the air", null],
  [
    parsePositionRequest,
    'Send a position report within 10 min to chase N1CALL',
    { withinMinutes: 10, chasing: 'N1CALL' },
  ],
  [parsePositionRequest, 'send position report', { withinMinutes: null, chasing: null }],
  [parseRelay, 'DE N1CALL FN42 QSL thanks', { callsign: 'N1CALL', grid: 'FN42', message: 'QSL thanks', isQsl: true }],
  [parseRelay, 'DE N1CALL', null],
  [parseBlast, 'BLAST n1call on n2call: net at 5', { sender: 'N1CALL', op: 'N2CALL', message: 'net at 5' }],
  [parseBlast, 'BLAST OPS: hi', null],
])('%o reads "%s"', (read: (text: string) => unknown, text, told) => expect(read(text)).toEqual(told));

// Five minutes after 1000 is 301,000, which still counts; 301,001 does not. The refusal wins over
// the receipt because it is the later of the two, although it stands first in the list.
test('the last answer to a blast counts, for five minutes', () => {
  const sent = storedMessage({ direction: 'out', text: 'BLAST hi', createdAt: 1000 });
  const receipt = storedMessage({ text: 'Blast sent to 4 stations', createdAt: 2000 });
  const refusal = storedMessage({ text: " You've sent all your blasts ", createdAt: 301_000 });
  const late = storedMessage({ text: 'Blast sent to 9 stations', createdAt: 301_001 });
  expect(blastOutcome([sent, receipt], sent)).toEqual({ kind: 'sent', stations: 4, at: 2000 });
  expect(blastOutcome([refusal, receipt, late], sent)).toMatchObject({ kind: 'refused', at: 301_000 });
  expect(blastOutcome([late], sent)).toBeNull();
});

// The first blast names no op and goes to its sender, with `-7` and letter case ignored. The third
// comes from N1CALL but names N3CALL, so it is left out.
test('a blast belongs to the op that it names, or else to its sender', () => {
  const talk = botTalk('BLAST N1CALL-7: one', 'BLAST N2CALL on N1CALL: two', 'BLAST N1CALL on N3CALL: three');
  expect(extractBlasts(talk, { op: 'n1call' }).map(({ blast }) => blast.message)).toEqual(['one', 'two']);
});
