/*
 * Pins the wording around file transfers by radio: the air time estimate, the status line with its
 * hint and button, the notification, and the line for a sent file. Two builders make the rows, so
 * a case names just what differs. Lines and hints are compared as rendered text, button labels as
 * catalog keys, so a changed text fails here as well as a changed branch. The last test covers
 * which offer notifications have to go.
 */
import { expect, test } from 'vitest';
import { t } from '../../foundation/locale/language';
import { incomingFile, outgoingFile } from '../../test/radio-files';
import { aboutAirTime, airTime, duration } from './airtime';
import type { IncomingRadioTransfer, OutgoingRadioTransfer } from './pacsat/radio-transfer';
import { nextStepKey, sendOutcomeNotice, sentRecordLine, stateHint, stateLine } from './transfer-texts';
import type { ChannelTransfer, SendOutcome } from './transfers/channel-transfer';
import { offersToDismiss } from './transfers/offer-sweep';

const PART_SENT = { name: 'a.txt', state: 'no-answer', totalBytes: 3072, confirmedBytes: 1536 } as const;

/**
 * A null `to` makes a transfer to everyone; otherwise the call gets `-9`, which is why the
 * expected texts show `Q2BBB-9`.
 */
const sent = (to: string | null, changed: Partial<OutgoingRadioTransfer>, row?: Partial<ChannelTransfer>) =>
  outgoingFile(to === null ? null : `${to}-9`, { ...PART_SENT, ...changed }, row);

const heard = (changed: Partial<IncomingRadioTransfer>) => incomingFile({ from: 'Q1AAA', ...changed });

test('air time', () => {
  // At 1200 bit/s, 10_000 bytes are about 67 s of bare bits, yet 3 minutes are expected: the
  // estimate covers more than the file's own bytes. 2175 and 2176 lie on either side of the step
  // to a full minute.
  expect([2175, 2176, 10_000, 1_474_560].map((bytes) => airTime(t, bytes, 1200, false))).toEqual([
    'under a minute',
    '1 minute',
    '3 minutes',
    '5 h 28 min',
  ]);
  expect(aboutAirTime(t, 1000, 1200, false)).toBe('1 minute');
  // Minutes are rounded before the hour is split off: 3569 s is 59.48 minutes and stays at 59,
  // while 3570 s is 59.5 and becomes 1 h 0 min.
  expect([90, 3569, 3570].map((seconds) => duration(t, seconds))).toEqual(['2 minutes', '59 minutes', '1 h 0 min']);
});

test.each<[ChannelTransfer, string, string | null, string | null]>([
  [sent('Q2BBB', { state: 'offering', held: { why: 'queue', name: 'b.txt' } }), 'Queued after b.txt', null, null],
  [sent('Q2BBB', { state: 'paused', restored: true }), 'Paused when the app closed', null, 'files.resume'],
  [sent('Q2BBB', { state: 'paused' }, { pausedFor: 'radio' }), 'Paused: radio disconnected', null, 'files.resume'],
  [
    sent('Q2BBB', { state: 'paused' }, { pausedFor: 'traffic', busyWith: ['Q3CCC', 'Q4DDD'] }),
    'Paused: other stations are using this frequency (Q3CCC, Q4DDD)',
    'Move to a clear frequency and resume, or continue on this one.',
    'files.resume',
  ],
  [sent(null, { state: 'done', completed: ['Q2BBB', 'Q3CCC'] }), 'Sent to Q2BBB, Q3CCC', null, null],
  [sent(null, { state: 'done' }), 'Sent. No station confirmed it.', null, null],
  [
    sent('Q2BBB', { noAnswer: 'offer' }),
    'No response from Q2BBB-9',
    'Check that you are both on the same frequency and that Q2BBB-9 has Quilvane open.',
    'files.sendAgain',
  ],
  [sent(null, { noAnswer: 'unconfirmed' }), 'No station responded', null, 'files.checkAgain'],
  [sent('Q2BBB', { noAnswer: 'unconfirmed' }), 'Sent, but Q2BBB-9 did not confirm it.', null, 'files.checkAgain'],
  [heard({ state: 'receiving', restarts: 1 }), 'Failed verification. Receiving again.', null, null],
  [
    heard({ state: 'stalled' }),
    'No signal from Q1AAA. It may have stopped or changed frequency. Received data is kept.',
    null,
    'files.retry',
  ],
  [heard({ state: 'declined' }), 'Declined', null, null],
])('%#: a transfer says how it stands and what comes next', (row, line, hint, step) => {
  expect([stateLine(t, row), stateHint(t, row), nextStepKey(row.transfer)]).toEqual([line, hint, step]);
});

// Sent to everyone, `unconfirmed` reads like an offer that nobody took. An incoming transfer gives
// no notice at all, hence the null.
test.each<[SendOutcome, ChannelTransfer, string | null]>([
  [
    'no-answer',
    sent('N0CALL', { noAnswer: 'midway' }),
    'No response from N0CALL-9. a.txt stopped at 1.5 KB of 3.0 KB.',
  ],
  ['no-answer', sent(null, { noAnswer: 'unconfirmed' }), 'No station accepted a.txt.'],
  ['done', sent(null, { state: 'done' }), 'a.txt was sent. No station confirmed it.'],
  ['done', sent('Q2BBB', { state: 'done' }), 'a.txt was sent to Q2BBB-9.'],
  ['declined', sent('Q2BBB', { state: 'declined' }), 'Q2BBB-9 declined a.txt.'],
  ['done', heard({ state: 'done' }), null],
])('%s is told', (outcome, row, body) => expect(sendOutcomeNotice(t, row, outcome)?.body ?? null).toBe(body));

test('what became of a sent file', () => {
  expect(sentRecordLine(t, { to: null, outcome: 'done' })).toBe('Sent. No station confirmed it.');
  expect(sentRecordLine(t, { to: 'Q2BBB', outcome: 'done', confirmed: ['Q2BBB'] })).toBe('Confirmed by Q2BBB');
  expect(sentRecordLine(t, { to: 'Q2BBB', outcome: null })).toBeNull();
});

test('the notification of an offer goes once it was answered or can no longer be', () => {
  const notified = new Set(['answered', 'open', 'lapsed', 'gone']);
  const rows = [
    heard({ id: 'answered', state: 'receiving', offerHeardAt: 1000 }),
    heard({ id: 'open', offerHeardAt: 1000 }),
    heard({ id: 'lapsed', offerHeardAt: 999 }),
  ];
  // At 601_000 an offer heard at 1000 is exactly 600_000 old and still open, while one heard at
  // 999 has lapsed. `gone` has no row, which ends its notification too.
  expect(offersToDismiss(notified, rows, 601_000)).toEqual(['answered', 'lapsed', 'gone']);
  // The first call took the three ids out of `notified`, so they are not reported twice.
  expect(offersToDismiss(notified, rows, 601_000)).toEqual([]);
});
