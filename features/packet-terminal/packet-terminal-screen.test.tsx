/*
 * Drives the packet terminal and the call prompt as a user would, against an engine that does
 * nothing by itself. A helper renders the screen with a hand-made packet API that records what it
 * is asked to do and answers dials from a queue. Sessions, calls and radios change only when a
 * test shows the engine a new API, so each step of a connection is staged by hand. The last test
 * needs no screen and checks the merging of recent stations directly.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import type { PacketTerminalApi } from '../../engine/app-engine';
import { EngineContext } from '../../engine/use-engine';
import { defaultChannel } from '../../links/channels/channel';
import { renderScreen } from '../../test/render-screen';
import { leaveScreen, visits } from '../../test/screen-router';
import { stillEngine } from '../../test/still-engine';
import { press, typeInto } from '../../test/use-screen';
import type {
  PacketCall,
  PacketConnectOptions,
  PacketConnectResult,
  PacketSession,
  PacketTranscript,
} from '../packet-sessions/packet-session';
import { PacketCallPrompt } from './packet-call-prompt';
import { PacketTerminalScreen } from './packet-terminal-screen';
import { recentStations } from './recent-stations';

afterEach(leaveScreen);

const CONNECTED = {
  state: 'connected',
  ended: null,
  unacked: 0,
  queued: 0,
  retry: 0,
  retries: 10,
  peerBusy: false,
  acked: 0,
} as const;
const SESSION: PacketSession = {
  id: 1,
  local: 'Q1NOR',
  remote: 'Q2BBS',
  path: ['Q3DIG'],
  channelId: 'vhf',
  since: 1000,
  status: CONNECTED,
  lines: [],
  pending: '',
  chat: false,
  incoming: false,
  gone: false,
};
const CALL: PacketCall = { id: 1, local: 'Q1NOR', remote: 'Q4CAL', path: [], channelId: 'vhf', since: 0 };
/**
 * Holds only the fields this file's tests need, hence the cast.
 */
const TRANSCRIPT = { remote: 'Q2BBS', path: [], radio: 'Old', endedAt: 5000, lines: [] } as unknown as PacketTranscript;
const radio = (id: string, connected = true) => ({ id, connected });

/**
 * Renders the content with the given part of the API and returns the records. Tests push to
 * answers before they dial; change shows a new state afterwards.
 */
function show(shown: Partial<PacketTerminalApi>, content = <PacketTerminalScreen />) {
  const dialled: PacketConnectOptions[] = [];
  const answers: PacketConnectResult[] = [];
  const done: string[] = [];
  const told = (what: string) => async (id: number) => void done.push(`${what} ${id}`);
  const api = (changed: Partial<PacketTerminalApi>): PacketTerminalApi => ({
    sessions: [],
    calls: [],
    radios: [],
    transcripts: [],
    // Answers are used up in order. With none queued the dial fails with 'remote', which the page
    // words as a missing callsign.
    connect: async (to) => {
      dialled.push(to);
      return answers.shift() ?? { problem: 'remote' };
    },
    // Push returns the new length, which is above zero, so this both records the call and resolves
    // to true.
    send: async (id, text) => done.push(`send ${id} ${text}`) > 0,
    disconnect: told('disconnect'),
    close: told('close'),
    // The thread is the same for whichever call is answered, so the test of the prompt lands at
    // Q4CAL even after answering Q5CAL.
    answer: async (id) => (done.push(`answer ${id}`) > 0 ? { threadId: 'packet:Q4CAL' } : null),
    decline: told('decline'),
    deleteTranscript: async () => {},
    ...changed,
  });
  const channels = ['vhf', 'uhf'].map((id) => ({ ...defaultChannel('network'), id, name: `${id} radio` }));
  const { config } = stillEngine().engine.get();
  const engine = stillEngine({ config: { ...config, callsign: 'Q1NOR', channels }, packet: api(shown) });
  renderScreen(<EngineContext value={engine}>{content}</EngineContext>);
  // Changes are laid over what was first shown, not over the previous change: a second call
  // without radios brings back the initial ones.
  const change = (changed: Partial<PacketTerminalApi>) =>
    act(async () => engine.show({ packet: api({ ...shown, ...changed }) }));
  return { dialled, answers, done, change };
}

test('a dial goes out on the chosen radio, says what is wrong, and opens the session that comes of it', async () => {
  const { dialled, answers, done, change } = show({ radios: [radio('vhf'), radio('uhf'), radio('hf', false)] });
  await press('uhf radio', 'radio');
  await typeInto('Connect to', 'q2bbs');
  await press('Add a route');
  await typeInto('Via', 'q3dig');
  await press('Connect');
  // The splice empties the record, so the later check sees the second dial alone.
  expect(dialled.splice(0)).toEqual([{ remote: 'Q2BBS', path: 'Q3DIG', channelId: 'uhf' }]);
  expect(screen.getByRole('alert').textContent).toBe('Enter the callsign to connect to.');
  await typeInto('Connect to', 'Q2BBS-1');
  expect(screen.queryByRole('alert')).toBeNull();

  // The chosen radio is gone, and the page names the one that is left.
  await change({ radios: [radio('vhf')] });
  expect(screen.getByText('On vhf radio')).toBeTruthy();
  answers.push({ id: 7 });
  await press('Connect');
  expect(dialled).toMatchObject([{ channelId: 'vhf' }]);
  const status = { ...CONNECTED, state: 'connecting' } as const;
  await change({ sessions: [{ ...SESSION, id: 7, status }] });
  // Retry 0 of 10 retries reads as try 1 of 11, because the first call is no retry.
  expect(screen.getByText('Calling Q2BBS, try 1 of 11')).toBeTruthy();
  await typeInto('Type a line', ' B');
  await press('Send');
  await press('Disconnect');
  // Two blanks: one separates the id, the other was typed and must reach the station.
  expect(done).toEqual(['send 7  B', 'disconnect 7']);
  // Closed in another window.
  await change({ sessions: [] });
  expect(screen.getByRole('button', { name: 'Connect' })).toBeTruthy();
});

