/*
 * Runs sample lines through the two line readers and compares the whole object that comes back,
 * then builds short message threads to check what is derived from them. The tables look at one
 * line at a time; the last two tests look at what depends on time and on callsigns across
 * messages. Links are compared literally, so the site's host is pinned before any line is read.
 */
import { expect, test, vi } from 'vitest';
import { botTalk } from '../../../test/bot-talk';
import { storedMessage } from '../../../test/stored-message';
import { type BotLine, readBotLine } from './bot-replies';
import { blastOutcome, blastsOn } from './broadcasts';
import { type OwnLine, readOwnLine } from './thread-lines';

// Vitest hoists this call above the imports, so a module that reads ON_THE_AIR_SITE while it loads
// gets the pinned host too. Spreading the original first keeps the other settings as they are.
vi.mock('../../../foundation/build-settings', async (original) => ({
  ...(await original<object>()),
  ON_THE_AIR_SITE: 'https://ota.example',
}));

/**
 * toEqual tells null from a missing field, so the info rows need these blanks as well. Spread it
 * before a row's own values, or the nulls overwrite them.
 */
const noInfo = { callsign: null, notHosting: false, grid: null, qsos: null, points: null, minutesLeft: null };

// Several rows pin an edge. In the first, X is too short for a callsign, so the page stops after
// two ops although its count says 5. In "12345 QSOs, 3 QSOs" the first number has more digits than
// the pattern takes, so 3 is read. The rows with "no beacon received here" and "op complete at 5"
// hold only while relays and blasts are tried before the bot's own sentences.
test.each<readonly [string, BotLine]>([
  // Pages, and what the bot answers about one op.
  [
    'cq! 1/2 5 n1call fn42 30 N2CALL _ _ X FN42 3',
    {
      kind: 'host-page',
      page: 1,
      pages: 2,
      count: 5,
      ops: [
        { callsign: 'N1CALL', grid: 'FN42', minutesLeft: 30 },
        { callsign: 'N2CALL', grid: null, minutesLeft: null },
      ],
    },
  ],
  ['CQ! 1/1 _', { kind: 'other' }],
  ['CQ! 1/1', { kind: 'other' }],
  ['TIME! 45 60', { kind: 'info', ...noInfo, minutesLeft: 45 }],
  ['TIME! 45 _', { kind: 'other' }],
  ['INFO! N1CALL NIL', { kind: 'info', ...noInfo, callsign: 'N1CALL', notHosting: true }],
  ['INFO! N1CALL FN42 x 3', { kind: 'info', ...noInfo, callsign: 'N1CALL', grid: 'FN42', qsos: 3 }],
  [
    'N1CALL-7 on air from fn42ab, 12345 QSOs, 3 QSOs, 35 minutes left',
    { kind: 'info', ...noInfo, callsign: 'N1CALL-7', grid: 'FN42AB', qsos: 3, minutesLeft: 35 },
  ],
  [
    '2 chasing, 7 QSOs, 40 pts. Off the air in 12min',
    { kind: 'info', ...noInfo, qsos: 7, points: 40, minutesLeft: 12 },
  ],
  ["You aren't hosting an op", { kind: 'info', ...noInfo, notHosting: true }],

  // The user's own op.
  ['You already have an op, off the air in 20 min', { kind: 'already-hosting', minutesLeft: 20 }],
  ['HOST must transmit via RF', { kind: 'host-refused' }],
  ['No beacon received. Send HOST again', { kind: 'host-refused' }],
  [
    'Send a position report to go on the air',
    { kind: 'position-request', withinMinutes: null, chasing: null, toHost: true },
  ],
  ['QSL must transmit via RF to confirm', { kind: 'qsl-refused' }],
  ['No chase from N1CALL to confirm', { kind: 'no-chase', callsign: 'N1CALL' }],
  [
    'Op complete! 12 QSOs, 40 pts, 1 unanswered: ota.example/N1CALL/3.',
    {
      kind: 'complete',
      callsign: 'N1CALL',
      qsos: 12,
      points: 40,
      unanswered: 1,
      url: 'https://ota.example/N1CALL/3',
    },
  ],

  // Calls to other hosts.
  [
    'Send a position report within 10 min to chase N1CALL',
    { kind: 'position-request', withinMinutes: 10, chasing: 'N1CALL', toHost: false },
  ],
  [
    "You're now chasing N1CALL. http://ota.example/N1CALL/3",
    { kind: 'now-chasing', callsign: 'N1CALL', url: 'http://ota.example/N1CALL/3' },
  ],
  ["N1CALL isn't on the air", { kind: 'not-on-air', callsign: 'N1CALL' }],
  ["That host isn't on the air", { kind: 'other' }],
  ['No beacon received. Send @N1CALL', { kind: 'no-beacon', callsign: 'N1CALL' }],

  // What others say may sound like the bot.
  [
    'DE N1CALL FN42 QSL thanks',
    { kind: 'relay', callsign: 'N1CALL', grid: 'FN42', message: 'QSL thanks', isQsl: true },
  ],
  [
    'DE N1CALL no beacon received here, QRT',
    { kind: 'relay', callsign: 'N1CALL', grid: null, message: 'no beacon received here, QRT', isQsl: false },
  ],
  ['DE N1CALL', { kind: 'other' }],
  [
    'BLAST n1call on n2call: op complete at 5',
    { kind: 'blast', sender: 'N1CALL', op: 'N2CALL', message: 'op complete at 5' },
  ],
  ['BLAST OPS: hi', { kind: 'other' }],
  [
    'N1CALL is on the air from Anytown. QRT at 5. ota.example/N1CALL/3',
    {
      kind: 'on-air',
      callsign: 'N1CALL',
      location: 'Anytown. QRT at 5. ota.example/N1CALL/3',
      from: 'Anytown',
      url: 'https://ota.example/N1CALL/3',
    },
  ],
])('the bot says "%s"', (text, told) => expect(readBotLine(text)).toEqual(told));

