/*
 * Checks how what is typed into a service's form becomes the text of a message, and what is said
 * when it can't. The first tests count the ways through a field's pattern, which decide whether
 * the pattern is used at all. The next take single values through normalizeFieldValue and then
 * fieldProblem, the order that renderCommand keeps for a whole command. The last reads saved names
 * back out of sent messages.
 */
import { expect, test } from 'vitest';
import { storedMessage } from '../../test/stored-message';
import { fieldProblem, normalizeFieldValue, renderCommand } from './command-text';
import { backtrackingPaths, matchesPattern, patternProblem } from './field-pattern';
import type { ServiceCommand, ServiceField } from './manifest';
import { aliasForNumber, deriveSmsAliases } from './sms-aliases';

// The paths of neighbours are multiplied and those of alternatives added. In the first case {1,6}
// gives 6, and the optional group gives 1 without it plus 2 with it, so 6 × 3 = 18. An open +
// counts 68 lengths, hence 68³ = 314,432. For (a|b){0,19} the sum 2⁰ + … + 2¹⁹ is 1,048,575, which
// passes the million and becomes infinite. x{,5} is no quantifier, so its characters stand for
// themselves.
test.each([
  ['[A-Z0-9]{1,6}(?:-\\d{1,2})?', 18],
  ['[^@\\s]+@[^@\\s]+\\.[^@\\s]+', 314_432],
  ['[1-9]|10', 2],
  ['(a|b){2}', 4],
  ['(a|b){0,19}', Number.POSITIVE_INFINITY],
  ['(a+)+', Number.POSITIVE_INFINITY],
  ['a{1000}', 1],
  ['x{,5}', 1],
  ['', 1],
])('the matcher can go through "%s" in %d ways', (pattern, paths) => {
  expect(backtrackingPaths(pattern)).toBe(paths);
});

test.each([
  ['(a)\\1', 'backreference'],
  ['(?=a)a', 'lookahead'],
  ['(a', 'not a valid regular expression'],
  ['(a|b)*', 'too long to check'],
  ['a'.repeat(201), '201 characters'],
])('the pattern "%s" tests nothing', (pattern, reason) => {
  // A refused pattern gives null and not false, so that fieldProblem, which looks for false, lets
  // the value through.
  expect(patternProblem(pattern)).toContain(reason);
  expect(matchesPattern(pattern, 'a')).toBeNull();
});

test('a pattern matches the whole value, in the letter case that was asked for', () => {
  expect(matchesPattern('\\d{1,4}', '12345')).toBe(false);
  // The pattern is wrapped in a group before it is anchored; otherwise ^ would belong to the first
  // alternative and $ to the last. The next line tries the same pattern again, which works because
  // the cache key holds the letter case too.
  expect(matchesPattern('[A-Z]+|x', 'abc')).toBe(false);
  expect(matchesPattern('[A-Z]+|x', 'abc', { ignoreCase: true })).toBe(true);
  // One character over the limit of 67 fails before the expression is tried, even for a pattern
  // that fits everything.
  expect(matchesPattern('.*', 'a'.repeat(68))).toBe(false);
});

const field = (changes: Partial<ServiceField>): ServiceField => ({ name: 'f', label: 'It', type: 'text', ...changes });
/**
 * The limit of 10 holds for a name only. A number is left to the pattern, which allows up to 12
 * digits.
 */
const ADDRESSEE = field({ type: 'phoneOrName', required: true, maxLength: 10, pattern: '[+]?[0-9]{10,12}' });

// One letter makes a phoneOrName value a name, which keeps its spaces and is never tried against
// the pattern. Without a letter it is a number and loses all but digits and plus signs, so "12 34"
// becomes 1234 and then fails for having fewer than 10 digits.
test.each([
  [ADDRESSEE, ' (555) 123-4567 ', '5551234567', null],
  [ADDRESSEE, 'bobby', 'bobby', null],
  [ADDRESSEE, '12 34', '1234', 'It is not in the expected format.'],
  [ADDRESSEE, 'bob smith', 'bob smith', 'A saved name is one word of letters and digits, 10 characters or fewer.'],
  [ADDRESSEE, ' ', '', 'It is required.'],
  [field({ transform: 'upper', maxLength: 2 }), 'abc', 'ABC', 'It must be 2 characters or fewer.'],
  [field({ type: 'number' }), '1e3', '1e3', 'It must be a number.'],
  [field({ type: 'select', options: [{ value: 'ON', label: 'On' }] }), 'on', 'on', 'It must be one of: ON.'],
])('a field takes what was typed, or says what is wrong (%#)', (given, typed, value, problem) => {
  expect(normalizeFieldValue(given, typed)).toBe(value);
  expect(fieldProblem(given, value)).toBe(problem);
});

test('a command becomes the text that its service understands', () => {
  const command: ServiceCommand = {
    id: 'cq',
    label: 'Call',
    description: '',
    template: 'CQ {group} {nobody} {message}',
    fields: [
      field({ name: 'group', transform: 'upper', default: 'all' }),
      field({ name: 'message', label: 'Message', required: true }),
    ],
  };
  // The slot {nobody} has no field and becomes empty, and the spaces around it shrink to one.
  // Slots are filled in one pass, so the typed {1} isn't taken for a slot; it just loses its
  // opening brace.
  expect(renderCommand(command, { message: '  hello {1}\n  world ' })).toMatchObject({
    ok: true,
    text: 'CQ ALL hello 1} world',
  });
  // "CQ HOTG " is 8 characters and the message 60, so 68 of 67. The problem belongs to the whole
  // text and therefore names no field.
  expect(renderCommand(command, { group: 'hotg', message: 'a'.repeat(60) })).toMatchObject({
    ok: false,
    remaining: -1,
    errors: [{ field: '', message: 'Message is 68 characters; the APRS limit is 67.' }],
  });
  // The limit counts bytes in UTF-8: 7 for "CQ ALL " and 2 for each of the 31 letters make 69.
  expect(renderCommand(command, { message: 'ü'.repeat(31) })).toMatchObject({
    ok: false,
    tooLong: true,
    remaining: -2,
  });
  expect(renderCommand(command, {}).errors).toEqual([{ field: 'message', message: 'Message is required.' }]);
});

test('the names that the SMS gateway knows follow from the commands that were sent to it', () => {
  const sent = (text: string, createdAt: number) => storedMessage({ direction: 'out', text, createdAt });
  // The times are out of order on purpose. A removal goes by the name in any letter case, even
  // with another number, a number of six digits makes no alias, and eve is missing because her
  // message wasn't made by `sent`.
  const aliases = deriveSmsAliases([
    sent('#alias #add bob 5551111111', 10),
    sent('#alias #add ann 5552222222', 5),
    sent('#alias #add rob 5552222222', 15),
    sent('#alias #add gone 5553333333', 6),
    sent('#alias #remove GONE 5559999999', 7),
    sent('#alias #add short 123456', 8),
    storedMessage({ text: '#alias #add eve 5554444444', createdAt: 9 }),
  ]);
  expect(aliases.map(({ name }) => name)).toEqual(['ann', 'bob', 'rob']);
  // ann and rob share this number; rob was added later, at 15 against 5, and wins.
  expect(aliasForNumber(aliases, '(555) 222-2222')?.name).toBe('rob');
});
