/*
 * Renders the Winlink screen over a made-up talk with the bot and checks which buttons work, which
 * hints appear and what leaves on a press. `show` turns short lines into stored messages and hands
 * them to the screen together with a mocked `send` and Winlink service. Single commands are read
 * back from `send`, mails from `startJob` or `sendMail`. No runner is at work here, so a test that
 * needs a job or a new talk sets it itself.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { DEFAULT_CONFIG } from '../../config/app-config';
import { Published } from '../../seam/service';
import { botTalk } from '../../test/bot-talk';
import { showConfigured } from '../../test/configured-station';
import { leaveScreen, place } from '../../test/screen-router';
import { stillDevices } from '../../test/still-devices';
import { press, typeInto } from '../../test/use-screen';
import { defaultBeaconProfile } from '../beacon/beacon-profile';
import { serviceRegistry } from '../services/service-directory';
import { messageJob } from './winlink-job';
import { WinlinkScreen } from './winlink-screen';
import type { WinlinkRun, WinlinkService } from './winlink-service';

const send = vi.fn(async (_to: string, _text: string) => {});
/**
 * The tests share this one object. A test that changes `run` has to put the former value back, or
 * the next one starts with its job.
 */
const service = {
  ...stillDevices.winlink,
  run: new Published<WinlinkRun>({ ...stillDevices.winlink.run.get(), password: 'saved' }),
  rememberOnHello: vi.fn(async () => {}),
  startJob: vi.fn(async () => true),
  sendMail: vi.fn<WinlinkService['sendMail']>(async () => null),
};

const BEGAN = Date.UTC(2027, 0, 1);

beforeEach(() => {
  leaveScreen();
  // Forgets the calls of the test before, which `sent` and the checks for calls that must not
  // happen would otherwise count.
  vi.clearAllMocks();
  // The clock stands ten minutes after the talk began and moves along with real time, so waiting
  // in the test library still works.
  vi.useFakeTimers({ shouldAdvanceTime: true, now: BEGAN + 10 * 60_000 });
  return () => vi.useRealTimers();
});

/**
 * `botTalk` gives times counted from zero; adding `BEGAN` puts them shortly before the faked
 * present. In a talk, ">" marks a line sent by the user.
 */
const talked = (talk: readonly string[]) =>
  botTalk(...talk).map((line) => ({ ...line, own: 'N1CALL-9', createdAt: BEGAN + line.createdAt }));

/** The screen ten minutes after this talk with the bot began. */
async function show(...talk: readonly string[]) {
  const beacons = [{ ...defaultBeaconProfile(DEFAULT_CONFIG), comment: 'On the hill' }];
  const messagesFor = async () => talked(talk);
  const engine = { registry: serviceRegistry([]), messagesFor, send };
  const station = showConfigured(<WinlinkScreen />, { beacons }, engine, { winlink: service });
  // Lets the promise of `messagesFor` settle, so the talk is on the screen before a test looks at
  // it.
  await act(async () => {});
  return station;
}

const button = (name: string) => screen.getByRole('button', { name });
/**
 * A button that is off is told by `aria-disabled`, not by the `disabled` attribute.
 */
const isOff = (name: string) => button(name).getAttribute('aria-disabled') === 'true';
const sent = () => send.mock.calls.map(([, text]) => text);

/**
 * A list with one mail, which has then been read. The first two lines alone give a mailbox with
 * the mail unread.
 */
const MAILBOX = [
  '>L',
  '1) 05/04/2026 18:30:00 Picnic 20 bytes',
  '>R1',
  'Picnic Fm:SMTP:sam@example.com Msg:Bring the tent',
];

test('until the login check is answered, nothing else can be sent', async () => {
  await show('>L', 'Login [425]:');
  expect(isOff('CHECK MAIL')).toBe(true);
  const field = screen.getByLabelText('Password, or the three characters');
  const answer = (value: string) => act(async () => void fireEvent.change(field, { target: { value } }));
  // Four characters can't be the three asked for, so they are taken as a password. The check wants
  // places 4, 2 and 5, and there is no fifth.
  await answer('core');
  screen.getByText(/^Winlink asks for character 5\./);
  expect(isOff('LOG IN')).toBe(true);
  await answer('roe');
  screen.getByText('Taken as the three characters Winlink asked for.');
  await press('LOG IN');
  // Three characters are no whole password, so there is nothing to save after the greeting, and
  // null says so.
  expect(service.rememberOnHello).toHaveBeenLastCalledWith(null);
  // The places of the three characters among the others are left open: at least three of those
  // sent must be r, o or e.
  expect([...sent()[0]!].filter((character) => 'roe'.includes(character)).length).toBeGreaterThanOrEqual(3);
  await answer('correct horse');
  await press('LOG IN');
  expect(service.rememberOnHello).toHaveBeenLastCalledWith('correct horse');
});

test('a mail that begins anew by itself after the login is not to be sent again by hand', async () => {
  await show('>SP sam@example.com Picnic', 'Login [425]:');
  screen.getByText(/Send it again once you are in\.$/);
  const before = service.run.get();
  const job = {
    ...messageJob('SP sam@example.com Picnic', 'sam@example.com', 'Hello', BEGAN),
    status: 'login',
  } as const;
  // With a job waiting at the login, the hint to send the mail again has to go, or the user would
  // send it twice.
  await act(async () => service.run.set({ ...before, job }));
  screen.getByText('Log in above. It starts again once you are in.');
  expect(screen.queryByText(/Send it again/)).toBeNull();
  await act(async () => service.run.set(before));
});

