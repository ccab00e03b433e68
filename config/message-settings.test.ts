import { expect, test } from 'vitest';
import { defaultChannel } from '../links/channels/channel';
import {
  asLongMessageStations,
  asMessageGroups,
  asRetryAttempts,
  asRetrySeconds,
  DEFAULT_MESSAGE_GROUPS,
  describeMessageGroups,
  groupNameProblem,
  groupSendVia,
  groupsForChannel,
  longMessageDecision,
  type MessageRoute,
  retryLadderSeconds,
  routePolicy,
  switchGroup,
} from './message-settings';

const channels = ['radio', 'server'].map((id) => defaultChannel('network', { id }));

test('a stored interval or count becomes the nearest offered one, the smaller of two', () => {
  const seconds = [20, 45, -5, 1000, Number.NaN, Number.POSITIVE_INFINITY, '60'];
  expect(seconds.map((stored) => asRetrySeconds(stored, 30))).toEqual([10, 30, 10, 60, 30, 30, 30]);
  expect([8, 4.5, 100, null].map((stored) => asRetryAttempts(stored, 6))).toEqual([6, 3, 10, 6]);
});

test.each([
  [10, 3, 30],
  [30, 6, 450],
  [60, 10, 2100],
] as const)('every %i s growing, %i copies take %i s', (messageRetrySeconds, messageRetryAttempts, total) =>
  expect(retryLadderSeconds({ messageRetrySeconds, messageRetryAttempts })).toBe(total),
);

test.each<[MessageRoute, string]>([
  ['all', 'all all all all'],
  ['rf', 'rf rf rf rf'],
  ['internet', 'internet-only internet-only internet-only internet-only'],
  ['rf-first', 'rf rf internet-only internet-only'],
  ['internet-first', 'internet-only internet-only rf rf'],
])('the route "%s" sends four copies, two a stage, over: %s', (route, targets) => {
  const sent = [0, 1, 2, 3].map((attempts) =>
    routePolicy({ route, attempts, perStage: 2, hasRf: true, hasInternet: true }),
  );
  expect(sent.join(' ')).toBe(targets);
});

test('a stage whose kind of link is missing takes what there is', () => {
  const question = { route: 'rf-first', perStage: 0, hasRf: false, hasInternet: true } as const;
  expect([0, 1].map((attempts) => routePolicy({ ...question, attempts }))).toEqual(['all', 'internet-only']);
});

test('stored groups: valid names once each, channels that exist, and when one was switched off', () => {
  const stored = [
    { name: ' all ', enabled: true, receiveVia: ['server', 'gone', 'server'], offAt: 5 },
    { name: 'ALL' },
    { name: 'BLN1' },
    { name: 'TENLETTERS' },
    { name: 'CQ', enabled: 'yes', sendVia: 'radio', offAt: 7 },
    'QST',
  ];
  const groups = asMessageGroups(stored, channels);
  expect(groups).toEqual([
    { name: 'ALL', enabled: true, receiveVia: ['server'], sendVia: [], offAt: null },
    { name: 'CQ', enabled: false, receiveVia: [], sendVia: [], offAt: 7 },
  ]);
  expect(asMessageGroups({}, channels)).toBe(DEFAULT_MESSAGE_GROUPS);
  const many = Array.from({ length: 25 }, (_, place) => ({ name: `G${place}` }));
  expect(asMessageGroups(many, channels)).toHaveLength(20);

  expect(groupsForChannel(groups, 'radio', true)).toEqual([]);
  expect(groupsForChannel(groups, 'server', true)).toEqual(['ALL']);
  expect(groupsForChannel(groups, 'server', false)).toEqual([]);
  expect(groupSendVia(groups, { call: 'CQ', ssid: 0 }, true)).toEqual([]);
  expect(groupSendVia(groups, { call: 'CQ', ssid: 1 }, true)).toBeNull();
  expect(switchGroup(groups[1]!, false, 9)).toBe(groups[1]);
  expect(switchGroup(groups[0]!, false, 9).offAt).toBe(9);
  expect(describeMessageGroups(groups, false)).toBe(
    'ALL on (receive 1 named, send every channel), CQ off (flag off: none heard)',
  );
});

test.each([
  ['ten letters', 'shape'],
  ['bln5', 'bulletin'],
  [' n0call ', 'own'],
  ['cq', 'exists'],
  ['HOTG', null],
])('the group name "%s": %s', (name, problem) =>
  expect(groupNameProblem(name, DEFAULT_MESSAGE_GROUPS, 'n0call-9')).toBe(problem),
);

test('what the user decided for a station holds before the mode', () => {
  const stations = asLongMessageStations({ ' n0call-1 ': 'off', N0CALL: 'on', N1XYZ: 'yes', '': 'on' });
  expect(stations).toEqual({ 'N0CALL-1': 'off', N0CALL: 'on' });
  const reasonFor = (callsign: string, mode: 'off' | 'auto' | 'always', sendsLong = false) =>
    longMessageDecision({ mode, stations, callsign, sendsLong });
  expect(reasonFor('n0call-1', 'always')).toEqual({ long: false, reason: 'station-off' });
  expect(reasonFor('N0CALL', 'off')).toEqual({ long: true, reason: 'station-on' });
  expect(reasonFor('N1XYZ', 'auto')).toEqual({ long: false, reason: 'not-heard' });
  expect(reasonFor('N1XYZ', 'auto', true)).toEqual({ long: true, reason: 'heard' });
  expect(reasonFor('N1XYZ', 'always')).toEqual({ long: true, reason: 'always' });
});
