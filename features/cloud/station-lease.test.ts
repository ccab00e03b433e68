/*
 * Runs StationLease through the real createLeaseApi against a fake back-end, and compares its
 * status, the slots it hands out and the actions that arrive. The lease reads the device through
 * closures, so a test changes the callsign, the ability to transmit or the clock between two
 * checks. The back-end is shared by all tests, while the lease and the recorded values are new for
 * each. A test sets the reply first and then calls the lease, as the answer decides the next
 * status.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { LeaseStatus } from '../../engine/features/cloud';
import { isRecord } from '../../foundation/json';
import { clearAppLog, readAppLog } from '../../foundation/logs/app-log';
import { type BackEndReply, FakeBackEnd } from '../../test/fake-back-end';
import { createLeaseApi, LEASE_CHECK_MS, StationLease } from './station-lease';

const backEnd = new FakeBackEnd();
beforeAll(() => backEnd.start());
afterAll(() => backEnd.stop());

const PATH = '/api/sync/lease';
const HERE: LeaseStatus = { kind: 'here', station: 'Q0OWN' };
const ELSEWHERE = { status: 'ok', holder: 'other', holderName: 'Shack', slot: 1 };

/**
 * The field now serves as both wall clock and uptime, so moving it ages the lease's timers and its
 * confirmedAt alike.
 */
let device: { station: string | null; canTransmit: boolean; emergency: boolean; now: number };
let slots: (number | null)[];
let statuses: LeaseStatus['kind'][];
let beaconRequests: number;
let lease: StationLease;

beforeEach(() => {
  // Emptied in place, because the array belongs to the back-end that all tests share.
  backEnd.requests.length = 0;
  device = { station: 'Q0OWN', canTransmit: true, emergency: false, now: 1_000_000 };
  [slots, statuses, beaconRequests] = [[], [], 0];
  // The report dependency throws throughout, so a hold or take from a check also shows that a
  // failing report doesn't stop the lease.
  lease = new StationLease({
    api: createLeaseApi({ baseUrl: `${backEnd.url}/`, auth: async () => ({ authorization: 'Bearer x' }) }),
    station: () => device.station,
    canTransmit: () => device.canTransmit,
    hasRf: () => true,
    emergency: () => device.emergency,
    setSlot: async (slot) => void slots.push(slot),
    timing: { now: () => device.now, uptime: () => device.now },
    onStatus: ({ kind }) => statuses.push(kind),
    onBeaconRequested: () => beaconRequests++,
    report: () => {
      throw new Error('no hub yet');
    },
  });
});

const answers = (reply: object) => backEnd.reply(PATH, { body: reply });
/**
 * A post is listed by its action and a get by the station in its query, as in "get Q0OWN".
 */
const asked = () => backEnd.to(PATH).map(({ body, query }) => (isRecord(body) ? body.action : `get ${query.station}`));

// Slots 4 and 1.5 are not among 0 to 3 and become null, which means all numbers. The rows without
// slots are read as errors: follow returns before setSlot and keeps the status, as the other
// device was confirmed only just before.
test.each<[answer: BackEndReply, kind: LeaseStatus['kind'], slots: (number | null)[]]>([
  [{ body: { status: 'ok', holder: 'you', slot: 3 } }, 'here', [3]],
  [{ body: { status: 'ok', holder: 'you', slot: 4 } }, 'here', [null]],
  [{ body: { status: 'ok', holder: 'you', slot: 1.5 } }, 'here', [null]],
  [{ body: { status: 'ok', holder: 'none' } }, 'free', [null]],
  [{ body: { status: 'signed-out' } }, 'free', [null]],
  [{ body: { status: 'ok', holder: 'me' } }, 'elsewhere', []],
  [{ status: 500, body: { status: 'ok', holder: 'you' } }, 'elsewhere', []],
  ['break', 'elsewhere', []],
])('a device that knows another one on the air hears %o and is "%s"', async (answer, kind, given) => {
  answers(ELSEWHERE);
  await lease.refresh();
  // Drops the slot 1 that came with the first answer, so that only the answer under test counts.
  slots = [];
  backEnd.reply(PATH, answer);
  await lease.refresh();
  expect(lease.current.kind).toBe(kind);
  expect(slots).toEqual(given);
});

