/*
 * Renders the beacon button, the beaconing row and the detail block against a made-up
 * configuration and beacon state, and checks the words the user reads. The tests start from one
 * running beacon and override only the fields they are about. Time is faked, so the countdown
 * moves only when a test advances it.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Published } from '../../../seam/service';
import { showConfigured } from '../../../test/configured-station';
import { defaultBeaconProfile } from '../../beacon/beacon-profile';
import type { RunningBeacon } from '../../beacon/beacon-status';
import { BeaconDetail } from './beacon-detail';
import { BeaconNowButton } from './beacon-now';
import { BeaconingRow } from './beaconing';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * An ordinary default profile, whose source single tests override.
 */
const HOME = { ...defaultBeaconProfile({ symbolTable: '/', symbolCode: '-', path: [] }), name: 'Home' };
/**
 * Running but without a position, an earlier beacon or any trouble; 244.6 seconds remain until the
 * next one.
 */
const RUNNING: RunningBeacon = {
  kind: 'running',
  emergency: null,
  cornerPegging: true,
  gpsTrouble: null,
  lastBeaconAt: null,
  lastLatitude: null,
  lastLongitude: null,
  lastSentLatitude: null,
  lastSentLongitude: null,
  speedKnots: 0,
  intervalSeconds: 90,
  secondsUntilDue: 244.6,
  beaconCount: 0,
  error: null,
  profiles: [],
};

test('the next beacon is counted down until the station says something else', async () => {
  // Advances inside `act`, so React has drawn the result of the timers before the next check.
  const later = (seconds: number) => act(async () => vi.advanceTimersByTimeAsync(seconds * 1000));
  showConfigured(<BeaconNowButton />, { beaconing: true, beacons: [HOME] }, { beacon: RUNNING });
  // The 244.6 s show as 245, which is 4:05. After 3 s, 241.6 are left and show as 4:02; another
  // 242 s make 245 in all, which is past the due time.
  screen.getByText('Next in 4:05, or sooner if you turn · every 90s');
  await later(3);
  screen.getByText(/^Next in 4:02/);
  await later(242);
  screen.getByText('Next one due now, or when you turn');
});

// Each row gives the source, the changed state, the row's text and the title of the trouble, if
// there should be one. A known latitude ends the waiting for a fix, and a fixed position isn't
// bothered by a missing permission.
test.each([
  ['gps', {}, 'On · waiting for a GPS fix, nothing transmitted yet', 'Waiting for a GPS fix…'],
  [
    'gps',
    { gpsTrouble: 'no-permission' },
    'On · location permission denied, nothing is transmitted',
    'Location permission denied',
  ],
  ['gps', { lastLatitude: 48.2 }, 'On while the app is open'],
  ['fixed', { gpsTrouble: 'no-permission' }, 'On while the app is open'],
] as const)('a station with a beacon from "%s" and %o is %s', async (source, state, detail, trouble?: string) => {
  const screens = [<BeaconingRow key="switch" />, <BeaconDetail key="detail" />];
  const beacons = [{ ...HOME, source }];
  showConfigured(screens, { beaconing: true, beacons }, { beacon: { ...RUNNING, ...state } });
  screen.getByText(detail);
  const troubles = ['Waiting for a GPS fix…', 'Location permission denied'];
  // Comparing the whole list also proves that the other trouble isn't shown.
  expect(troubles.filter((title) => screen.queryByText(title))).toEqual(trouble ? [trouble] : []);
});

test.each([
  ['its last beacon put it', { lastSentLatitude: 48.2, lastSentLongitude: 16.37 }, null],
  ['its first one will put it', {}, { latitude: 48.2, longitude: 16.37 }],
])('a station without GPS shows where %s', (_, sent, home) => {
  // Neither a current nor a measured position exists, so the coordinates can only come from the
  // last beacon or from `home`.
  const place = new Published({ position: null, measured: null, home });
  const beacons = [{ ...HOME, source: 'fixed' as const }];
  showConfigured(<BeaconNowButton />, { beacons }, { beacon: { ...RUNNING, ...sent } }, { location: { place } });
  screen.getByText(/^48\.20000, 16\.37000 · /);
});

// The emergency is active here but `beaconing` isn't set, so the 244.6 s in the beacon state must
// not turn into a countdown.
test('while beacons are off, an emergency announces no next one', () => {
  showConfigured(<BeaconNowButton />, { emergencyActive: true, beacons: [HOME] }, { beacon: RUNNING });
  expect(screen.queryByText(/^Next /)).toBeNull();
});

test('a station that another device has is taken over before it beacons', async () => {
  const steps: string[] = [];
  const engine = {
    leaseHolder: 'Car phone',
    // `push` returns the new length of the list, which is above 0, so taking over succeeds each
    // time.
    takeOverStation: async () => steps.push('take over') > 0,
    // On the first press this is the second step, and 2 > 2 is false, so the refusal comes back.
    // By the second press the list is longer, and null stands for a beacon that went out.
    beaconNow: async () => (steps.push('beacon') > 2 ? null : 'Nothing was transmitted.'),
  };
  showConfigured(<BeaconNowButton />, { beacons: [HOME] }, engine);
  screen.getByText('Beaconing from Car phone.');
  const press = () => act(async () => fireEvent.click(screen.getByRole('button', { name: 'TAKE OVER' })));
  await press();
  // One press does both, and in this order: the station is taken over before it transmits.
  expect(steps).toEqual(['take over', 'beacon']);
  screen.getByText('Nothing was transmitted.');
  await press();
  screen.getByText(/^Sent at /);
  // The earlier refusal must not remain beside the news of success.
  expect(screen.queryByText('Nothing was transmitted.')).toBeNull();
});
