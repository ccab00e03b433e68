/*
 * Runs the account, e-mailed link and sync screens against a fake account client and a partly
 * faked engine, and checks what the user reads and what is sent. Each test puts just the calls it
 * needs on the one shared `client`, draws a screen, then presses and types as a user would.
 * Answers are swapped between presses to play a server whose state has changed, so a new answer
 * has to be set before the press that leads to the question. The client is emptied before each
 * test.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { AppEngine } from '../../../engine/app-engine';
import type { Account, AccountAnswer, AccountDevice } from '../../../engine/features/cloud';
import { type ConfiguredStation, showConfigured } from '../../../test/configured-station';
import { bringToFront, place, visits } from '../../../test/screen-router';
import { press, typeInto } from '../../../test/use-screen';
import { VerifyLinkScreen } from '../sign-in/verify-link-screen';
import { SyncChoicesScreen } from '../sync/sync-choices-screen';
import type { AccountClient } from './account-client';
import { AccountScreen } from './account-screen';

/**
 * `vi.mock` is moved above the imports, so the object its factory refers to is hoisted with it.
 * The mapped type takes `readonly` away, which lets tests assign and delete calls. The hook hands
 * out this same object on every render.
 */
const client = vi.hoisted(() => ({}) as { -readonly [Call in keyof AccountClient]: AccountClient[Call] });
vi.mock('./use-account-client', () => ({ useAccountClient: () => client, currentLinkTarget: () => 'code' }));

const account: Account = { id: '1', email: 'op@example.org', hasPassword: true, twoFactor: false, createdAt: '' };
/**
 * The device the tests run on: `current` marks it, and its name is the one the engine is told.
 */
const here: AccountDevice = {
  id: 'a',
  name: 'Shack',
  platform: 'linux',
  appVersion: null,
  lastSeenAt: null,
  current: true,
};
/**
 * Without a name it is listed by its platform. The capitals check that case does not matter:
 * `platformWord` lowers 'IOS' to 'ios', and the devices test then finds the row as iPhone.
 */
const phone: AccountDevice = { ...here, id: 'b', name: null, platform: 'IOS', current: false };

/**
 * `recentAuth` is true unless a test says otherwise, so the password form does not ask for the
 * current password. `of` overrides single fields of the account.
 */
function signedIn(of: Partial<Account> = {}, recentAuth = true): AccountAnswer {
  return { status: 'signed-in', account: { ...account, ...of }, recentAuth, devices: [here, phone] };
}

/**
 * `as const` keeps `status` a literal, without which it would widen to string and not fit the
 * answer type.
 */
const OFFLINE = { status: 'error', message: 'Could not reach our server.' } as const;

// Emptied in place, since the mocked hook holds on to this very object and a new one would never
// reach the screens. A call left over from the test before could otherwise answer in the next one.
beforeEach(() => {
  for (const call of Object.keys(client)) delete client[call as keyof AccountClient];
});

/**
 * `calls` is merged last, so a test's own `load` wins over the signed-in default. The empty `act`
 * lets the first answer arrive and be drawn before the test looks at the screen.
 */
async function open(calls: Partial<AccountClient>, engine: Partial<AppEngine> = {}): Promise<ConfiguredStation> {
  Object.assign(client, { load: async () => signedIn() }, calls);
  const station = showConfigured(<AccountScreen />, {}, engine);
  await act(async () => {});
  return station;
}

/**
 * A password input has no textbox role, so it is found by its label. The exact name matters:
 * 'Password' does not match 'Current password'.
 */
const typeSecret = (name: string, value: string) =>
  act(async () => void fireEvent.change(screen.getByLabelText(name), { target: { value } }));

