/*
 * Tests the status drawn from scripted bot talks, and the rules for which beacons and heard
 * packets count as a position. The talks place their first line at minute 0 and the next ones a
 * minute apart, so the expected times follow from the order of the lines.
 */
import { expect, test } from 'vitest';
import { botTalk } from '../../../test/bot-talk';
import { hostBeaconState, positionBeaconProblem, positionProof } from '../bot/position-proof';
import { deriveChase, describeChase } from './chase-state';

const MINUTE = 60_000;
const ASKED = 'Send a position report within 10 min';

// The request comes at minute 1 and gives 10 minutes plus 2 of grace, so minute 13 is the last
// moment before the lapse. News after a refusal revives the chase, and a refusal from before the
// call is ignored.
test.each([
  [['>@N2CALL'], 1, 'idle'],
  [['>@N1CALL'], 1, 'called'],
  [['>@N1CALL', ASKED], 13, 'position-needed'],
  [['>@N1CALL', ASKED], 13.1, 'lapsed'],
  [['>@N1CALL', ASKED, 'Already chasing N1CALL'], 20, 'pending-host'],
  [['>@N1CALL', 'DE N1CALL-7 QSL 73'], 2, 'worked'],
  [['>@N1CALL', 'now chasing N1CALL', "N1CALL isn't on the air"], 3, 'refused'],
  [['>@N1CALL', "N1CALL isn't on the air", ASKED], 4, 'position-needed'],
  [["N1CALL isn't on the air", '>@N1CALL'], 2, 'called'],
])('%j after %d minutes: %s', (lines, minutes, status) =>
  expect(deriveChase(botTalk(...lines), { hostCallsign: 'n1call', now: minutes * MINUTE }).status).toBe(status),
);

test('a call belongs to the op that was on the air then', () => {
  const talk = botTalk('>@N1CALL', 'DE N1CALL FN42 QSL 73');
  // The op starts 1 ms after the call, so the QSL at minute 1 counts as an earlier contact.
  const before = deriveChase(talk, { hostCallsign: 'N1CALL', now: 3 * MINUTE, opStartedAt: 1 });
  expect([before.status, before.previous]).toEqual(['idle', { workedAt: MINUTE, opUrl: null }]);
  expect(describeChase(before)).toBe('Worked in an earlier op');
  // One millisecond over 120 minutes is enough to end the chase.
  expect(deriveChase(talk, { hostCallsign: 'N1CALL', now: 120 * MINUTE + 1 }).status).toBe('idle');
});

test('only a beacon under the very callsign counts', () => {
  const beacon = (callsign: string, kind: 'position' | 'object' = 'position') => ({ enabled: true, kind, callsign });
  const problem = (...beacons: readonly ReturnType<typeof beacon>[]) => positionBeaconProblem(beacons, 'N0CALL-7');
  // The beacon with a blank callsign is what satisfies the check; the N0CALL-9 one alone fails in
  // the next line.
  expect(problem(beacon('N0CALL-9'), beacon(' '))).toBeNull();
  expect(problem(beacon('N0CALL-9'))).toEqual({ kind: 'wrong-callsign', willSendAs: 'N0CALL-9' });
  expect(problem(beacon('', 'object'))).toEqual({ kind: 'no-position-beacon' });
});

test('a position is proven once somebody else has heard it', () => {
  // The base packet is our own and not digipeated, so it proves nothing until one of the two
  // changes.
  const packet = { receivedAt: 5, type: 'position', source: 'N0CALL-7', sentByUs: true, digipeated: false } as const;
  const proof = (change: Partial<typeof packet> | object) => positionProof([{ ...packet, ...change }], 'n0call-7', 5);
  expect([proof({}), proof({ sentByUs: false }), proof({ digipeated: true })]).toEqual([
    null,
    { repeated: false },
    { repeated: true },
  ]);
  // Another SSID does not count, nor does a packet received at 4 when the limit is 5.
  expect([proof({ sentByUs: false, source: 'N0CALL-9' }), proof({ sentByUs: false, receivedAt: 4 })]).toEqual([
    null,
    null,
  ]);
  const facts = { awaitingGoAhead: true, beaconedSince: true, proof: null, beaconing: true };
  expect(
    [facts, { ...facts, beaconedSince: false }, { ...facts, awaitingGoAhead: false }].map(hostBeaconState),
  ).toEqual(['sent', 'due', 'settled']);
});
