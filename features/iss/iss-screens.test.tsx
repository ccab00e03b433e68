/*
 * Runs the space station's screens against a configured test station with a fixed clock, a fixed
 * orbit and a fixed place. The services are stubs around two published values, so a test changes
 * what the screens see by setting those. Presses go through the real controls, and the results are
 * read from the stored config, the router's visits and the open dialogs. The last two tests check
 * plain helpers without a screen.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AppConfig } from '../../config/app-config';
import type { StationServices } from '../../engine/station';
import { Published } from '../../seam/service';
import { showConfigured } from '../../test/configured-station';
import { leaveScreen, place, visits } from '../../test/screen-router';
import { openDialogs } from '../../ui/overlays/open-dialogs';
import type { StationPlace } from '../location/location-service';
import { heardPlace } from './heard-place';
import { IssScreen } from './iss-screen';
import { parseTle } from './orbit';
import { type IssTleState, NO_TLE } from './orbit-service';
import { IssPassScreen } from './passes/iss-pass-screen';
import { IssPassesScreen } from './passes/iss-passes-screen';
import { HeadingAverage } from './sky/compass';

/**
 * The epoch is day 263 of 2027, 20 September, about 30 hours before NOW. Other elements would move
 * the passes, and with them the times and angles expected below.
 */
const TLE = parseTle(`1 25544U 98067A   27263.51782528 -.00002182  00000-0 -11606-4 0  2927
2 25544  51.6416 246.8698 0006703 130.5360 325.0288 15.72125391563538`)!;
/**
 * There is no measured position, so the home coordinates have to serve as the place.
 */
const MUNICH: StationPlace = { position: null, measured: null, home: { latitude: 48.137, longitude: 11.575 } };
const NOWHERE: StationPlace = { ...MUNICH, home: null };
/** In the middle of a pass that rises at 18:44:09 and sets at 18:53:59, with 55° at its peak in the SE. */
const NOW = Date.UTC(2027, 8, 21, 18, 47);

/**
 * The getter in the stub reads this each time, so a test can change the permission while a screen
 * is open.
 */
let mayNotify: NotificationPermission = 'granted';
let orbit = new Published<IssTleState>(NO_TLE);
let where = new Published<StationPlace>(MUNICH);