// Each press gets one check further: first the missing address, then the missing password, and
// only then is `signIn` called. The spaces around the typed address must be gone from the message
// that names it.
test('what is typed is checked before it is sent, and an unconfirmed address can be confirmed', async () => {
  const signIn = vi.fn<AccountClient['signIn']>(async () => ({ status: 'unverified' }));
  await open({ load: async () => ({ status: 'signed-out' }), signIn });
  await press('Sign in');
  screen.getByText('Enter your email address.');
  await typeInto('Email', ' op@example.org ');
  await press('Sign in');
  screen.getByText('Enter your password.');
  expect(signIn).not.toHaveBeenCalled();
  await typeSecret('Password', 'correct horse');
  await press('Sign in');
  screen.getByText('This address is not confirmed yet. We sent a new link and code.');
  screen.getByText(/^We sent a link and a 6-digit code to op@example\.org\./);
  // Going back has to bring an empty form, not the address that was just given up.
  await press('Use a different address');
  expect(screen.getByRole('textbox', { name: 'Email' })).toHaveProperty('value', '');
});

// The link may be opened elsewhere while this page waits. Coming to the front makes the page load
// again, and the signed-in answer must clear the note along with the step.
test('whoever comes back from the e-mailed link that has signed them in no longer reads of an e-mail', async () => {
  const load = vi.fn<AccountClient['load']>(async () => ({ status: 'signed-out' }));
  await open({ load, sendLink: async () => ({ status: 'sent' }) });
  await typeInto('Email', 'op@example.org');
  await press('Email me a sign-in link');
  screen.getByText('Check your email');
  await press('Send again');
  screen.getByText('Sent again.');
  // The answer changes while the page is in the background, so only the return to the front can
  // bring the new one.
  await act(async () => bringToFront(false));
  load.mockResolvedValue(signedIn());
  await act(async () => bringToFront(true));
  screen.getByText('Signed in');
  expect(screen.queryByText('Sent again.')).toBeNull();
});

// Recovery codes come in the answer to `enableTwoFactor` alone, so they must outlive the signed-in
// page being replaced by the failure and drawn again.
test('recovery codes are shown until they are kept, even when the back-end is lost meanwhile', async () => {
  const load = vi.fn<AccountClient['load']>(async () => signedIn());
  await open({
    load,
    setupTwoFactor: async () => ({ status: 'ok', secret: 'KEY', otpauthUri: 'otpauth://x', qrSvg: 'no picture' }),
    enableTwoFactor: async () => ({ status: 'ok', recoveryCodes: ['abcd-1', 'efgh-2'] }),
  });
  await press('Turn on');
  await typeInto('Code', '123456');
  // Used up by the load that follows turning two-step verification on. The call itself succeeds,
  // and only the reload after it fails.
  load.mockResolvedValueOnce(OFFLINE);
  await press('Confirm and turn on');
  screen.getByText('Could not load your account');
  load.mockResolvedValue(signedIn({ twoFactor: true }));
  await press('Try again');
  screen.getByText(/abcd-1\s+efgh-2/);
  // Once the user says the codes are kept, they must leave the page altogether, not just be hidden
  // behind the next button.
  await press('I’ve saved these');
  screen.getByRole('button', { name: 'New recovery codes' });
  expect(document.body.textContent).not.toContain('abcd-1');
});

test('whoever turns two-step verification on again is no longer told that it is off', async () => {
  const load = vi.fn<AccountClient['load']>(async () => signedIn({ twoFactor: true }));
  await open({
    load,
    disableTwoFactor: async () => ({ status: 'ok' }),
    setupTwoFactor: async () => ({ status: 'ok', secret: 'KEY', otpauthUri: 'otpauth://x', qrSvg: 'no picture' }),
  });
  await press('Turn off');
  await typeInto('Code', '123456');
  // Set before the second press, because that one sends the code and loads the account again. The
  // first press with the same label only opened the code field.
  load.mockResolvedValue(signedIn());
  await press('Turn off');
  screen.getByText('Two-step verification is off.');
  await press('Turn on');
  expect(screen.queryByText('Two-step verification is off.')).toBeNull();
});