test('another device is on the air until ten minutes after the back-end has last said so', async () => {
  answers(ELSEWHERE);
  await lease.refresh();
  backEnd.reply(PATH, 'break');
  // One millisecond short of the 600,000 for which the holder counts. The failed check doesn't
  // renew confirmedAt, so one more millisecond ends it.
  device.now += 599_999;
  await lease.refresh();
  expect(lease.current).toMatchObject({ kind: 'elsewhere', holderName: 'Shack', confirmedAt: 1_000_000 });
  device.now += 1;
  await lease.refresh();
  expect(lease.current.kind).toBe('free');
});

test('a device that can no longer transmit gives the station up after a while, and looks who takes it', async () => {
  answers({ status: 'ok', holder: 'you', beaconRequested: true });
  await lease.refresh();
  expect(beaconRequests).toBe(1);
  // The holder is this device itself, so there is nobody else to ask.
  expect(await lease.requestBeacon()).toBe('nobody');
  device.canTransmit = false;
  await lease.refresh();
  expect(lease.current).toEqual(HERE);
  // The check before this noted since when the device can't transmit, and still held. Now 120,000
  // ms have passed, more than the 60,000 allowed, so the check releases the station and then only
  // looks with a get.
  device.now += 120_000;
  answers(ELSEWHERE);
  await lease.refresh();
  expect(asked()).toEqual(['hold', 'beacon', 'hold', 'release', 'get Q0OWN']);
  expect(statuses).toEqual(['here', 'free', 'elsewhere']);
});

test('in an emergency the station stays here, whoever else has it', async () => {
  clearAppLog();
  device = { ...device, emergency: true, canTransmit: false };
  answers(ELSEWHERE);
  // Takes effect before any answer, and sends its take without waiting.
  lease.emergency();
  expect(lease.current).toEqual(HERE);
  await lease.refresh();
  // The other one calls for help as well, and has it back at once.
  await lease.refresh();
  device.now += LEASE_CHECK_MS;
  await lease.refresh();
  expect(lease.current).toEqual(HERE);
  // The first take is from emergency() and the second from the first check. The next check comes 0
  // ms later, less than the 10,000 between takes, and only holds; after 120,000 ms it takes again.
  expect(asked()).toEqual(['take', 'take', 'hold', 'take']);
  expect(readAppLog().filter((line) => line.includes('the station stays here'))).toHaveLength(1);
});

test('a take-over waits for the check under way, and what is asked meanwhile for the take-over', async () => {
  answers(ELSEWHERE);
  const check = lease.refresh();
  const takeOver = lease.takeOver();
  await check;
  answers({ status: 'ok', holder: 'you' });
  // Both find the take-over running and wait for it, so no second hold is sent.
  await Promise.all([lease.refresh(), lease.refresh()]);
  expect(await takeOver).toBe(true);
  expect(asked()).toEqual(['hold', 'take']);
  expect(lease.current).toEqual(HERE);

  // Out of reach of the back-end, whoever takes the station over is on their own.
  backEnd.reply(PATH, 'break');
  expect(await lease.takeOver()).toBe(true);
  expect(lease.current.kind).toBe('free');
});

test('an answer for a callsign that the station no longer has is none', async () => {
  answers({ status: 'ok', holder: 'you' });
  const check = lease.refresh();
  // Changes while the request for Q0OWN is under way. The check sees this when the answer comes,
  // drops it and asks again for the new callsign.
  device.station = 'Q0NEW-7';
  await check;
  expect(backEnd.to(PATH).map(({ body }) => isRecord(body) && body.station)).toEqual(['Q0OWN', 'Q0NEW-7']);
  expect(lease.current).toEqual({ kind: 'here', station: 'Q0NEW-7' });
  device.station = null;
  await lease.refresh();
  expect(lease.current.kind).toBe('free');
});
