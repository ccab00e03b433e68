/*
 * Drives the screens for rooms, groups and the weekly reminder against a configured test station,
 * and checks what they show and what they hand to the engine. Stored messages are given out by
 * thread, so a test decides which conversation holds an answer. The check-in hook has no screen
 * here and is read through a small component that prints its result.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { Text } from 'react-native';
import { beforeEach, expect, test, vi } from 'vitest';
import type { AppEngine } from '../../engine/app-engine';
import { notificationAccess } from '../../engine/notifications/access';
import { GROUP_SERVER_THREAD } from '../../messaging/groups/group-names';
import type { Message } from '../../storage';
import { showConfigured } from '../../test/configured-station';
import { place, visits } from '../../test/screen-router';
import { storedMessage } from '../../test/stored-message';
import { press } from '../../test/use-screen';
import { repliesSince } from './check-ins/check-in';
import { type SentCheckIn, useCheckInProgress } from './check-ins/use-check-in';
import { GroupsScreen } from './groups/groups-screen';
import { AprsThursdaySettingsScreen } from './reminders/thursday-settings-screen';
import { NetScreen } from './room/room-screen';

/**
 * Shared by the tests that send. Clearing it before each one keeps the call counts apart, while
 * its resolving implementation stays.
 */
const send = vi.fn<AppEngine['send']>(async () => {});
// The void matters: mockClear returns the mock, and Vitest would call a function returned from
// beforeEach as a cleanup.
beforeEach(() => void send.mockClear());

const type = (name: string, text: string) =>
  fireEvent.change(screen.getByRole('textbox', { name }), { target: { value: text } });
/**
 * Only the group server's thread holds the given messages; each other thread, the room's own
 * included, reads as empty.
 */
const answering =
  (service: readonly Message[]): AppEngine['messagesFor'] =>
  async (thread) =>
    thread === GROUP_SERVER_THREAD ? service : [];

/**
 * The empty act at the end lets the promised messages arrive and be drawn before a test looks at
 * the screen.
 */
async function openRoom(service: readonly Message[] = []) {
  place.params = { group: 'hikers' };
  showConfigured(<NetScreen />, {}, { send, messagesFor: answering(service) });
  await act(async () => {});
}

// A post is trimmed and gets its prefix, and the box is emptied only once the sending succeeds.
// "CQ HIKERS " takes 10 characters, so 58 more make 68, one over the 67 that fit. The final count
// of 2 is the first post and the rejected one: the long one was not sent.
test('whoever is not in a group checks in with a post', async () => {
  await openRoom();
  screen.getByText('Not checked in yet');
  await press('Check in…');
  const box = screen.getByRole<HTMLTextAreaElement>('textbox');
  expect(box.value).toBe('Checking in via Quilvane');
  type('Post to #HIKERS', ' On the ridge ');
  await press('Send');
  expect(send).toHaveBeenCalledWith('ANSRVR', 'CQ HIKERS On the ridge');
  expect(box.value).toBe('');
  send.mockRejectedValueOnce(new Error('the station is gone'));
  type('Post to #HIKERS', 'Still there?');
  await press('Send');
  expect(box.value).toBe('Still there?');
  type('Post to #HIKERS', 'x'.repeat(58));
  screen.getByText('1 over');
  await press('Send');
  expect(send).toHaveBeenCalledTimes(2);
});

test('a member stays, and leaves when asked twice', async () => {
  // Joined one second ago, so of twelve hours 11h 59m are left in whole minutes.
  const joined = { own: 'N1CALL-9', direction: 'out', text: 'J HIKERS', state: 'acked' } as const;
  await openRoom([storedMessage({ ...joined, createdAt: Date.now() - 1000 })]);
  screen.getByText(/^Checked in · 11h 59m left/);
  await press('Renew');
  expect(send).toHaveBeenLastCalledWith('ANSRVR', 'K HIKERS', { requestAck: true });
  // The first press only asks: the one call counted so far is the renewal. The message that leaves
  // the group goes out after the confirmation.
  await press('Leave');
  expect(send).toHaveBeenCalledTimes(1);
  await act(async () => fireEvent.click(screen.getByText('Leave the net')));
  await vi.waitFor(() => expect(send).toHaveBeenLastCalledWith('ANSRVR', 'U HIKERS', { requestAck: false }));
});

