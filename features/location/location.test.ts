/*
 * Drives fixes from a fake phone, beacons, lent browsers, a GPS receiver and an Android module
 * through to whoever follows the station, and counts the watches left running. Tests that start
 * with `locationIn` get the feature, the beacons' side and, where needed, a service per window;
 * the later ones build a `Locator` by hand. Time moves only when a test moves it. Watches start
 * asynchronously, so `settled()` has to run before they are counted.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { OwnPosition } from '../../engine/features/location';
import type { AprsLocationModule, LocationFix, WatchedFix } from '../../native/location/api';
import { DrivenTime, settled } from '../../test/driven-time';
import { FakeLocation, fixAt, locationIn } from '../../test/fake-location';
import type { GpsReceiver } from './gps/gps-receiver';
import { lentBrowser } from './lent-browsers';
import { Locator } from './locator';

/**
 * Also where the clock of a `DrivenTime` without arguments begins: a home that is set at once
 * carries this timestamp.
 */
const START = Date.UTC(2026, 0, 1);
/**
 * One metre in degrees of a great circle. Used for longitudes at latitude 0, where they are as
 * long as degrees of latitude; elsewhere the distances would come out shorter.
 */
const METRE = 1 / 111_195;

test('the receiver runs once for all who follow the station, and not at all while the beacons hold it', async () => {
  const phone = new FakeLocation();
  const { feature, forBeacons } = locationIn(new DrivenTime(), phone);
  feature.setFixedHome({ latitude: 48, longitude: 16 });
  const seen: OwnPosition[] = [];
  // Two followers, so that the single watch counted below shows that they share it.
  const leave = [feature.subscribePosition((position) => seen.push(position)), feature.subscribePosition(() => {})];
  // Checked before anything is awaited: whoever subscribes hears the known place during the call
  // itself.
  expect(seen).toEqual([
    { latitude: 48, longitude: 16, timestamp: START, accuracy: null, course: null, speedKnots: null },
  ]);
  await settled();
  expect([phone.watches, feature.positionSource()]).toEqual([1, 'gps']);

  forBeacons.setBeaconFixSource(true);
  // Nothing is awaited here, so the change of source has to end the watch at once.
  expect([phone.watches, feature.positionSource()]).toEqual([0, 'beacon']);
  // With no watch running, this fix can reach the follower only through the beacons: the home was
  // the first entry, this is the second.
  forBeacons.publishBeaconFix(fixAt(START, 0, 16));
  expect(seen).toHaveLength(2);

  // Handing back the source may start a watch again while both followers leave. Settling first
  // lets a late start show up as a watch that nobody ends.
  forBeacons.setBeaconFixSource(false);
  for (const end of leave) end();
  await settled();
  expect([phone.watches, feature.positionSource()]).toEqual([0, null]);
});

test('a phone that tells nothing more because it stands still is asked, as long as somebody follows it', async () => {
  const time = new DrivenTime();
  const phone = new FakeLocation();
  // Stamped with the driven clock, so that each answer to a question can be told from the one fix
  // that the watch pushes.
  phone.getCurrentPosition = async () => fixAt(time.now(), 1, 0);
  const { feature } = locationIn(time, phone);
  const seen: number[] = [];
  const leave = feature.subscribePosition(({ timestamp }) => seen.push(timestamp - START));
  await settled();
  phone.moveTo(fixAt(START, 1, 0));
  await time.advance(60_000);
  leave();
  // A second minute after leaving: any question still asked would add entries beyond 60,000.
  await time.advance(60_000);
  // The pushed fix at 0, then one answer for each 30 seconds of silence.
  expect(seen).toEqual([0, 30_000, 60_000]);
});

test('a window follows the station until it has seen enough, or has gone', async () => {
  const phone = new FakeLocation();
  const { forBeacons, serviceFor } = locationIn(new DrivenTime(), phone);
  const closing = new AbortController();
  const service = serviceFor(closing.signal);
  const end = await service.follow();
  await settled();
  expect([phone.watches, service.source.get()]).toEqual([1, 'gps']);
  forBeacons.setBeaconFixSource(true);
  expect(service.source.get()).toBe('beacon');
  forBeacons.setBeaconFixSource(false);

  await end();
  expect([phone.watches, service.source.get()]).toEqual([0, null]);
  // The function that ends it is dropped on purpose, so that only the closing of the window can
  // stop this watch.
  await service.follow();
  await settled();
  closing.abort();
  expect([phone.watches, service.source.get()]).toEqual([0, null]);
});

