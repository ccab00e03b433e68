/*
 * Runs the account client against a fake back-end over real HTTP. Each test gets a new cloud with
 * its accounts and an empty list of notes; a helper registers an install and makes a client with
 * its token. One long test walks through an account's life on two devices, and the others script
 * single replies to check how failures and odd values are read. The notes collect the client's log
 * lines, so that their wording can be checked too.
 */
import { beforeEach, expect, test } from 'vitest';
import { FakeAccounts, TOTP_CODE } from '../../../test/fake-accounts';
import type { BackEndReply } from '../../../test/fake-back-end';
import { FakeCloud } from '../../../test/fake-cloud';
import { type AccountClient, createAccountClient } from './account-client';

let cloud: FakeCloud;
let accounts: FakeAccounts;
let notes: string[];

beforeEach(async () => {
  cloud = new FakeCloud();
  accounts = new FakeAccounts(cloud);
  notes = [];
  await cloud.start();
  // Vitest runs a function returned from beforeEach as the cleanup after the test.
  return () => cloud.stop();
});

/** A device that has registered. */
async function device(platform: string, timeoutMs?: number): Promise<AccountClient> {
  const body = JSON.stringify({ platform });
  const registered = await fetch(`${cloud.url}/api/installs/register`, { method: 'POST', body });
  const { token } = (await registered.json()) as { readonly token: string };
  const auth = async () => ({ authorization: `Bearer ${token}` });
  return createAccountClient({ baseUrl: `${cloud.url}/`, auth, note: (line) => notes.push(line), timeoutMs });
}

/**
 * The bodies that reached a path, in the form in which the client sent them.
 */
const sentTo = (path: string) => cloud.to(`/api/account${path}`).map(({ body }) => body);

test('an account is made, protected, joined by a second device and deleted', async () => {
  // The awaits run in order, so the first device registers as install-1 and the second as
  // install-2, ids that the steps below rely on.
  const [shack, phone] = [await device('linux'), await device('ios')];
  expect(await shack.load()).toEqual({ status: 'signed-out' });
  // The address is trimmed and the password is not: signing in below takes the same password with
  // its blanks.
  expect(await shack.signUp(' op@example.org ', ' ten blanks ', 'web')).toEqual({ status: 'sent' });
  // Blanks and the hyphen go from a code of digits, which leaves 000001.
  expect(await shack.verifyCode('op@example.org', ' 000-0 01')).toMatchObject({ status: 'signed-in' });
  expect(await shack.setupTwoFactor()).toMatchObject({ status: 'ok', otpauthUri: expect.stringContaining('otpauth:') });
  expect(await shack.enableTwoFactor('999 999')).toEqual({ status: 'invalid' });
  const codes = await shack.enableTwoFactor('123 456');
  // The empty default keeps the types simple; if no codes came, the sign-in with it below would
  // fail.
  const [recovery = ''] = 'recoveryCodes' in codes ? codes.recoveryCodes : [];

  const first = await phone.signIn('op@example.org', ' ten blanks ');
  const challenge = 'challenge' in first ? first.challenge : '';
  // Typed in capitals and with a blank at its end, a recovery code still works, since the client
  // lowers and strips it.
  expect(await phone.signInTotp(challenge, `${recovery.toUpperCase()} `)).toMatchObject({ status: 'signed-in' });
  expect(await phone.removeDevice('install-2')).toEqual({ status: 'this-device' });
  expect(await phone.renameDevice('install-1', 'Shack')).toMatchObject({ status: 'ok', device: { name: 'Shack' } });
  expect(await phone.load()).toMatchObject({
    account: { email: 'op@example.org', hasPassword: true, twoFactor: true },
    devices: [
      { id: 'install-1', name: 'Shack', platform: 'linux', current: false },
      { id: 'install-2', name: null, current: true },
    ],
  });

  // From here on the back-end wants to know again who is there before it deletes anything.
  accounts.forgetWhoIsThere();
  expect(await phone.deleteAccount(TOTP_CODE)).toEqual({ status: 'reauth-required' });
  // A code of blanks is left out of the request, so the answer asks for one.
  expect(await phone.reauth(' ten blanks ', '  ')).toEqual({ status: 'totp-required' });
  expect(await phone.reauth(' ten blanks ', TOTP_CODE)).toEqual({ status: 'ok' });
  expect(await phone.deleteAccount(TOTP_CODE)).toEqual({ status: 'deleted' });
  // Deleting on one device signs out the other as well.
  expect(await shack.load()).toEqual({ status: 'signed-out' });
  // Neither ids of installs nor addresses may get into the log.
  expect(notes.filter((line) => line.includes('install') || line.includes('@'))).toEqual([]);
  // The load just before leaves no note, so the deletion is still the last line.
  expect(notes.at(-1)).toBe('/delete: deleted');
});

