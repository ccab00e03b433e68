/*
 * Checks the rules of the first run that need no screen: what the answers change in the
 * configuration, which permissions are asked for on which platform, how long an unanswered
 * question holds up the next, and the arithmetic of the journey and the card row. All tests run on
 * fake timers, so half a minute passes at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DEFAULT_CONFIG } from '../../config/app-config';
import { appPermissions } from '../../native/app-permissions/index.web';
import { newBeaconProfile, stationFixedPosition, withPrimaryBeacon } from '../beacon/beacon-profile';
import { finishPatch, type OnboardingAnswers } from './answers';
import { cardRow } from './card-row';
import { playJourney } from './packet-journey';
import { permissionRows, permissionsSentence } from './permission-rows';

// Makes the plain path lead to the web module imported above, so that spies set on appPermissions
// are met by code that imports it by that path.
vi.mock('../../native/app-permissions', () => import('../../native/app-permissions/index.web'));

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * The spaces around the callsign and the surplus decimals of the place are there to show that the
 * one is trimmed and the other rounded.
 */
const ANSWERS: OnboardingAnswers = {
  callsign: ' N1CALL-9 ',
  symbol: { table: '\\', code: 'k' },
  agreed: true,
  beaconing: true,
  place: { latitude: 50.1041666, longitude: 8.7083333 },
  aprsIs: true,
  history: true,
  usageData: true,
  radio: null,
};

test('the symbol and the place go to the station’s own beacon; without APRS-IS none of its channels stays on', () => {
  const own = withPrimaryBeacon([], DEFAULT_CONFIG);
  // A second beacon beside the station's own, to show that the new symbol goes to the first alone.
  const config = { ...DEFAULT_CONFIG, beacons: [...own, newBeaconProfile(own)] };
  // In milliseconds. The 999 at the end would give a second more if the time were rounded and not
  // cut off.
  const patch = finishPatch(ANSWERS, config, 1_700_000_000_999);
  expect(patch).toMatchObject({ callsign: 'N1CALL-9', licenseAgreedAt: 1_700_000_000, analyticsConsent: 'granted' });
  expect(patch.beacons?.map(({ symbolTable, symbolCode }) => symbolTable + symbolCode)).toEqual(['\\k', '/-']);
  // With APRS-IS on, the patch has no channels at all and so leaves them as they are.
  expect(patch).not.toHaveProperty('channels');
  expect(stationFixedPosition(patch.beacons ?? [])).toEqual({ latitude: 50.10417, longitude: 8.70833 });

  const declined = finishPatch({ ...ANSWERS, aprsIs: false }, config, 0);
  expect(declined.channels?.map(({ enabled }) => enabled)).toEqual([false]);
});

test('what nobody was asked is not decided', () => {
  const patch = finishPatch({ ...ANSWERS, usageData: null }, DEFAULT_CONFIG, 0);
  // The key itself has to be missing: any value under it would be a decision.
  expect(patch).not.toHaveProperty('analyticsConsent');
});

test.each([
  [{ platform: 'android' }, 'location notifications nearby background', 'body'],
  [{ platform: 'android', nearby: false }, 'location notifications background', 'bodyIos'],
  [{ platform: 'ios' }, 'location notifications nearby', 'bodyIos'],
  [{ platform: 'web' }, 'location notifications', 'bodyWeb'],
  [{ platform: 'web', desktop: true }, 'location notifications', 'bodyDesktop'],
] as const)('%o is asked for: %s', (place, names, sentence) => {
  // The row's own entries come last, so each states only where it differs from a device with
  // nearby radios that isn't a desktop.
  const asked = { desktop: false, nearby: true, ...place };
  const rows = permissionRows(asked);
  expect(rows.map(({ name }) => name.split('.').at(-1)).join(' ')).toBe(names);
  // The number of rows picks the sentence: Android without nearby devices has three, as iOS does,
  // and gets the same one. With two, the desktop flag decides.
  expect(permissionsSentence(rows.length, asked.desktop)).toBe(`onboarding.permissions.${sentence}`);
});

test('a question about the location that nobody answers keeps the next one waiting for half a minute', async () => {
  const { requestOnboardingPermissions } = await import('./permission-requests');
  // Never settles, like a dialog that is left open, so only the time limit can lead on to the next
  // question.
  vi.spyOn(appPermissions, 'askForLocation').mockReturnValue(new Promise(() => {}));
  // Rejects, so that awaiting the whole below also shows that one refused request doesn't make it
  // fail.
  const nearby = vi.spyOn(appPermissions, 'askForNearbyDevices').mockRejectedValue(new Error('refused'));
  const asked = requestOnboardingPermissions();
  await vi.advanceTimersByTimeAsync(29_999);
  expect(nearby).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  await asked;
  expect(nearby).toHaveBeenCalledOnce();
});

test('a packet lights each hop when it arrives there, and begins anew', () => {
  const lit: string[] = [];
  const since = Date.now();
  const stop = playJourney(3, (moment) => lit.push(`${Date.now() - since}: ${moment.lit}`));
  vi.advanceTimersByTime(5000);
  stop();
  vi.advanceTimersByTime(5000);
  // A glide takes 700 ms and lights its hop on arrival, at 1400 and 2550, with a rest of 450
  // between. The journey starts over 2250 after the last arrival. Nothing follows 4800, although
  // another 5000 ms pass after the stop.
  expect(lit).toEqual(['0: 0', '700: 0', '1400: 1', '1850: 1', '2550: 2', '4800: 0']);
});

// At 360 the room is 328, and less the peek of 36 a card gets 292. One pixel decides between three
// and four: 1348 leaves 1316, and (1316 + 12) / 332 is exactly 4.
test.each([
  [360, 292, 1],
  [1347, 320, 3],
  [1348, 320, 4],
])('a page %i wide shows cards of %i, %i at a time', (page, cardWidth, inView) => {
  expect(cardRow(page)).toMatchObject({ cardWidth, inView });
});
