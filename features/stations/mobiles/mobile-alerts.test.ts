/*
 * Tests the alerts about moving stations from the inside out: the assessment of a single station,
 * sweeps that remember whom they announced, the reading of stored encounters, and the watch that
 * ties these to time, position and storage. Most stations stand due north of a point on the
 * equator and drive straight towards it at 100 km/h, so the expected distances and minutes can be
 * worked out by head. Sweeps get their time as an argument and the watch runs on driven time, so
 * nothing waits for a real clock.
 */
import { expect, test } from 'vitest';
import type { OwnPosition } from '../../../engine/features/location';
import { unitsFor } from '../../../foundation/locale/format-measure';
import type { SettingsStore, StationStore } from '../../../storage';
import { DrivenTime, settled } from '../../../test/driven-time';
import type { MobileApproach } from './mobile-approach';
import { assessApproach, DEFAULT_MOBILE_ALERT_PREFS, type MobileCandidate } from './mobile-approach';
import { type MobileEncounter, sanitizeEncounters, sweepMobiles } from './mobile-sweep';
import { mobileAlertsAt } from './mobile-watch';

const NOW = 1_700_000_000_000;
const MINUTE = 60_000;
/**
 * One kilometre in degrees of latitude, by the same 111.195 km to a degree as in the assessment.
 * On the equator it serves for longitude too.
 */
const KM = 1 / 111.195;
const HERE = { latitude: 0, longitude: 0, course: null, speedKnots: null };
const PREFS = { ...DEFAULT_MOBILE_ALERT_PREFS, rangeKm: 20 };
/** In knots. */
const KMH_100 = 100 / 1.852;

/**
 * A station that many kilometres north, heading south to HERE and heard just now. The distance is
 * part of its callsign, so results can be told apart by name.
 */
function mobile(km: number, more: Partial<MobileCandidate> = {}): MobileCandidate {
  const heading = { course: 180, speed: KMH_100, lastPositionAt: NOW, comment: null, status: null };
  return { callsign: `Q0CAR-${km}`, latitude: km * KM, longitude: 0, ...heading, ...more };
}

// With a range of 20 km, 35 km leaves 15 to go, or 9 minutes at 100 km/h; 38.4 km leaves 18.4,
// just over 11 minutes and past the horizon of 10. A report 12 minutes old has its station 20 km
// further on, from 30 to 10; one millisecond more and it is too old. Whoever moves exactly as we
// do never gets closer.
test.each<[what: string, candidate: MobileCandidate, expected: Partial<MobileApproach> | null, own?: object]>([
  ['it is near and comes', mobile(10), { kind: 'inRange', bearing: 0, closestKm: 0, closestInMs: 6 * MINUTE }],
  ['it is near and goes', mobile(10, { course: 0 }), { kind: 'inRange', closestKm: 10, closestInMs: null }],
  ['it is near and says not where it goes', mobile(10, { course: null }), { kind: 'inRange', closestInMs: null }],
  ['it will be here in 9 minutes', mobile(35), { kind: 'closing', enteringInMs: 9 * MINUTE }],
  ['it will be here in 11 minutes', mobile(38.4), null],
  ['it drives past too far away', mobile(25, { longitude: 20.1 * KM }), null],
  ['it walks', mobile(1, { speed: 4.9 }), null],
  ['it has moved on since its last report', mobile(30, { lastPositionAt: NOW - 12 * MINUTE }), { distanceKm: 10 }],
  ['its last report is too old', mobile(1, { lastPositionAt: NOW - 12 * MINUTE - 1 }), null],
  ['its last report was dated by a clock that was ahead', mobile(1, { lastPositionAt: NOW + 60 * MINUTE }), null],
  ['it is near beyond the date line', mobile(0, { longitude: -179.95 }), { bearing: 90 }, { longitude: 179.95 }],
  ['it goes where we go', mobile(25), null, { course: 180, speedKnots: KMH_100 }],
  ['we go there', mobile(25, { course: null }), { enteringInMs: 3 * MINUTE }, { course: 0, speedKnots: KMH_100 }],
])('a station is assessed by how both move: %s', (_, candidate, expected, own) => {
  const approach = assessApproach({ ...HERE, ...own }, candidate, PREFS, NOW);
  if (expected === null) {
    expect(approach).toBeNull();
    return;
  }
  // Checks only the fields a row names. A null approach yields undefined here and so fails.
  for (const [field, value] of Object.entries(expected)) {
    const found = approach?.[field as keyof MobileApproach];
    if (typeof value === 'number') expect(found).toBeCloseTo(value, 3);
    else expect(found).toBe(value);
  }
});

test('only stations with a frequency count when the operator wants one to call on', () => {
  const picky = { ...PREFS, frequencyFilter: 'withFrequency' } as const;
  expect(assessApproach(HERE, mobile(1), picky, NOW)).toBeNull();
  // The comment holds no frequency, so this one has to come from the status.
  const found = assessApproach(HERE, mobile(1, { comment: 'QRV', status: 'QSY 146.52MHz T100' }), picky, NOW);
  expect(found?.frequency).toEqual({ mhz: 146.52, tone: 'T100', label: '146.520 MHz' });
});

/**
 * Keeps the encounters from one sweep to the next, as the rules on repeated alerts depend on them.
 */