// The columns are the seconds and metres between two fixes, the accuracy of both, what the second
// says besides, and the result. 100 m east in 10 s is 10 m/s, thus 19.4 knots at 90 degrees; a
// told speed of 20 m/s gives 38.9. The 40 m are more than the error of one fix, 30 m, but less
// than that of both together.
test.each([
  ['a receiver that tells no movement', 10, 100, 5, {}, { course: 90, speedKnots: 19.4 }],
  ['two fixes within a second', 1, 100, 5, { heading: 0 }, { course: 0, speedKnots: 0 }],
  ['a movement within the error of the fixes', 10, 40, 30, {}, { course: null, speedKnots: 0 }],
  ['a receiver that knows better', 10, 100, 5, { heading: 45, speed: 20 }, { course: 45, speedKnots: 38.9 }],
  ['a guess, hours later', 7200, 100_000, 5, { accuracy: 25_000 }, { course: null, speedKnots: 0 }],
] as const)('course and speed of %s', (_, seconds, metres, accuracy, told, expected) => {
  const { feature, forBeacons } = locationIn(new DrivenTime(START + 60_000));
  forBeacons.publishBeaconFix(fixAt(START, 0, 16, { accuracy }));
  // `told` comes last, so the row with the guess replaces the accuracy of 5 m by 25 km for the
  // second fix only.
  forBeacons.publishBeaconFix(fixAt(START + seconds * 1000, 0, 16 + metres * METRE, { accuracy, ...told }));
  const { course, speedKnots } = feature.latestPosition()!;
  // The `&&` leaves a course of null or 0 as it is. A missing speed becomes NaN and fails, rather
  // than passing for 0.
  expect({ course: course && Math.round(course), speedKnots: Number(speedKnots?.toFixed(1)) }).toEqual(expected);
});

test('of the fixes that were measured, the newest counts, also after the clock was set back', () => {
  const time = new DrivenTime(START);
  const { feature, forBeacons } = locationIn(time);
  forBeacons.publishBeaconFix(fixAt(START, 1, 1));
  // Arrives later but was measured a second earlier, so it mustn't replace the first.
  forBeacons.publishBeaconFix(fixAt(START - 1000, 2, 2));
  expect(feature.cachedFix()).toMatchObject({ latitude: 1, longitude: 1, timestamp: START, fresh: true });
  time.setClock(-3_600_000);
  // Carries an earlier time than the cached fix, which now lies in the future. Going by timestamps
  // alone would keep the old place until the clock caught up.
  forBeacons.publishBeaconFix(fixAt(time.now(), 3, 3));
  expect(feature.cachedFix()).toMatchObject({ latitude: 3 });
});

test.each(['its operator has said', 'its receiver has said within the hour'])(
  'a computer believes no guess of its browsers about where it is while it knows what %s',
  (who) => {
    const { feature, forBeacons } = locationIn(new DrivenTime());
    const seen: number[] = [];
    if (who === 'its operator has said') feature.setFixedHome({ latitude: 48, longitude: 16 });
    else forBeacons.publishBeaconFix(fixAt(START, 48, 16));
    feature.subscribePosition(({ latitude }) => seen.push(latitude));
    // Newer than what is known, but 25 km wide: neither the follower nor the cache may take it.
    forBeacons.publishBeaconFix(fixAt(START + 60_000, 52, 13, { accuracy: 25_000 }));
    expect([...seen, feature.cachedFix()?.latitude]).toEqual([48, 48]);
    forBeacons.publishBeaconFix(fixAt(START + 70_000, 48, 16));
    // Had the guess been kept as a position, coming back from it within 10 seconds would show as
    // an enormous speed.
    expect(feature.latestPosition()?.speedKnots).toBe(0);
  },
);