// One specimen of each thing to drop: a handler, a script, an outside image, a style with a url,
// an outside reference and a foreign object. The path sits inside the group with the bad style,
// which shows that losing a property does not cost the group its shapes.
test('the code to scan is drawn without what could run or be fetched', async () => {
  const qrSvg = `<?xml version="1.0"?><svg viewBox="0 0 9 9" onload="steal()" role="img"><script>steal()</script>
    <image href="https://evil.example/a.png"/><g style="fill:url(https://evil.example/b)"><path d="M0 0h1v1z"/></g>
    <use href="https://evil.example/c.svg#x"/><foreignObject><iframe src="https://evil.example"/></foreignObject></svg>`;
  await open({ setupTwoFactor: async () => ({ status: 'ok', secret: 'KEY', otpauthUri: 'otpauth://x', qrSvg }) });
  await press('Turn on');
  const drawn = screen.getByRole('img', { name: 'QR code for your authenticator app' }).innerHTML;
  // Without this line an empty picture would pass the check below.
  expect(drawn).toContain('M0 0h1v1z');
  expect(drawn).not.toMatch(/steal|evil|script|iframe/);
});

// With `recentAuth` false the form asks for the current password and sends it. The server still
// wants proof, so the form gives way to the confirmation while the new password is kept.
test('a password changes without the old one once the user has confirmed who they are', async () => {
  const setPassword = vi.fn<AccountClient['setPassword']>(async () => ({ status: 'reauth-required' }));
  const reauth = vi.fn<AccountClient['reauth']>(async () => ({ status: 'totp-required' }));
  await open({ load: async () => signedIn({}, false), setPassword, reauth });
  await press('Change password');
  await typeSecret('Current password', 'old horse');
  // 'battery' has 7 characters, below the 10 asked for, so nothing is sent; 'new battery' has 11
  // and goes out with the old password.
  await typeSecret('New password', 'battery');
  await press('Save password');
  screen.getByText('Use at least 10 characters.');
  await typeSecret('New password', 'new battery');
  await press('Save password');
  expect(setPassword).toHaveBeenLastCalledWith('new battery', 'old horse');
  expect(screen.queryByText('Use at least 10 characters.')).toBeNull();

  // The first confirmation is answered with 'totp-required', which brings up the code field. The
  // second sends password and code together, and its success saves the new password by itself,
  // this time without the current one.
  await typeSecret('Password', 'old horse');
  await press('Continue');
  await typeInto('Code', '123456');
  reauth.mockResolvedValue({ status: 'ok' });
  setPassword.mockResolvedValue({ status: 'ok' });
  await press('Continue');
  expect(reauth).toHaveBeenLastCalledWith('old horse', '123456');
  expect(setPassword).toHaveBeenLastCalledWith('new battery', undefined);
  screen.getByText('Password saved.');
});

// Saving the password starts a load that is held open, the sign-out finishes meanwhile, and then
// the load answers 'signed-in'. That stale answer may neither bring the page back nor be the last
// thing the engine is told.
test('whoever signs out stays signed out, whatever an older question is answered', async () => {
  const noteAccount = vi.fn<AppEngine['noteAccount']>(async () => {});
  // A placeholder until the promise below is made; its executor runs at once and puts the real
  // resolver here.
  let answerLate = (_: AccountAnswer) => {};
  const load = vi.fn<AccountClient['load']>(async () => signedIn());
  const setPassword = async () => ({ status: 'ok' }) as const;
  await open({ load, setPassword, signOut: async () => ({ status: 'signed-out' }) }, { noteAccount });
  load.mockReturnValueOnce(new Promise((answer) => (answerLate = answer)));
  await press('Change password');
  await typeSecret('New password', 'new battery');
  await press('Save password');
  await press('Sign out on this device');
  screen.getByText('Signed out.');
  await act(async () => answerLate(signedIn()));
  screen.getByRole('button', { name: 'Sign in' });
  expect(noteAccount).toHaveBeenLastCalledWith({ status: 'signed-out' });
});

