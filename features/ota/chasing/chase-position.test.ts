/*
 * Checks the ladder of steps and the second counters against scripted talks with the bot. Each
 * talk goes through deriveChase, then chasePosition, then chaseSteps, as one chain, so a change in
 * the status rules can show up here as well.
 */
import { expect, test } from 'vitest';
import { botTalk } from '../../../test/bot-talk';
import { chasePosition, chaseSteps } from './chase-position';
import { deriveChase } from './chase-state';

const MINUTE = 60_000;
const CALL = '>@N2CALL 73';
const ASKED = 'Send position report within 3 min to chase N2CALL';
const CHASING = 'Now chasing N2CALL';
const QSL = 'DE N2CALL JO40 QSL Thx';

/** The ladder after this talk, a line a minute. */
function ladder(lines: readonly string[], minutes: number, sentAtMinute?: number) {
  const now = minutes * MINUTE;
  const chase = deriveChase(botTalk(...lines), { hostCallsign: 'N2CALL', now });
  const pressedAt = sentAtMinute === undefined ? null : sentAtMinute * MINUTE;
  const position = chasePosition({ chase, now, proof: null, pressedAt, holderAt: null, beaconedAt: null });
  const marks = { idle: '○', pending: '◔', done: '✓', failed: '✗' };
  const steps = chaseSteps(chase, position).map(({ state }) => marks[state]);
  return { steps: steps.join(''), position };
}

// A report sent at minute 0 is older than the request and leaves the step pending; one at minute 2
// completes it. The lapse needs more than 3 + 2 minutes after minute 1, so minute 7 is past it.
test.each([
  ['called', [CALL], 1, undefined, '✓◔○○'],
  ['asked for a position', [CALL, ASKED], 1, undefined, '✓◔○○'],
  ['with one sent before', [CALL, ASKED], 1, 0, '✓◔○○'],
  ['with one sent since', [CALL, ASKED], 2, 2, '✓✓◔○'],
  ['registered', [CALL, ASKED, CHASING], 3, undefined, '✓✓✓◔'],
  ['registered unasked', [CALL, CHASING], 3, undefined, '✓◔✓○'],
  ['worked', [CALL, CHASING, QSL], 3, undefined, '✓○✓✓'],
  ['lapsed', [CALL, ASKED], 7, undefined, '✓✗○○'],
  ['refused', [CALL, "N2CALL isn't on the air"], 2, undefined, '✓○○○'],
] as const)('a chase that was %s', (_, lines, minutes, sentAtMinute, steps) =>
  expect(ladder(lines, minutes, sentAtMinute).steps).toBe(steps),
);

// At minute 2, 1 + 3 - 2 leaves 2 minutes. At 2.25, a report from minute 2 has 15 of its 30
// seconds left.
test('seconds are counted while the bot waits, and while a copy would be dropped', () => {
  const at = (minutes: number, sentAtMinute?: number) => ladder([CALL, ASKED], minutes, sentAtMinute).position;
  expect(at(2)).toMatchObject({ leftMs: 2 * MINUTE, isUrgent: true, isDone: false });
  expect(at(5)).toMatchObject({ leftMs: 0, isUrgent: false, isDone: false });
  expect(at(2.25, 2)).toMatchObject({ repeatMs: 15_000, isUrgent: true, isDone: true });
  expect(at(3, 2)).toMatchObject({ repeatMs: 0, isUrgent: false, isDone: true });
});
