/*
 * Checks which conversations the list shows, what it calls them, how typed text narrows them, and
 * over which path a station was heard. One fixed set of threads serves several tests, and each
 * test changes only the facts it is about. Rows are compared by name, with a mark on groups that
 * are switched off.
 */
import { expect, test } from 'vitest';
import { setLanguage } from '../../../foundation/locale/language';
import { parseThreadId, type Thread, type ThreadKind } from '../../../storage';
import type { ServiceManifest } from '../../services/manifest';
import { type ListFacts, listThreads, provenanceByPeer } from './listed-threads';

function thread(id: string, changes: Partial<Thread> = {}): Thread {
  return {
    ...parseThreadId(id)!,
    id,
    displayName: null,
    lastActivityAt: 0,
    lastMessageText: 'hello',
    unreadCount: 0,
    muted: false,
    archivedAt: null,
    lastMessageDirection: 'in',
    lastMessageState: null,
    lastMessageSentVia: null,
    ...changes,
  };
}

/**
 * Only the fields that these tests need, hence the cast below. The HOTG in the command ties the
 * service to `net:HOTG`, which is then listed as '#APRSThursday' although its own display name is
 * 'HOTG'.
 */
const THURSDAY = { id: 'thursday', name: '#APRSThursday', commands: [{ template: 'CQ HOTG {message}' }] };
/**
 * Has no 'service', so `service:WXBOT` is missing from the expected lists.
 */
const KINDS: readonly ThreadKind[] = ['direct', 'group', 'bulletin', 'net', 'app'];

function listed(threads: readonly Thread[], facts: Partial<ListFacts> = {}): readonly string[] {
  const rows = listThreads(threads, {
    kinds: new Set(KINDS),
    filter: '',
    groups: new Set(['CLUB']),
    leftNets: new Set(),
    fileOnly: new Set(),
    services: [THURSDAY as unknown as ServiceManifest],
    provenance: new Map(),
    selection: { threadId: null, net: null },
    now: 0,
    ...facts,
  });
  return rows.map(({ name, groupOff }) => (groupOff ? `${name} (off)` : name));
}

/**
 * The groups cover three cases: CLUB is on and shows even without a message, QST is off but holds
 * one, and ALL is off and empty, so it is hidden. The general board is muted, which hides it as
 * long as other kinds are shown too.
 */
const THREADS = [
  thread('direct:N0CALL'),
  thread('group:CLUB', { lastMessageText: null }),
  thread('group:QST'),
  thread('group:ALL', { lastMessageText: null }),
  thread('bulletin:general', { muted: true }),
  thread('bulletin:WX'),
  thread('net:HOTG', { displayName: 'HOTG' }),
  thread('net:HIKERS'),
  thread('app:support'),
  thread('service:WXBOT'),
];

test('the list shows the chosen kinds, and of groups that are off only those that hold something', () => {
  expect(listed(THREADS)).toEqual([
    'N0CALL',
    'CLUB',
    'QST (off)',
    'Bulletins: WX',
    '#APRSThursday',
    '#HIKERS',
    'Quilvane Support',
  ]);
});

test('a muted board shows when bulletins are asked for alone', () => {
  expect(listed(THREADS, { kinds: new Set(['bulletin']) })).toEqual(['Bulletins', 'Bulletins: WX']);
});

test('boards are called in the language of the app, also those that are stored under their English names', () => {
  const boards = [thread('bulletin:general', { displayName: 'Bulletins' }), thread('bulletin:WX')];
  setLanguage('es');
  expect(listed(boards)).toEqual(['Boletines', 'Boletines: WX']);
  // The language is shared state and not a fact passed to the list, so it is set back for the
  // tests that follow.
  setLanguage('en');
});

// Case and outer spaces don't matter. 'hell' is in no name but in the message 'hello', so it finds
// every listed row except CLUB, which has no message.
test.each([
  [' n0ca ', ['N0CALL']],
  ['thursday', ['#APRSThursday']],
  ['SUPPORT', ['Quilvane Support']],
  ['hell', listed(THREADS).filter((name) => name !== 'CLUB')],
])('typing "%s" above the list finds names and words', (filter, names) => {
  expect(listed(THREADS, { filter })).toEqual(names);
});

test('a conversation with a whole station was heard as any of its SSIDs was', () => {
  const heard = [
    { callsign: 'N0CALL-7', heardRF: true, heardInternet: false },
    { callsign: 'N0CALL-9', heardRF: false, heardInternet: true },
    { callsign: 'N0CALLX', heardRF: true, heardInternet: false },
  ];
  // Grouped, N0CALL takes in -7 on radio and -9 on the internet, and radio wins. N0CALL-9 names
  // one SSID and keeps its own path. Ungrouped, nobody was heard as plain N0CALL, so it gets no
  // entry. The result holds only the peers asked for, so neither N0CALL-7 nor N0CALLX appears.
  const peers = new Set(['N0CALL', 'N0CALL-9']);
  expect([...provenanceByPeer(heard, peers, true)]).toEqual([
    ['N0CALL', 'rf'],
    ['N0CALL-9', 'internet'],
  ]);
  expect([...provenanceByPeer(heard, peers, false)]).toEqual([['N0CALL-9', 'internet']]);
});