beforeEach(() => {
  // Without fake timers this sets only the date, and the timers that the screens and the library
  // wait on keep running.
  vi.setSystemTime(NOW);
  vi.stubGlobal('Notification', {
    get permission() {
      return mayNotify;
    },
    requestPermission: async () => mayNotify,
  });
  mayNotify = 'granted';
  // Ten minutes old: an hour's cooldown leaves the 50 minutes that the first test looks for.
  orbit = new Published<IssTleState>({ ...NO_TLE, tle: TLE, fetchedAt: NOW - 10 * 60_000 });
  where = new Published<StationPlace>(MUNICH);
});
afterEach(() => {
  leaveScreen();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

async function show(content: React.ReactNode, config: Partial<AppConfig> = {}) {
  const permission = async () => ({ status: 'denied', granted: false, canAskAgain: false, expires: 'never' }) as const;
  const services = {
    iss: { orbit, ensure: async () => {}, refresh: async () => {} },
    location: { place: where, permission, askForPermission: permission, warm: async () => {} },
  };
  const station = showConfigured(content, config, {}, services as unknown as Partial<StationServices>);
  // Lets promises that began with the first render settle, so that their updates are in before a
  // test looks.
  await act(async () => {});
  return station;
}

/**
 * Takes the first match, since a name such as Notify stands on several rows. With no match the
 * query itself throws.
 */
const press = (name: string | RegExp, role = 'button') =>
  act(async () => void fireEvent.click(screen.getAllByRole(role, { name })[0]!));
const shows = (text: string | RegExp) => expect(screen.getAllByText(text)[0]).toBeTruthy();

test('the page tells where the station is and leads to its passes, also to the one that is under way', async () => {
  const station = await show(<IssScreen />);
  shows('Above your horizon');
  shows(/fetched 10m ago · next update in 50 min/);
  // The orbit is still within its cooldown, so there is no button to fetch it.
  expect(screen.queryByText('Update orbit data')).toBeNull();
  // From 18:44:09 to 18:53:59 is 9:50, shown as 10 minutes.
  await press(/^Now, until .*10 min · up to 55° in the SE/);
  const [opened] = visits;
  expect(opened).toMatchObject({ how: 'push', to: { pathname: '/iss-pass' } });

  await press('Notify');
  expect(station.config().issPassPicks).toHaveLength(1);
  mayNotify = 'denied';
  await press('Notifying');
  await press('Every pass', 'switch');
  expect([station.config().issPassPicks.length, station.config().issPassAlerts]).toEqual([1, false]);
  await press('5', 'checkbox');
  await press('15', 'checkbox');
  // The longest lead comes first, although 5 was pressed before 15.
  expect(station.config().issPassAlertLeads).toEqual([15, 5]);

  // Without a beacon profile the switch is disabled, so this press must change nothing.
  await press('Send during passes', 'switch');
  expect(station.config().issBeaconWhenHeard).toBe(false);
  await press(/^Add ISS beacon/);
  const added = station.config().beacons.at(-1)!;
  expect(added).toMatchObject({ name: 'ISS beacon', path: ['ARISS'], enabled: false });
  expect(visits.at(-1)!.to).toMatchObject({ params: { id: added.id } });

  await station.leave();
  // Hands the parameters of the recorded push to the next screen, as the router would. This ties
  // the link to what the pass screen can read.
  Object.assign(place.params, (opened!.to as { readonly params: object }).params);
  await show(<IssPassScreen />);
  // From 18:47:00 to 18:53:59 is 6:59; the pattern takes anything from 6:50.
  shows(/^Above the horizon now\. Sets in 6:5/);
  expect(screen.getAllByRole('row').map((row) => row.textContent)).toHaveLength(7);
  shows('SW 234°');
});

test('a pass that nobody predicts any more says so, and so does a station without a place or an orbit', async () => {
  place.params.rise = String(NOW + 30 * 60_000);
  const station = await show(<IssPassScreen />);
  shows('This pass is not in the forecast any more.');
  await station.leave();

  where.set(NOWHERE);
  orbit.set({ ...NO_TLE, error: 'No way there' });
  await show(<IssScreen />);
  shows('Could not fetch the orbit: No way there');
  shows('Passes need your position.');
  // A missing orbit is told before a missing place. Both arrive while the screen is open, so this
  // also checks that it follows the published values.
  await act(async () => orbit.set({ ...NO_TLE, tle: TLE }));
  shows(/^Your position is not known/);
  await act(async () => where.set(MUNICH));
  shows('Above your horizon');
});

test('a pass can be dropped without leave to notify, but not picked', async () => {
  mayNotify = 'denied';
  const station = await show(<IssPassesScreen />, { issPassPicks: [Date.UTC(2027, 8, 21, 20, 20)] });
  shows('Today');
  shows('Tomorrow');
  // Only dialogs opened from here on are looked at.
  const told = openDialogs().length;
  await press('Notify');
  expect(station.config().issPassPicks).toHaveLength(1);
  expect(openDialogs().slice(told)).toMatchObject([{ notice: { body: expect.stringMatching(/^Blocked for this/) } }]);
  // Dropping a pick needs no permission, so it works although notifying is blocked.
  await press('Notifying');
  expect(station.config().issPassPicks).toEqual([]);
});

test('only a station of the same callsign stands in for the own place', () => {
  const at = (callsign: string, latitude: number | null) => ({ callsign, latitude, longitude: 11 }) as never;
  // The first is another callsign that merely begins alike, the second has no latitude, and so the
  // third is taken.
  const stations = [at('N1CALLX', 1), at('N1CALL-7', null), at('N1CALL-9', 3)];
  expect(heardPlace(stations, 'N1CALL')).toEqual({ latitude: 3, longitude: 11 });
  expect(heardPlace(stations, '')).toBeNull();
});

test('the compass is smoothed across north', () => {
  const average = new HeadingAverage();
  // The way from 350 to 10 across north is 20°, and a quarter of it gives 355. A plain mean would
  // point south, to 180.
  expect([350, 10].map((reading) => average.add(reading))).toEqual([350, 355]);
  // 359.7 rounds to 360, which has to come out as 0.
  expect(new HeadingAverage().add(359.7)).toBe(0);
});
