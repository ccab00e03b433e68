/*
 * Checks how a conversation with the bot turns into a list of hosts, and how the last request for
 * that list is judged. In botTalk a leading '>' marks a line the station sent, and the lines are a
 * minute apart, starting at minute 0. The helper listed sets the clock one minute after the last
 * line unless a test gives its own.
 */
import { expect, test } from 'vitest';
import { unitsFor } from '../../../foundation/locale/format-measure';
import type { Station } from '../../../storage';
import { botTalk } from '../../../test/bot-talk';
import { extractHostList, hostListStatus } from './host-list';

const MINUTE = 60_000;
const units = unitsFor('metric');

function listed(talk: ReturnType<typeof botTalk>, facts: Partial<Parameters<typeof extractHostList>[1]> = {}) {
  return extractHostList(talk, { now: talk.length * MINUTE, stations: [], ownCall: 'N0CALL', units, ...facts });
}

function calls(...lines: readonly string[]): readonly string[] {
  return listed(botTalk(...lines)).hosts.map(({ callsign }) => callsign);
}

test('the pages of one list belong together', () => {
  const { hosts, unlisted } = listed(
    botTalk('>CQ!', 'CQ! 1/2 5 N1CALL FN42 30 N2CALL _ _', 'CQ! 2/2 5 N3CALL fm19ab 12'),
  );
  expect(unlisted).toBe(2);
  // N3CALL was given 12 minutes at minute 2 and the clock stands at 3, so 11 are left; for N1CALL
  // it is 1 + 30 - 3 = 28.
  expect(hosts.map(({ callsign, grid, minutesLeft }) => [callsign, grid, minutesLeft])).toEqual([
    ['N3CALL', 'FM19AB', 11],
    ['N1CALL', 'FN42', 28],
    ['N2CALL', null, null],
  ]);
  // The request between the pages makes page 2 open a new list, which clears N1CALL. A page number
  // that was already seen does the same in the next case.
  expect(calls('CQ! 1/2 3 N1CALL _ _', '>CQ!', 'CQ! 2/2 3 N2CALL _ _')).toEqual(['N2CALL']);
  expect(calls('CQ! 1/2 3 N1CALL _ _', 'CQ! 1/2 3 N2CALL _ _')).toEqual(['N2CALL']);
});

// QRT removes the exact callsign alone, so N2CALL outlives N2CALL-7, while "isn't on the air"
// removes the station whatever its SSID.
test.each([
  [
    ['N1CALL, N2CALL; N3CALL', 'N2CALL-7 QRT', 'N1CALL is finished'],
    ['N2CALL', 'N3CALL'],
  ],
  [['N1CALL-7 is on the air', "N1CALL isn't on the air"], []],
  [['N1CALL QRV', 'N2CALL is on the air until 5, then QRT', "N1CALL isn't hosting"], ['N2CALL']],
  [['N1CALL is on the air from the hill', 'no beacon received. send @N1CALL'], ['N1CALL']],
  [['New host: N1CALL - Springfield', 'No ops on the air.'], []],
  [['N0CALL-9 QRV', 'Hosting N4CALL by the lake'], ['N4CALL']],
])('%j leaves %j', (lines, left) => expect(calls(...lines)).toEqual(left));

test('hosts that were heard come first, and nobody stays longer than ninety minutes', () => {
  const near = { callsign: 'N1CALL', latitude: 42, longitude: -71 } as Station;
  const talk = botTalk('N1CALL QRV', 'N2CALL QRV from the park');
  const home = { latitude: 41, longitude: -71 };
  const { hosts } = listed(talk, { now: 90 * MINUTE, stations: [near], home });
  expect(hosts.map(({ callsign, range }) => [callsign, range])).toEqual([
    ['N1CALL', '111.2 km N'],
    ['N2CALL', null],
  ]);
  expect(listed(talk, { now: 90 * MINUTE + 1 }).hosts).toHaveLength(1);
  // A station that hasn't got a callsign yet leaves nobody out.
  expect(listed(talk, { ownCall: '' }).hosts).toHaveLength(2);
});

// A reply from before the request doesn't count. A recognised answer gives the time even when
// other text follows it; without one, the newest text is reported.
test.each([
  [[], 0, { kind: 'never-asked' }],
  [['N1CALL QRV', '>CQ'], 1, { kind: 'waiting', askedAt: MINUTE }],
  [['>CQ!', 'CQ! 1/1 0', 'Welcome!'], 0, { kind: 'none-on-air', at: MINUTE }],
  [['>CQ!', 'N1CALL QRV'], 1, { kind: 'listed', at: MINUTE }],
  [['>CQ!', 'Welcome!', 'Hello'], 0, { kind: 'unrecognised', at: 2 * MINUTE, text: 'Hello' }],
])('%j with %i hosts', (lines, hostCount, status) =>
  expect(hostListStatus(botTalk(...lines), { hostCount })).toEqual(status),
);