test('groups are asked for one at a time, and joined by name', async () => {
  // Holds the first sending open until the test calls it. Meanwhile a press on Fetch must add
  // nothing, hence just 'L' in the first list of calls.
  let arrive = () => {};
  send.mockImplementationOnce(() => new Promise((sent) => (arrive = sent)));
  const joinNet = vi.fn(async () => {});
  showConfigured(<GroupsScreen />, {}, { send, joinNet, messagesFor: answering([]) });
  await press('Check');
  await press('Fetch');
  expect(send.mock.calls.map(([, text]) => text)).toEqual(['L']);
  await act(async () => arrive());
  await press('Fetch');
  expect(send.mock.calls.map(([, text]) => text)).toEqual(['L', 'D']);

  // One letter is too short for a name and brings up the hint. The next name passes despite its
  // spaces and small letters, and is joined as SCOUTS.
  type('Join by name', 'H');
  screen.getByText(/^Letters and numbers only/);
  type('Join by name', ' scouts ');
  await press('Join');
  expect(joinNet).toHaveBeenCalledWith('SCOUTS');
  expect(visits).toEqual([{ how: 'push', to: { pathname: '/net/[group]', params: { group: 'SCOUTS' } } }]);
});

test('a group that only another callsign of the operator is in can still be joined', async () => {
  // Told to N1CALL-9 in answer to its request, while the join below belongs to N1CALL. Were the
  // two taken for one station, the press would not ask about joining.
  const told = { direction: 'in', text: 'HIKERS(4) <Trail talk>', createdAt: 3 } as const;
  const messagesFor = answering([
    storedMessage({ own: 'N1CALL', direction: 'out', text: 'J HIKERS', createdAt: 1 }),
    storedMessage({ own: 'N1CALL-9', direction: 'out', text: 'D', createdAt: 2 }),
    storedMessage({ own: 'N1CALL-9', ...told }),
  ]);
  showConfigured(<GroupsScreen />, {}, { messagesFor });
  await act(async () => {});
  await press(/HIKERS/);
  screen.getByText('Join HIKERS?');
});

/**
 * Prints the delivery state and then the replies since the check-in, so that one text shows both.
 */
function Progress({ sent }: { readonly sent: SentCheckIn }) {
  const { delivery, messages } = useCheckInProgress(sent);
  return <Text>{[delivery, ...repliesSince(messages, sent.at).map(({ text }) => text)].join(', ')}</Text>;
}

test('a check-in is followed to the conversation with its station, which all SSIDs share', async () => {
  const at = Date.now();
  const sent = { to: 'HARBOR-5', text: 'IN at the pier', at, group: null };
  const checkIn = storedMessage({ direction: 'out', peer: sent.to, text: sent.text, state: 'acked', createdAt: at });
  // The check-in went to HARBOR-5, but its thread is filed without the SSID; looked up under the
  // full callsign it would not be found.
  const messagesFor = async (thread: string) => (thread === 'direct:HARBOR' ? [checkIn] : []);
  showConfigured(<Progress sent={sent} />, {}, { messagesFor });
  await screen.findByText('delivered');
});

test('a check-in to a group without a room is followed to its conversation, where only its server answers', async () => {
  const at = Date.now();
  const sent = { to: 'CQSRVR', text: 'CQ OLDNET Hello', at, group: null };
  const posted = { threadId: 'net:OLDNET', createdAt: at };
  // The post is stored without its "CQ OLDNET" prefix in the group's thread, and the server
  // answers in a thread of its own. N2CALL's message is there to be ignored: the expected text has
  // "3 sent" but no "Good evening".
  const talk = [
    storedMessage({ ...posted, direction: 'out', peer: 'CQSRVR', text: 'Hello', state: 'acked' }),
    storedMessage({ ...posted, direction: 'in', peer: 'N2CALL', text: 'Good evening' }),
    storedMessage({ threadId: 'service:CQSRVR', direction: 'in', peer: 'CQSRVR', text: '3 sent', createdAt: at }),
  ];
  const messagesFor = async (thread: string) => talk.filter(({ threadId }) => threadId === thread);
  showConfigured(<Progress sent={sent} />, {}, { messagesFor });
  await screen.findByText('delivered, 3 sent');
});

test('without permission to notify, the weekly reminder stays off', async () => {
  vi.spyOn(notificationAccess, 'remindersAvailable').mockReturnValue(true);
  // Refused at first, so the first flip must leave the setting off; the same flip turns it on once
  // permission is given.
  const permit = vi.spyOn(notificationAccess, 'requestNotificationPermission').mockResolvedValue(false);
  const station = showConfigured(<AprsThursdaySettingsScreen />, {});
  const flip = () => act(async () => fireEvent.click(screen.getByRole('switch')));
  await flip();
  expect(station.config().netReminder).toBe(false);
  permit.mockResolvedValue(true);
  await flip();
  expect(station.config().netReminder).toBe(true);
  screen.getByText(/^Next reminder .* 19:00$/);
});