// Callsigns come back in capitals, and a call with no words after it has an empty message, not
// null. INFO! alone asks with a null callsign, while Information, which merely begins alike, must
// not be taken for it.
test.each<readonly [string, OwnLine]>([
  [' chase @n1call  hi there', { kind: 'call', callsign: 'N1CALL', message: 'hi there' }],
  ['@N1CALL', { kind: 'call', callsign: 'N1CALL', message: '' }],
  ['host by the lake', { kind: 'host', comment: 'by the lake' }],
  ['QSL n1call-7 73', { kind: 'qsl', callsign: 'N1CALL-7', message: '73' }],
  ['INFO!', { kind: 'ask-info', callsign: null }],
  ['Information', { kind: 'command' }],
])('the user asks "%s"', (text, asked) => expect(readOwnLine(text)).toEqual(asked));

test('the last answer to a blast counts, for five minutes', () => {
  const sent = storedMessage({ direction: 'out', text: 'BLAST hi', createdAt: 1000 });
  const receipt = storedMessage({ text: 'Blast sent to 4 stations', createdAt: 2000 });
  // Sent at 1000 plus 300,000 ms makes 301,000 the last moment that still counts; the next message
  // is 1 ms too late.
  const refusal = storedMessage({ text: " You've sent all your blasts ", createdAt: 301_000 });
  const late = storedMessage({ text: 'Blast sent to 9 stations', createdAt: 301_001 });
  expect(blastOutcome([sent, receipt], sent)).toEqual({ kind: 'sent', stations: 4, at: 2000 });
  // The refusal stands before the older receipt, so this fails if the order of the list decides
  // instead of createdAt.
  expect(blastOutcome([refusal, receipt, late], sent)).toMatchObject({ kind: 'refused', at: 301_000 });
  expect(blastOutcome([late], sent)).toBeNull();
  // resolvedAt moves the start of the five minutes to 300,000, which puts an answer at 301,001 in
  // time again.
  expect(blastOutcome([late], { ...sent, resolvedAt: 300_000 }), 'only a late copy got through').not.toBeNull();
});

test('a blast belongs to the op that it names, or else to its sender', () => {
  const talk = botTalk('BLAST N1CALL-7: one', 'BLAST N2CALL on N1CALL: two', 'BLAST N1CALL on N3CALL: three');
  // Neither letter case nor SSID matters for the op. The third blast is left out although N1CALL
  // sent it, because it names N3CALL.
  expect(blastsOn('n1call', talk).map(({ message }) => message)).toEqual(['one', 'two']);
});