const UNREADABLE = 'The server sent a reply this version cannot read.';

// Each row has a name, the scripted reply and a part of the message that the user should read.
test.each<[string, BackEndReply, string]>([
  ['an install that it does not know', { status: 401 }, 'This app has not been able to register with our server yet.'],
  ['too many questions', { status: 429 }, 'Too many requests.'],
  ['a fault', { status: 503 }, 'The server returned an error (503).'],
  ['a refused value', { status: 400, body: { errors: { email: ['Not that one'], link: ['x'] } } }, 'Not that one'],
  [
    'a refusal without a reason',
    { status: 400, body: { errors: { email: 'No' } } },
    'The server returned an error (400).',
  ],
  ['nothing', 'silence', 'The server took too long to answer.'],
  ['a broken line', 'break', 'Could not reach our server.'],
  ['no JSON', { body: undefined }, UNREADABLE],
  ['a word that nobody knows', { body: { status: 'maybe' } }, UNREADABLE],
  ['a second step without a challenge', { body: { status: 'totp-required', challenge: '' } }, UNREADABLE],
  ['an account without an address', { body: { status: 'signed-in', account: { id: '1' } } }, UNREADABLE],
])('%s reads as what the user can do about it', async (_, reply, message) => {
  // Silence is waited out for 50 ms here instead of the client's usual 15 seconds.
  const client = await device('web', reply === 'silence' ? 50 : undefined);
  cloud.reply('/api/account/signin', reply);
  const answer = await client.signIn('op@example.org', 'x');
  expect(answer).toEqual({ status: 'error', message: expect.stringContaining(message) });
  // The log line repeats the whole message that the caller got.
  expect(notes).toEqual([`/signin: failed (${'message' in answer && answer.message})`]);
});

test('nothing is asked before the install has registered', async () => {
  const client = createAccountClient({ baseUrl: cloud.url, auth: async () => null });
  expect(await client.load()).toMatchObject({ status: 'error' });
  // Without headers from auth, the client gives up before it sends a request.
  expect(cloud.requests).toEqual([]);
});

test('of the recovery codes and devices, only what makes sense counts', async () => {
  const client = await device('web');
  const account = { id: '1', email: 'a@b.c', hasPassword: true, twoFactor: false };
  // The first two are dropped for want of an id. The third stays, with its blank name as null, the
  // platform 3 as an empty text and "yes" as not current.
  const devices = [{ id: '' }, { name: 'no id' }, { id: '7', name: '  ', platform: 3, current: 'yes' }];
  cloud.reply('/api/account/', { body: { signedIn: true, account: { ...account, devices } } });
  const named = { id: '7', name: null, platform: '', appVersion: null, lastSeenAt: null, current: false };
  expect(await client.load()).toMatchObject({ recentAuth: false, account: { createdAt: '' }, devices: [named] });
  // A number among the codes is passed over, but a list of nothing else makes the answer
  // unreadable.
  for (const [recoveryCodes, read] of [
    [['a', 1, 'b'], { status: 'ok', recoveryCodes: ['a', 'b'] }],
    [[1, 2], { status: 'error', message: UNREADABLE }],
  ]) {
    cloud.reply('/api/account/2fa/recovery-codes', { body: { status: 'ok', recoveryCodes } });
    expect(await client.newRecoveryCodes('1')).toEqual(read);
  }
  expect(sentTo('/2fa/recovery-codes')).toEqual([{ code: '1' }, { code: '1' }]);
});