test('devices are named for everybody, and others removed by a second press', async () => {
  const setDeviceName = vi.fn<AppEngine['setDeviceName']>(async () => {});
  const removeDevice = vi.fn<AccountClient['removeDevice']>(async () => ({ status: 'ok' }));
  // Echoes the renamed device as a server would, picked by id, so the list can take over the
  // answer.
  const renameDevice = vi.fn<AccountClient['renameDevice']>(async (id, name) => ({
    status: 'ok',
    device: { ...(id === here.id ? here : phone), name },
  }));
  await open({ renameDevice, removeDevice }, { setDeviceName });
  // Opening the page is enough to tell the engine this device's name, before anything is renamed.
  expect(setDeviceName).toHaveBeenLastCalledWith('Shack');
  await press(/^Shack/);
  // The current device cannot be removed here; leaving it goes through signing out.
  expect(screen.queryByRole('button', { name: 'Remove from account' })).toBeNull();
  await typeInto('Name this device', ' Truck ');
  await press('Save');
  expect(renameDevice).toHaveBeenCalledWith('a', 'Truck');
  expect(setDeviceName).toHaveBeenLastCalledWith('Truck');

  await press(/^iPhone/);
  await press('Remove from account');
  // The first press only arms the button, whose label then changes to ask for the second.
  expect(removeDevice).not.toHaveBeenCalled();
  await press(/again to remove$/);
  expect(removeDevice).toHaveBeenCalledWith('b');
  expect(screen.queryByRole('button', { name: /^iPhone/ })).toBeNull();
});

// The token must be sent a single time, although typing the code draws the screen again.
test('an e-mailed link signs in once, with the second step where there is one', async () => {
  place.params = { token: 'from the e-mail' };
  const verifyToken = vi.fn<AccountClient['verifyToken']>(async () => ({ status: 'totp-required', challenge: 'x' }));
  const signInTotp = vi.fn<AccountClient['signInTotp']>(async () => ({ status: 'signed-in', account }));
  Object.assign(client, { verifyToken, signInTotp });
  showConfigured(<VerifyLinkScreen />, {});
  await act(async () => {});
  await typeInto('Code', '123456');
  await press('Confirm');
  expect(verifyToken).toHaveBeenCalledExactlyOnceWith('from the e-mail');
  // Replaced rather than pushed, so going back does not land on the used link.
  expect(visits).toEqual([{ how: 'replace', to: '/settings/account' }]);
  // The fake router only records the visit and leaves the screen standing, so the same button can
  // be pressed again for the expired case.
  signInTotp.mockResolvedValueOnce({ status: 'expired' });
  await press('Confirm');
  screen.getByText('Could not sign in');
  screen.getByText('This link or code has expired. Ask for a new one.');
});

test('the history to send is asked for while messages are sent', async () => {
  const setSyncChoice = vi.fn<AppEngine['setSyncChoice']>(async () => {});
  const setSyncHistoryDays = vi.fn<AppEngine['setSyncHistoryDays']>(async () => {});
  // No stored choices, so the list below shows the defaults. The stored 60 days are expected to
  // read as 'Everything'.
  const stored = { syncChoices: async () => ({}), syncHistoryDays: async () => 60 };
  showConfigured(<SyncChoicesScreen />, {}, { ...stored, setSyncChoice, setSyncHistoryDays });
  await act(async () => {});
  // Collects the checked option of every group in page order, so the comparison also catches a
  // group that is missing, moved or checked twice.
  const chosen = () =>
    screen.getAllByRole('radio', { checked: true }).map((option) => option.getAttribute('aria-label'));
  expect(chosen()).toEqual([
    'General: Both',
    'Messages: Both',
    'Message history to send: Everything',
    'Pinned stations: Both',
    'Blocklist: Both',
    'Digipeater coverage: Both',
    'Dashboard numbers: Both',
    'Custom services: Both',
    'Callsign and path: Send',
    'Beacons and saved packets: Send',
    'Radios and connections: Send',
    'This device: Off',
  ]);
  await press('Message history to send: 30 days', 'radio');
  expect(setSyncHistoryDays).toHaveBeenCalledWith(30);
  // Choosing 'Receive' sets both directions explicitly, and with sending off the question about
  // history goes away.
  await press('Messages: Receive', 'radio');
  expect(setSyncChoice).toHaveBeenCalledWith('messages', { send: false, receive: true });
  expect(screen.queryByText('Message history to send')).toBeNull();
});
