/*
 * Renders the packet log, the inspector and the filter bar against an engine that answers only as
 * each test lays down. `logged` makes the stored packets, `show` puts a screen on that engine, and
 * `pass` moves the fake clock so that waiting reads and timers get their turn. Route parameters go
 * into `place` before rendering, and `visits` tells afterwards where the screen wanted to go.
 */
import { cleanup, fireEvent, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { parseLine } from '../../core';
import type { AppEngine } from '../../engine/app-engine';
import { EngineContext } from '../../engine/use-engine';
import { DEFAULT_VIEW_FILTER } from '../../engine/view-filter';
import { Published } from '../../seam/service';
import { ConnectionLost } from '../../seam/socket-end';
import type { PacketCopy, StoredPacket } from '../../storage';
import { renderScreen } from '../../test/render-screen';
import { leaveScreen, place, visits } from '../../test/screen-router';
import { stillEngine } from '../../test/still-engine';
import { pass } from '../../test/use-screen';
import { setAnimations } from '../../ui/motion';
import { PacketInspectorScreen } from '../packet-inspector/packet-inspector-screen';
import { FilterBar } from './filter-bar';
import { PacketLogStacked } from './packets-screen';

// Without a layout the real list finds room for no row.
vi.mock('../../native/long-list', () => import('../../test/whole-list'));

// The fake clock has to be in place before `logged` is called, which dates packets back from
// `Date.now()`.
beforeEach(() => {
  setAnimations(false);
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  leaveScreen();
});

/**
 * The id also sets the age: packet 900 is 100 seconds old, packet 5 is 995. The `path` is fixed,
 * whatever the raw line says, so a test that depends on it must pass its own in `change`.
 */
function logged(id: number, raw: string, change: Partial<StoredPacket> = {}): StoredPacket {
  const packet = parseLine(raw)!;
  // Cuts at the first separators: `N2CALL>APRS,WIDE1-1:>Hello` gives `N2CALL` and `APRS`.
  const [source = '', destination = ''] = raw.split(/[>,:]/);
  return {
    id,
    raw,
    source,
    destination,
    receivedAt: Date.now() - 1000 * (1000 - id),
    path: 'WIDE1-1',
    type: packet.type,
    dataTypeId: packet.dataTypeId,
    transportId: 'old-tnc',
    isLocalRF: true,
    onInternet: false,
    digipeated: false,
    qConstruct: null,
    igate: null,
    forwardedBy: null,
    errors: [],
    sentByUs: false,
    handled: [],
    ...change,
  };
}

/**
 * What a test passes in `engine` wins over the empty list of gaps. The returned promise must be
 * awaited, or the first answers aren't on the screen yet.
 */
function show(content: ReactNode, engine: Partial<AppEngine>) {
  renderScreen(
    <EngineContext value={stillEngine({ listReceptionGaps: async () => [], ...engine })}>{content}</EngineContext>,
  );
  return pass(0);
}

test('a packet from before the window is shown among its neighbours; one that was pruned is told so', async () => {
  // About 104 days old, so the list of the newest packets doesn't hold it.
  const old = logged(3, 'N2CALL>APRS,WIDE1-1:>the old one', { receivedAt: Date.now() - 9_000_000_000 });
  const recent = logged(900, 'N3CALL>APRS,WIDE1-1:>the recent one');
  Object.assign(place.params, { highlight: '3', highlightAt: '1' });
  const engine: Partial<AppEngine> = {
    packetFor: async (id) => (id === 3 ? old : null),
    // Without `until` it answers as the live list, with the old packet's own time as the stretch
    // around it. Any other question finds nothing, so the old packet shows only if the screen asks
    // from exactly that time.
    listPackets: async ({ until } = {}) => (until === undefined ? [recent] : until === old.receivedAt ? [old] : []),
  };
  await show(<PacketLogStacked />, engine);
  await pass(100);
  expect(screen.getByText(/^VIEWING AROUND/)).toBeTruthy();
  expect(screen.getByText(/the old one/)).toBeTruthy();
  // Pressing the banner leaves the old stretch and returns to the newest packets.
  fireEvent.click(screen.getByText(/^VIEWING AROUND/));
  await pass(100);
  expect(screen.getByText(/the recent one/)).toBeTruthy();

  // The first screen has to be gone before the second jump, or its texts would still be found.
  // Packet 7 is one for which `packetFor` answers null.
  cleanup();
  leaveScreen();
  Object.assign(place.params, { highlight: '7', highlightAt: '2' });
  await show(<PacketLogStacked />, engine);
  await pass(100);
  expect(screen.getByRole('button', { name: /^That packet is no longer in the log/ })).toBeTruthy();
});

test('a packet that has grown too old for the filter leaves the list, also when nothing else is heard', async () => {
  const heard = logged(900, 'N3CALL>APRS,WIDE1-1:>on the hill');
  // Respects `since` as the log would, so the packet goes only when the screen asks again with a
  // later cutoff.
  const listPackets: AppEngine['listPackets'] = async ({ since = 0 } = {}) =>
    heard.receivedAt >= since ? [heard] : [];
  await show(<PacketLogStacked />, { viewFilter: { ...DEFAULT_VIEW_FILTER, maxAgeMin: 15 }, listPackets });
  await pass(100);
  screen.getByText(/on the hill/);
  // The packet was 100 seconds old at the start and is now 17 minutes and 40 seconds, past the 15
  // that the filter allows.
  await pass(16 * 60_000);
  expect(screen.queryByText(/on the hill/)).toBeNull();
});

test('a window that nobody sees leaves the log alone, and catches up once it is looked at', async () => {
  const heard = logged(900, 'N3CALL>APRS,WIDE1-1:>on the hill');
  const listPackets = vi.fn<AppEngine['listPackets']>(async ({ since = 0 } = {}) =>
    heard.receivedAt >= since ? [heard] : [],
  );
  const visibility = vi.spyOn(document, 'visibilityState', 'get');
  // The getter alone tells nobody that something changed, so the event is sent by hand after it.
  const turn = (state: DocumentVisibilityState) => {
    visibility.mockReturnValue(state);
    fireEvent(document, new Event('visibilitychange'));
  };
  await show(<PacketLogStacked />, { viewFilter: { ...DEFAULT_VIEW_FILTER, maxAgeMin: 15 }, listPackets });
  await pass(100);
  turn('hidden');
  // Forgets the reads made while the window was visible, so that the next expectation counts only
  // those made while hidden.
  listPackets.mockClear();
  await pass(16 * 60_000);
  expect(listPackets).not.toHaveBeenCalled();
  turn('visible');
  await pass(100);
  // The packet outgrew the filter while nobody looked; one read after the return is enough to drop
  // it.
  expect(screen.queryByText(/on the hill/)).toBeNull();
  visibility.mockRestore();
});

test('a packet is told field by field, with the ways that it came by, and leads to its neighbours', async () => {
  const packet = logged(5, 'N2CALL>APRS,WIDE1-1::N1CALL-9 :Hello{12', { errors: ['odd end'] });
  // The same packet 1.2 seconds later over another transport, which gives the line "Heard once
  // more".
  const copy = { id: 1, packetId: 5, receivedAt: packet.receivedAt + 1200, transportId: 'aprs-is', path: '' };
  place.params.id = '5';
  await show(<PacketInspectorScreen />, {
    packetFor: async () => packet,
    copiesOf: async () => [copy as PacketCopy],
    adjacentPackets: async () => ({ older: 4, newer: null }),
    // Builds the id from its arguments, so the visited address shows what the screen passed on.
    threadIdForPacket: async ({ peer, wireId }) => `${peer}/${wireId}`,
    lookupDevice: () => null,
  });
  await pass(0);
  // The 39 bytes are the whole raw line: 20 up to the first colon, 11 for the addressee field with
  // its colons, 8 for `Hello{12`.
  for (const text of [
    'Hello',
    'you · old-tnc',
    'Heard once more',
    'Partially decoded',
    '· odd end',
    'Hex · 39 bytes',
  ]) {
    expect(screen.getByText(text), text).toBeTruthy();
  }
  expect(screen.getByLabelText(/Next packet from N2CALL/).getAttribute('aria-disabled')).toBe('true');
  fireEvent.click(screen.getByLabelText(/Previous packet from N2CALL/));
  fireEvent.click(screen.getByLabelText('Open the conversation this message belongs to'));
  // A neighbour replaces the open packet, so stepping along doesn't pile up history, while the
  // conversation goes on top. The slash inside the thread id is encoded to keep it one part of the
  // address.
  expect(visits.map(({ how, to }) => [how, to])).toEqual([
    ['replace', '/packet/4'],
    ['push', '/thread/N2CALL%2Fnull'],
  ]);
});

test('from the newest packet of a station one can go on to the next as soon as it is heard', async () => {
  const [packet, next] = [5, 6].map((id) => logged(id, 'N2CALL>APRS:>Hello'));
  const heard = new Published({ packets: [packet!], packetsLastTenMinutes: 1 });
  // The answer changes only with what has been heard, so the screen must ask again when `packets`
  // is published; the answer it got on opening stays at null.
  const adjacentPackets = async () => ({ older: 4, newer: heard.get().packets.length > 1 ? 6 : null });
  place.params.id = '5';
  const engine = stillEngine({ adjacentPackets, copiesOf: async () => [] });
  renderScreen(
    <EngineContext value={{ ...engine, packets: heard }}>
      <PacketInspectorScreen />
    </EngineContext>,
  );
  await pass(0);
  const isOff = () => screen.getByLabelText(/Next packet from N2CALL/).getAttribute('aria-disabled');
  expect(isOff()).toBe('true');
  heard.set({ packets: [next!, packet!], packetsLastTenMinutes: 2 });
  await pass(0);
  // The attribute is absent, not `false`, once there is a newer packet.
  expect(isOff()).toBeNull();
});

test('a packet that was opened while the window had lost its station shows once it has it again', async () => {
  place.params.id = '5';
  // A lost connection says nothing about the packet, so the screen must go on waiting instead of
  // reporting it as gone.
  const engine = stillEngine({ packetFor: () => Promise.reject(new ConnectionLost()) });
  renderScreen(
    <EngineContext value={engine}>
      <PacketInspectorScreen />
    </EngineContext>,
  );
  await pass(0);
  screen.getByText('Loading…');
  // The engine now has an answer, and the screen has to ask again by itself: nothing is pressed or
  // reopened here.
  engine.show({ packetFor: async () => logged(5, 'N2CALL>APRS,WIDE1-1:>Hello'), copiesOf: async () => [] });
  await pass(0);
  screen.getByText('Hello');
});

test('the filter can be opened from everything to one kind, and cleared to what a new station shows', async () => {
  const filters: unknown[] = [];
  // Only notes the filter and never applies it. Each chip therefore starts from the default again,
  // which is why the `fixed` filter below doesn't carry the 1440 minutes of 24H.
  const setViewFilter = async (filter: unknown) => void filters.push(filter);
  await show(<FilterBar />, { viewFilter: DEFAULT_VIEW_FILTER, setViewFilter });
  fireEvent.click(screen.getByLabelText('Filter, 3H'));
  await pass(100);
  for (const chip of ['24H', 'FIXED', 'CLEAR']) fireEvent.click(screen.getByText(chip));
  expect(filters).toEqual([
    { ...DEFAULT_VIEW_FILTER, maxAgeMin: 1440 },
    { ...DEFAULT_VIEW_FILTER, kinds: ['fixed'] },
    DEFAULT_VIEW_FILTER,
  ]);
});
