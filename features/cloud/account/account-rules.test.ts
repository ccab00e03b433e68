/*
 * Pins down the rules that the account screens share, as tables of input and expected result where
 * there are many cases. The rules take plain values, the current time included, so no back-end or
 * clock is faked. Expected texts are the English ones, which ties these tests to the wording of
 * the catalog.
 */
import { expect, test } from 'vitest';
import {
  type AccountPhase,
  deviceLabelFor,
  emailProblem,
  linkTarget,
  looksNewlyCreated,
  normalizeCode,
  passwordProblem,
  phaseAfterLoad,
  signInProblem,
} from './account-rules';

// Blanks around an address are forgiven, those inside are not, and the domain needs a dot with
// something on both sides.
test.each([
  ['op@example.org', null],
  [' op@example.org ', null],
  ['  ', 'Enter your email address.'],
  ['op@localhost', 'That does not look like an email address.'],
  ['op@.org', 'That does not look like an email address.'],
  ['op@example.', 'That does not look like an email address.'],
  ['op@home@example.org', 'That does not look like an email address.'],
  ['o p@example.org', 'That does not look like an email address.'],
  ['@example.org', 'That does not look like an email address.'],
])('the address "%s": %s', (typed, problem) => expect(emailProblem(typed)).toBe(problem));

// Both limits are themselves allowed, and blanks count as characters.
test.each([
  [9, 'Use at least 10 characters.'],
  [10, null],
  [200, null],
  [201, 'Use at most 200 characters.'],
])('a password of %i blanks: %s', (length, problem) => expect(passwordProblem(' '.repeat(length))).toBe(problem));

// The hyphen goes when the rest is digits, and stays in a code with letters, which is lowered.
test.each([
  [' 123 456\n', '123456'],
  ['123-456', '123456'],
  ['ABCD-EF 12', 'abcd-ef12'],
])('the code "%s" is sent as "%s"', (typed, code) => expect(normalizeCode(typed)).toBe(code));

test('a sign-in that is under way outlasts an answer that knows nothing of it', () => {
  const totp: AccountPhase = { kind: 'totp', challenge: 'x', method: 'link', created: false };
  const failure = { status: 'error', message: 'Offline' } as const;
  // Checked with toBe, as the very same phase has to come back and not a copy.
  expect(phaseAfterLoad(totp, { status: 'signed-out' })).toBe(totp);
  expect(phaseAfterLoad(totp, failure)).toBe(totp);
  expect(phaseAfterLoad({ kind: 'loading' }, failure)).toEqual({ kind: 'unavailable', message: 'Offline' });
  expect(phaseAfterLoad({ kind: 'loading' }, { status: 'signed-out' })).toEqual({ kind: 'signed-out' });
});

// The trimmed name wins, then the system with its version if there is one. An unknown system gives
// null even with a version.
test.each([
  [' Shack ', 'linux', null, 'Shack'],
  ['  ', 'Android ', ' ', 'Android'],
  [null, 'ios', ' 1.2 ', 'iOS · 1.2'],
  [null, 'linux', '1.2', 'Linux · 1.2'],
  [null, 'toaster', '1.2', null],
])('the device "%s" on %s %s is called %s', (name, platform, version, label) => {
  expect(deviceLabelFor(name, platform, version)).toBe(label);
});

test('links open where they can', () => {
  expect([linkTarget('web', 'quilvane'), linkTarget('web', 'quilvane', true)]).toEqual(['web', 'code']);
  // One scheme or a list will do; the development scheme anywhere in it decides.
  expect([linkTarget('ios', 'quilvane'), linkTarget('android', ['quilvane', 'quilvane-dev'])]).toEqual([
    'app',
    'app-dev',
  ]);
});

test('an account is new for half an hour', () => {
  const now = Date.parse('2026-05-01T12:00:00Z');
  const created = ['2026-05-01T11:31:00Z', '2026-05-01T11:30:00Z', ''];
  // 29 minutes is new, exactly 30 no longer is, and an empty time compares as false.
  expect(created.map((createdAt) => looksNewlyCreated({ createdAt }, now))).toEqual([true, false, false]);
});

test('a wrong code of the second step is no wrong link', () => {
  expect(signInProblem('invalid', 'totp')).toBe('That code is not right.');
  expect(signInProblem('invalid', 'link')).toBe('This link is not valid or has already been used.');
  // A status that is no refusal has no problem to tell.
  expect(signInProblem('ok', 'link')).toBeNull();
});