test('a computer finds out where it is from the browsers of its windows, as they come and go', async () => {
  const { feature, serviceFor } = locationIn(new DrivenTime());
  const seen: number[] = [];
  feature.subscribePosition(({ latitude }) => seen.push(latitude));
  // With no window lent, a single question fails at once, while the follower above just goes on
  // waiting.
  await expect(serviceFor(new AbortController().signal).locate()).rejects.toThrow('No window');

  const windows = [1, 2].map((latitude) => {
    const browser = new FakeLocation();
    browser.next = fixAt(START, latitude, 0);
    const closing = new AbortController();
    const service = serviceFor(closing.signal);
    // Can be called again for the same window, as when it comes to the front or leaves it; the
    // signal of the service stays the same.
    const open = (inFront = true) => service.lendBrowser(lentBrowser(browser), inFront);
    return { browser, service, close: () => closing.abort(), open };
  });
  const [first, second] = windows as [(typeof windows)[0], (typeof windows)[0]];
  second.browser.granted = false;
  // The second window is lent last and so stands in front, but its browser refuses; the watch has
  // to go to the first.
  for (const { open } of windows) await open();
  await settled();
  expect([first.browser.watches, second.browser.watches]).toEqual([1, 0]);
  // Asked through the second window, answered by the browser of the first: it doesn't matter which
  // window wants to know.
  expect((await second.service.locate()).coords.latitude).toBe(1);

  second.browser.granted = true;
  // Now it may tell, but it goes behind the first window, so the running watch stays where it is.
  await second.open(false);
  await settled();
  expect([first.browser.watches, second.browser.watches]).toEqual([1, 0]);
  first.close();
  await settled();
  second.browser.moveTo(fixAt(START, 2.5, 0));
  // Only the fix after the move arrives. The answer to `locate()` went to its caller and not to
  // the followers.
  expect(seen).toEqual([2.5]);
});

test('a halted window keeps no other one from telling where the computer is', async () => {
  // The limit for halted windows runs on the global `setTimeout`, which the driven time doesn't
  // move.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { forBeacons, serviceFor } = locationIn(new DrivenTime());
  const inUse = new FakeLocation();
  inUse.next = fixAt(START, 1, 0);
  const halted = { ...lentBrowser(new FakeLocation()), isAllowed: () => new Promise<boolean>(() => {}) };
  // The halted window is lent last, so it stands in front and its answer is awaited first.
  for (const browser of [lentBrowser(inUse), halted]) {
    await serviceFor(new AbortController().signal).lendBrowser(browser, true);
  }
  // Both start before time moves and wait out the 5 seconds side by side. One after the other they
  // would need 10, more than the 9 allowed below.
  const asked = forBeacons.locator.requestForegroundPermissionsAsync();
  const found = forBeacons.locator.getCurrentPositionAsync();
  // Whoever calls for help waits for a position no longer than that.
  await vi.advanceTimersByTimeAsync(9000);
  // Only the coordinates are compared, since a lent browser shifts the timestamp to the clock of
  // the station.
  expect([(await asked).granted, await found]).toEqual([true, expect.objectContaining({ coords: inUse.next.coords })]);
});

/**
 * Its fix never ages: the latest one also counts as fresh until a test replaces it.
 */
class FakeReceiver implements GpsReceiver {
  isConfigured = true;
  fix: LocationFix | null = null;
  readonly listeners = new Set<(fix: LocationFix) => void>();
  latestFix = () => this.fix;
  freshFix = () => this.fix;

