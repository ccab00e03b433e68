/*
 * Checks which replies hostTalk keeps as answers about one host, and when sent commands drop out
 * of its two-hour look-back.
 */
import { expect, test } from 'vitest';
import { botTalk } from '../../../test/bot-talk';
import { hostTalk } from './host-talk';

const MINUTE = 60_000;
const told = (...lines: readonly string[]) => hostTalk(botTalk(...lines), 'N2CALL-7', 10 * MINUTE);

test('only what can answer a question about the host counts as an answer', () => {
  const talk = told(
    'INFO! N2CALL-7 JO40 50 2',
    '>INFO! N2CALL-7',
    'Send position report within 5 min to chase N3CALL',
    'INFO! N3CALL JN48 20 1',
    'DE N3CALL JN48 QSL 73',
    'Try again later',
    'INFO! N2CALL-7 JO40 42 5',
  );
  // The question went out at minute 1, so the reply at minute 6 is still within the five minutes,
  // while the first INFO line came too early.
  expect(talk.infoReplies.map(({ text }) => text)).toEqual(['Try again later', 'INFO! N2CALL-7 JO40 42 5']);
  expect(talk.botInfo).toMatchObject({ info: { minutesLeft: 42, qsos: 5 }, at: 6 * MINUTE });
  const ownOp = ['N1CALL is on the air from JO50', 'Op complete: 1 QSO, 4 pts, 2 unanswered', 'No chase from N3CALL'];
  expect(told('>INFO! N2CALL-7', ...ownOp).infoReplies).toEqual([]);
});

test('what was sent hours ago is forgotten', () => {
  const lines = botTalk('>INFO N2CALL-7', '>@N2CALL-7 73', '>BLAST @N2CALL-7 Hello all', 'Blast sent to 4 stations');
  const at = (minutes: number) => {
    const { lastInfo, lastCall, lastBlast, blastResult } = hostTalk(lines, 'N2CALL-7', minutes * MINUTE);
    return [lastInfo, lastCall, lastBlast].map((message) => message !== null).concat(blastResult?.kind === 'sent');
  };
  expect(at(10)).toEqual([true, true, true, true]);
  // At minute 121 the look-back begins at minute 1: the question from minute 0 is gone, and the
  // call from minute 1 just stays.
  expect(at(121)).toEqual([false, true, true, true]);
  expect(at(123)).toEqual([false, false, false, false]);
});