function sweeper() {
  let encounters: readonly MobileEncounter[] = [];
  return (minute: number, ...candidates: readonly MobileCandidate[]) => {
    const now = NOW + minute * MINUTE;
    // Stamped with the time of the sweep, so that no station moves on by dead reckoning and each
    // stands at its given distance every time.
    const fresh = candidates.map((candidate) => ({ ...candidate, lastPositionAt: now }));
    const swept = sweepMobiles({
      own: HERE,
      candidates: fresh,
      prefs: PREFS,
      encounters,
      now,
      excluded: new Set(['Q0OWN']),
    });
    encounters = swept.encounters;
    return { listed: swept.approaching.map(callsignOf), told: swept.alerts.map(callsignOf) };
  };
}

function callsignOf({ callsign }: MobileApproach): string {
  return callsign;
}

test('a station is announced once, and again after it has been away for 20 minutes', () => {
  const sweep = sweeper();
  const [near, far, own] = [mobile(5), mobile(25), mobile(1, { callsign: 'Q0OWN-9' })];
  // The far one counts although it is outside: 5 km short of the range is 3 minutes away. The
  // nearest is listed first, whatever the order given, and excluding Q0OWN also leaves out
  // Q0OWN-9.
  expect(sweep(0, far, near, own)).toEqual({ listed: ['Q0CAR-5', 'Q0CAR-25'], told: ['Q0CAR-5', 'Q0CAR-25'] });
  expect(sweep(19, near).told).toEqual([]);
  // The far one was last seen at minute 0, the near one at 19, which makes its gap 19 minutes and
  // one too few.
  expect(sweep(38, near, far).told).toEqual(['Q0CAR-25']);
  // Being seen every ten minutes keeps a station from being announced again, however long ago its
  // alert was.
  for (let minute = 50; minute <= 180; minute += 10) expect(sweep(minute, near).told).toEqual([]);
  expect(sweep(200, near).told).toEqual(['Q0CAR-5']);
});

// Six alerts at minute 0 use up the hour. At minute 60 they still count, at 61 they no longer do,
// and then only the one not yet told of is announced.
test('the seventh station of an hour is listed at once and announced when the hour is over', () => {
  const sweep = sweeper();
  const cars = [1, 2, 3, 4, 5, 6, 7].map((km) => mobile(km));
  expect(sweep(0, ...cars)).toMatchObject({ listed: { length: 7 }, told: { length: 6 } });
  for (let minute = 10; minute <= 60; minute += 10) expect(sweep(minute, ...cars).told).toEqual([]);
  expect(sweep(61, ...cars).told).toEqual(['Q0CAR-7']);
  // The clock was a day ahead.
  expect(sweep(61 - 24 * 60, ...cars).told).toHaveLength(6);
});

test('stored encounters are taken as far as they can be read', () => {
  const good = { callsign: 'Q0CAR', alertedAt: 1, lastQualifiedAt: 2 };
  // Only the first can be used, once trimmed and put in capitals. A missing time, a blank callsign
  // and things that aren't encounters are dropped one by one.
  const stored = [{ ...good, callsign: ' q0car ' }, { ...good, alertedAt: null }, { ...good, callsign: ' ' }, null, 7];
  expect(sanitizeEncounters(stored)).toEqual([good]);
  expect(sanitizeEncounters('{}')).toEqual([]);
});

test('the watch follows a moving station, and stands where a fixed one does', async () => {
  const time = new DrivenTime();
  const kept = new Map<string, unknown>();
  const told: string[] = [];
  // Null means that no sweep has reported yet, an empty list that one found nobody.
  let listed: readonly MobileApproach[] | null = null;
  let filter: object | null = null;
  let move = (_: OwnPosition) => {};
  let home: { latitude: number; longitude: number } | null = null;
  const location = {
    standsAt: () => home,
    subscribePosition(listener: typeof move) {
      move = listener;
      return () => {
        move = () => {};
      };
    },
  };
  const watch = mobileAlertsAt(
    location,
    time,
  )({
    stations: {
      // Always heard just now, so the station never drops out for its age while time is driven on.
      list: async () => [mobile(5, { lastPositionAt: time.now() })],
    } as unknown as StationStore,
    settings: {
      getJson: async (key: string, fallback: unknown) => kept.get(key) ?? fallback,
      setJson: async (key: string, value: unknown) => void kept.set(key, value),
    } as unknown as SettingsStore,
    prefs: () => PREFS,
    units: () => unitsFor('metric'),
    exclude: () => new Set(),
    notify: async ({ callsign }) => void told.push(callsign),
    onSweep: (approaching) => {
      listed = approaching;
    },
    onFilterRange: (range) => {
      filter = range;
    },
  });

  await time.advance(30_000);
  // Sweeps run without an own position too, but list nobody and ask for no filter.
  expect([listed, filter]).toEqual([[], null]);
  move({ latitude: 0.04, longitude: 0, accuracy: null, course: null, speedKnots: null, timestamp: time.now() });
  await settled();
  expect(listed).toHaveLength(1);
  // 20 km of range and 60 of margin make 80. The centre is coarser than the position: 0.04 degrees
  // comes out as 0.
  expect(filter).toEqual({ latitude: 0, longitude: 0, km: 80 });
  expect([told, kept.size]).toEqual([['Q0CAR-5'], 1]);

  // With no new position for 90 seconds and no fixed place, the watch no longer knows where it is.
  await time.advance(90_000);
  expect([listed, filter]).toEqual([[], null]);
  home = { latitude: 0, longitude: 0 };
  await time.advance(30_000);
  expect(listed).toHaveLength(1);
  // Listed again from the fixed place, but not announced a second time.
  expect(told).toHaveLength(1);

  watch.stop();
  // Cleared so that any sweep after the stop would show; 30 seconds were enough for one above.
  listed = null;
  await time.advance(60_000);
  expect(listed).toBeNull();
});