  onFix(listener: (fix: LocationFix) => void) {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  receive(fix: LocationFix): void {
    this.fix = fix;
    // Goes over a copy, so that a listener added during the round hears only the next fix.
    for (const tell of [...this.listeners]) tell(fix);
  }
}

test('a GPS receiver goes before the computer’s own position, which fills in for it', async () => {
  const timing = new DrivenTime();
  const receiver = new FakeReceiver();
  const platform = new FakeLocation();
  platform.granted = false;
  const locator = new Locator({ timing, platform, aprsLocation: null, receiver: () => receiver });
  expect((await locator.getForegroundPermissionsAsync()).granted).toBe(true);

  // The expectation is attached before time moves; otherwise the promise would be rejected with
  // nobody handling it.
  const failure = expect(locator.getCurrentPositionAsync()).rejects.toThrow(
    'The GPS receiver has no fix, and there is no other position.',
  );
  await timing.advance(30_000);
  await failure;
  expect(receiver.listeners.size).toBe(0);
  platform.granted = true;
  platform.next = fixAt(START, 1, 0);
  // Needs no passing of time: the platform answers while the receiver is still being waited for.
  expect(await locator.getCurrentPositionAsync()).toBe(platform.next);

  const seen: number[] = [];
  const watch = await locator.watchPositionAsync({ timeInterval: 5000 }, ({ coords }) => seen.push(coords.latitude));
  platform.moveTo(fixAt(START, 2, 0));
  // With an interval of 5000, the fix at 7000 is dropped, being 2000 after the last one passed;
  // that at 10,000 is measured from 5000 and passes.
  for (const [ms, latitude] of [
    [0, 3],
    [5000, 4],
    [7000, 5],
    [10_000, 6],
  ] as const) {
    receiver.receive(fixAt(START + ms, latitude, 0));
  }
  // Held back, because the receiver has a fresh fix by now.
  platform.moveTo(fixAt(START, 7, 0));
  expect(seen).toEqual([2, 3, 4, 6]);
  watch.remove();
  expect([receiver.listeners.size, platform.watches]).toEqual([0, 0]);
});

// The columns are the accuracy wanted, the provider's status, the accuracy passed on and whether a
// dialog may show. With location switched off the options go through untouched, hence undefined.
test.each([
  ['balanced', { locationServicesEnabled: true, networkAvailable: false }, 'high', false],
  ['bestForNavigation', { locationServicesEnabled: true, networkAvailable: false }, 'bestForNavigation', false],
  ['balanced', { locationServicesEnabled: true, networkAvailable: true }, 'balanced', false],
  ['balanced', { locationServicesEnabled: false, networkAvailable: false }, 'balanced', undefined],
] as const)('a phone that is asked for "%s" with %o looks for "%s"', async (accuracy, status, asked, dialog) => {
  const platform = new FakeLocation();
  platform.getProviderStatus = async () => status;
  const ask = vi.spyOn(platform, 'getCurrentPosition').mockResolvedValue(fixAt(START, 1, 0));
  const locator = new Locator({ timing: new DrivenTime(), platform, aprsLocation: null, receiver: () => null });
  await locator.getCurrentPositionAsync({ accuracy });
  expect(ask.mock.lastCall).toEqual([{ accuracy: asked, mayShowUserSettingsDialog: dialog }]);
});

test('a phone without Google Play services is located by the app’s own module', async () => {
  let tell = (_: WatchedFix) => {};
  const calls: unknown[][] = [];
  const aprsLocation: AprsLocationModule = {
    isPlayServicesAvailable: () => false,
    getLastKnownPosition: async () => null,
    getCurrentPosition: async () => fixAt(START, 1, 0),
    watchPosition: async (...args) => void calls.push(['watch', ...args]),
    clearWatch: async (...args) => void calls.push(['clear', ...args]),
    addListener(_event, listener) {
      tell = listener;
      return { remove: () => calls.push(['deaf']) };
    },
  };
  const platform = new FakeLocation();
  const locator = new Locator({ timing: new DrivenTime(), platform, aprsLocation, receiver: () => null });
  const seen: number[] = [];
  const watch = await locator.watchPositionAsync({}, ({ coords }) => seen.push(coords.latitude));
  // The module tells every listener about every watch; the fix of watch 2 belongs to somebody else
  // and must be left out.
  for (const watchId of [1, 2]) tell({ watchId, fix: fixAt(START, watchId, 0) });
  watch.remove();
  expect(seen).toEqual([1]);
  // Without options a watch has balanced accuracy, 1000 ms and 0 m. The listener goes before the
  // watch is cleared.
  expect(calls).toEqual([['watch', 1, false, 1000, 0], ['deaf'], ['clear', 1]]);
});