test('without a radio nothing can be dialled, and the page says why', async () => {
  const { dialled } = show({ radios: [radio('vhf', false)] });
  await typeInto('Connect to', 'q2bbs');
  await press('Connect');
  expect(dialled).toEqual([]);
  expect(screen.getByText(/^Connect a radio first/)).toBeTruthy();
  expect(screen.getByText('On, but no radio is connected to listen on.')).toBeTruthy();
});

test.each([
  [{ ...SESSION, remote: 'Q2BBS' }, null],
  [{ ...SESSION, remote: 'Q2BBS', chat: true }, '/thread/packet%3AQ2BBS'],
])('dialling a station that is connected already leads to where it is spoken to: %#', async (session, chat) => {
  const { answers } = show({ radios: [radio('vhf')], sessions: [session] });
  answers.push({ problem: 'busy' });
  // The blank at the end is typed on purpose: the connected Q2BBS must still be found.
  await typeInto('Connect to', 'q2bbs ');
  await press('Connect');
  if (chat) expect(visits).toEqual([{ how: 'push', to: chat }]);
  else expect(screen.getByRole('heading', { name: 'Q2BBS' })).toBeTruthy();
});

test('Escape leaves a session, unless a line has been begun', async () => {
  const { answers } = show({ radios: [radio('vhf')], sessions: [SESSION] });
  answers.push({ id: SESSION.id });
  await typeInto('Connect to', 'q2bbs');
  await press('Connect');
  const pressEscape = () => act(async () => fireEvent.keyDown(screen.getByLabelText('Type a line'), { key: 'Escape' }));
  await typeInto('Type a line', 'B');
  // With text in the field Escape must not leave, or the begun line would be lost. If it did, the
  // next typeInto would find no field.
  await pressEscape();
  await typeInto('Type a line', '');
  await pressEscape();
  expect(screen.getByRole('button', { name: 'Connect' })).toBeTruthy();
});

test('a call is announced over every screen until it is answered, and a closed one leaves room for the next', async () => {
  const next: PacketCall = { ...CALL, id: 2, remote: 'Q5CAL', path: ['Q8DIG', 'Q9DIG'] };
  const { done, change } = show({ calls: [CALL, next] }, <PacketCallPrompt />);
  expect(screen.getByText('Q4CAL is calling')).toBeTruthy();
  // Closing hides Q4CAL without declining it, so the prompt moves on to the next ringing call. Its
  // path is shown in reverse, Q9DIG before Q8DIG.
  fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' });
  expect(screen.getByText('Q5CAL is calling')).toBeTruthy();
  expect(screen.getByText('Packet call on vhf radio, via Q9DIG, Q8DIG')).toBeTruthy();
  await press('Answer');
  expect(done).toEqual(['answer 2']);
  await vi.waitFor(() => expect(visits).toEqual([{ how: 'push', to: '/thread/packet%3AQ4CAL' }]));
  // Q4CAL still rings, but it was closed before and must not come up again.
  await change({ calls: [CALL] });
  expect(screen.queryByRole('dialog', { name: 'Q4CAL is calling' })).toBeNull();
});

test('recent stations stand there once, with the latest way to them', () => {
  // The lower-case peer must fall together with Q2BBS instead of making a second entry.
  const chats = [
    { peer: 'q2bbs', lastActivityAt: 5000 },
    { peer: 'Q6OLD', lastActivityAt: 1 },
  ];
  // A line at 9000 outweighs the session's start at 1000, which puts Q7NEW first.
  const lines = [{ at: 9000, from: 'note', note: 'connected' }] as const;
  const later = { ...SESSION, remote: 'Q7NEW', lines };
  const known = { sessions: [SESSION, later], transcripts: [TRANSCRIPT], chats };
  // Q2BBS is known from a session at 1000 and a transcript at 5000; the later one wins and brings
  // the radio name 'Old'.
  expect(recentStations(known).map(({ remote, at, radio }) => [remote, at, radio])).toEqual([
    ['Q7NEW', 9000, null],
    ['Q2BBS', 5000, 'Old'],
    ['Q6OLD', 1, null],
  ]);
  expect(recentStations({ ...known, limit: 1 })).toMatchObject([
    { remote: 'Q7NEW', path: ['Q3DIG'], channelId: 'vhf' },
  ]);
});