test('what Winlink did not get is not sent again into a mail that is open there', async () => {
  const station = await show();
  const hear = (...talk: readonly string[]) => {
    // Marks the first line, the "L", as failed, which is what makes the screen offer RETRY.
    const messages = talked(talk).map((line, i) => (i === 0 ? { ...line, state: 'failed' as const } : line));
    return station.show({ messagesFor: async () => messages });
  };
  await hear('>L');
  button('RETRY');
  await hear('>L', '>SP sam@example.com Picnic', 'New message to: sam@example.com. Send /EX when complete.');
  // Winlink would now take a repeated "L" as a line of the open mail.
  expect(screen.queryByRole('button', { name: 'RETRY' })).toBeNull();
});

test('mail is deleted by a second press, and soon', async () => {
  await show(...MAILBOX);
  await press('DELETE');
  await act(async () => void vi.advanceTimersByTime(4000));
  // Four seconds after the first press the button is back to DELETE. This press asks anew and
  // sends nothing; the one after it, in time, sends K with the number of the mail.
  await press('DELETE');
  expect(sent()).toEqual([]);
  await press('TAP AGAIN TO DELETE');
  expect(sent()).toEqual(['K1']);
});

test('mail can be read by its number, and is not deleted, while Winlink makes a new list', async () => {
  // The last "L" has no answer yet, so the numbers may be about to change. Reading a wrong mail
  // does no harm, deleting or forwarding one would.
  await show(...MAILBOX.slice(0, 2), '>L');
  expect(isOff('DELETE')).toBe(true);
  expect(isOff('FORWARD')).toBe(true);
  expect(isOff('READ')).toBe(false);
});

test('an answer leaves by the number of its message', async () => {
  await show(...MAILBOX);
  await press('REPLY');
  screen.getByText('Reply to message 1 from sam@example.com');
  await typeInto('Message', 'I will');
  await press('SEND');
  const mail = { address: 'sam@example.com', subject: 'Re: Picnic', body: 'I will' };
  // The reply goes through `startJob`, as a job that refers to the number of the message.
  expect(service.startJob).toHaveBeenCalledWith(
    expect.objectContaining({ kind: 'reply', to: 'sam@example.com' }),
    mail,
  );
});

test('what was begun at a number of the mailbox does not go over to the mail that has it next', async () => {
  const station = await show(...MAILBOX);
  await press('REPLY');
  await typeInto('Message', 'I will');
  await press('FORWARD');
  await press('DELETE');
  // In the new list number 1 is another mail, "Rent" instead of "Picnic".
  const talk = talked([...MAILBOX, '>L', '1) 05/04/2026 19:30:00 Rent 30 bytes']);
  await station.show({ messagesFor: async () => talk });
  expect(screen.queryByText('TAP AGAIN TO DELETE')).toBeNull();
  expect(screen.queryByLabelText('Forward to')).toBeNull();
  await press('SEND');
  expect(service.startJob).not.toHaveBeenCalled();
  const mail = { address: 'sam@example.com', subject: 'Re: Picnic', body: 'I will' };
  // The text survives, but number 1 no longer means the mail it answers. It leaves as a new mail
  // to the address of the sender.
  expect(service.sendMail).toHaveBeenLastCalledWith(mail);
});

test('a message says how it will travel, and stays when it can not', async () => {
  place.params = { to: 'n2call' };
  await show();
  await typeInto('Message', 'Hello');
  // An APRS message holds 67 characters. "SMS n2call " takes 11 and "Hello" 5, which leaves 51.
  screen.getByText('51 characters left');
  await typeInto('Message', 'Hello\nthere');
  screen.getByText(/^Too long for one line/);
  expect(isOff('SEND')).toBe(true);
  await typeInto('Subject', 'Hi');
  // One message each for the command with address and subject, "Hello", "there" and the closing
  // "/EX".
  screen.getByText('Goes as 4 APRS messages');
  // Just the next call answers "busy". The text has to stay in its field for that one, and the
  // second press sends it and empties the field.
  service.sendMail.mockResolvedValueOnce('busy');
  await press('SEND');
  screen.getByText('Winlink is still sending the last message.');
  await press('SEND');
  expect(service.sendMail).toHaveBeenLastCalledWith({ address: 'n2call', subject: 'Hi', body: 'Hello\nthere' });
  expect(screen.getByRole('textbox', { name: 'Message' })).toHaveProperty('value', '');
});

test('the beacon asks Winlink to tell of new mail, and has to be on for that', async () => {
  const station = await show();
  screen.getByText('Your station beacon is off.');
  await station.change({ beaconing: true });
  expect(screen.queryByText('Your station beacon is off.')).toBeNull();
  await act(async () => void fireEvent.click(screen.getByRole('switch', { name: 'Tell me when mail arrives' })));
  // The word is added to the comment the beacon already has, which must not be lost.
  expect(station.config().beacons.map(({ comment }) => comment)).toEqual(['On the hill WINLINK']);
});
