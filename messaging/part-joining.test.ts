/*
 * Pins down how counters are read from texts, how messages with matching counters become one row,
 * and what notifications and delivery states make of the parts. The joining cases go through a
 * helper that builds messages from short rows and reduces each item to its text: a plain string
 * for joined parts, a one-element array for a message left alone.
 */
import { expect, test } from 'vitest';
import type { Message } from '../storage';
import { storedMessage } from '../test/stored-message';
import { combinedState, partsNotice, readPartCounter, rejoinParts } from './part-joining';

const MINUTE = 60_000;

// A bare counter needs a blank before it at the end of a text, while a bracketed one may touch the
// word. A date such as 10/12 passes too, but a run of one part is still shown as a single message.
test.each([
  ['hello world (1/2)', '1/2 end() hello world'],
  ['hello world(1/2)', '1/2 end() hello world'],
  ['hello world 1/2', '1/2 end hello world'],
  ['[2/3] x', '2/3 start[] x'],
  ['1/2 hello', '1/2 start hello'],
  ['x 01/02', '1/2 end x'],
  ['see you at 10/12', '10/12 end see you at'],
  // A counter at the end that can't be one leaves the one at the start.
  ['(1/2) x 3/2', '1/2 start() x 3/2'],
])('the counter in "%s" is %s', (text, expected) => {
  const { index, total, style, body } = readPartCounter(text)!;
  expect(`${index}/${total} ${style} ${body}`).toBe(expected);
});

// Rejected in turn: no blank, brackets that don't pair, an index above the total or below 1, a
// total below 2 or of three digits, and no text besides the counter.
test.each(['a1/2', 'a 1/2)', 'x (2/3]', 'x 3/2', 'x 0/2', 'x 1/1', 'x 1/100', '(1/2)', '1/2'])(
  'there is no counter in "%s"',
  (text) => expect(readPartCounter(text)).toBeNull(),
);

/** Texts with their wire ids, and what the conversation shows. */
function shown(rows: readonly (readonly [string, Partial<Message>?])[]) {
  // Rows lie a minute apart, well inside the joining window, unless a case sets its own time.
  const messages = rows.map(([text, changes], i) => storedMessage({ text, createdAt: i * MINUTE, ...changes }));
  return rejoinParts(messages).map((item) => (item.kind === 'parts' ? item.text : [item.message.text]));
}

/**
 * With 56 bytes or more and no blank, a part counts as cut inside a word, so the next one follows
 * without a space.
 */
const long = 'x'.repeat(59);

// In base 36, 0Z is 35 and 10 is 36, one step like the parts; in base 10, 99 wraps round to 00. A1
// to A5 is four steps for one part, so those stay apart. A repeated index closes the run and
// starts a new one.
test.each<[string, Parameters<typeof shown>[0], ReturnType<typeof shown>]>([
  ['parts in any order', [['c (3/3)'], ['a (1/3)'], ['b (2/3)']], ['a b c']],
  ['missing parts', [['b (2/5)'], ['d (4/5)']], ['… b … d …']],
  ['a word cut in two', [[`${long} (1/2)`], ['yz (2/2)']], [`${long}yz`]],
  [
    'numbers that count in base 36',
    [
      ['a (1/2)', { wireId: '0Z' }],
      ['b (2/2)', { wireId: '10' }],
    ],
    ['a b'],
  ],
  [
    'numbers that count in base 10',
    [
      ['a (1/2)', { wireId: '99' }],
      ['b (2/2)', { wireId: '00' }],
    ],
    ['a b'],
  ],
  [
    'numbers of two texts',
    [
      ['a (1/2)', { wireId: 'A1' }],
      ['b (2/2)', { wireId: 'A5' }],
    ],
    [['a (1/2)'], ['b (2/2)']],
  ],
  ['a message in between', [['a (1/2)'], ['no'], ['b (2/2)']], [['a (1/2)'], ['no'], ['b (2/2)']]],
  ['the same part twice', [['a (1/2)'], ['a (1/2)'], ['b (2/2)']], [['a (1/2)'], 'a b']],
  ['half an hour later', [['a (1/2)'], ['b (2/2)', { createdAt: 31 * MINUTE }]], [['a (1/2)'], ['b (2/2)']]],
  ['another sender', [['a (1/2)'], ['b (2/2)', { peer: 'N2PEER' }]], [['a (1/2)'], ['b (2/2)']]],
  ['a request to another device', [['a (1/2)'], ['b (2/2)', { origin: 'relay' }]], [['a (1/2)'], ['b (2/2)']]],
  [
    'a text that this station split, whatever its numbers and times',
    [
      ['see 1/2 (1/2)', { groupId: 'g', partIndex: 1, partTotal: 2, wireId: '01' }],
      ['a mile', { groupId: 'g', partIndex: 2, partTotal: 2, wireId: '77', createdAt: 99 * MINUTE }],
    ],
    ['see 1/2 a mile'],
  ],
])('joins %s', (_, rows, expected) => {
  expect(shown(rows)).toEqual(expected);
});

test('a notification of a later part shows the whole text and replaces the first one', () => {
  const [first, later, other] = ['a (1/3)', 'b (2/3)', 'else'].map((text) => storedMessage({ text }));
  const messages = [first!, later!, other!];
  expect(partsNotice(messages, first!)).toEqual({ key: first!.id, text: 'a b …', later: false });
  expect(partsNotice(messages, later!)).toEqual({ key: first!.id, text: 'a b …', later: true });
  expect(partsNotice(messages, other!)).toBeNull();
});

// Failure outranks rejection, and both outrank progress. A null state isn't in the progress list,
// so it falls back to queued.
test.each([
  [['acked', 'transmitted'], 'transmitted'],
  [['acked', 'failed', 'rejected'], 'failed'],
  [['rejected', 'queued'], 'rejected'],
  [['acked', null], 'queued'],
  [['acked', 'acked'], 'acked'],
] as const)('parts that are %j make a message that is "%s"', (states, expected) => {
  expect(combinedState(states)).toBe(expected);
});
