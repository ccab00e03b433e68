/*
 * Feeds packets into a store at chosen times and checks what its stations, tracks, objects,
 * telemetry, coverage and retention give back. Packets go in through a small helper, which builds
 * a packet with its reception data; further copies of a stored packet go in as provenance, and raw
 * SQL fills in large numbers of rows. Times are milliseconds on a made-up clock, so the order of
 * arrival can differ from the order of time. The store is opened before each test and closed after
 * it; within a test the calls build on one another, so their order matters.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { openTestStore, received } from '../../test/test-store';
import type { AprsStore } from '../aprs-store';
import { HEARD_LIMITS, pruneHeard } from './heard-retention';
import type { CopyMeta } from './packet-log';

const DAY = 86_400_000;

let store: AprsStore;
beforeEach(async () => {
  store = await openTestStore();
});
afterEach(() => store.close());

/**
 * Passes on what ingest resolves to, since some tests read the emergency from it. Without meta a
 * packet counts as heard by radio on "tnc".
 */
const hear = (line: string, at: number, meta: Partial<CopyMeta> = {}) => store.ingest(...received(line, at, meta));

// Arrival order is 2000, 1000, 1500. Position, course and comment come from 2000, the status from
// 1500 because no other report has one, and firstHeardAt goes back to 1000. Latitude 4903.50N is
// 49 + 3.50 / 60 = 49.0583.
test('the newest position holds, whatever order reports arrive in', async () => {
  await hear('Q0ABC-7>APRS,Q0DIG*:!4903.50N/00831.25E>088/036/A=001000first', 2000);
  await hear('Q0ABC-7>APRS:!5003.50N/00831.25E-late', 1000, { transportId: 'aprs-is', isLocalRF: false });
  await hear('Q0ABC-7>APRS:>just a status', 1500);
  expect(await store.stations.get('q0abc-7')).toMatchObject({
    latitude: expect.closeTo(49.0583, 3),
    course: 88,
    comment: 'first',
    status: 'just a status',
    packetCount: 3,
    firstHeardAt: 1000,
    lastHeardAt: 2000,
    lastPositionAt: 2000,
    heardRF: true,
    heardInternet: true,
    heardOn: ['tnc', 'aprs-is'],
    lastTocall: 'APRS',
    lastPath: null,
  });
  // The late report does not become the current position, but it takes its place in the track by
  // time.
  expect((await store.stations.track('Q0ABC-7')).map((point) => point.at)).toEqual([1000, 2000]);

  // A newer position replaces course and altitude even with nothing, while the status, which came
  // in a report of its own, stays.
  await hear('Q0ABC-7>APRS:!4903.50N/00831.25E>', 3000);
  expect(await store.stations.get('Q0ABC-7')).toMatchObject({ course: null, altitude: null, status: 'just a status' });
});

// The position of 0 s comes again at 200 s through Q0SLOW. That copy counts as a packet and as
// being heard, yet the station stays where it was at 60 s and the track gets no third point.
test('a report that was held back on its way moves no station back', async () => {
  const [first, second] = ['!4903.50N/00831.25E>088/036', '!4904.50N/00832.25E>088/036'];
  await hear(`Q0CAR>APRS,WIDE2-1,qAR,Q0GATE:${first}`, 0, { transportId: 'aprs-is', isLocalRF: false });
  await hear(`Q0CAR>APRS,WIDE2-1:${second}`, 60_000);
  await hear(`Q0CAR>APRS,Q0SLOW*:${first}`, 200_000);
  const { stations } = store;
  expect(await stations.get('Q0CAR')).toMatchObject({ lastPositionAt: 60_000, lastHeardAt: 200_000, packetCount: 3 });
  expect((await stations.track('Q0CAR')).map(({ at }) => at)).toEqual([0, 60_000]);
  // The point at 0 s came by internet first; it belongs to the radio track because of the later
  // copy over the air.
  expect((await stations.tracks(['Q0CAR'], { origin: 'rf' })).get('Q0CAR')).toHaveLength(2);

  // The slow digipeater may be the only one that has heard the car in between, and is no faster for it.
  const [between, beyond] = ['!4904.00N/00831.75E>088/036', '!4905.50N/00833.25E>088/036'];
  // This place is new when Q0SLOW brings it, but the last report through Q0SLOW, at 230 s, only
  // repeats the place of 60 s and must not replace the one of 220 s.
  await hear(`Q0CAR>APRS,Q0SLOW*:${between}`, 210_000);
  await hear(`Q0CAR>APRS,WIDE2-1:${beyond}`, 220_000);
  await hear(`Q0CAR>APRS,Q0SLOW*:${second}`, 230_000);
  expect(await stations.get('Q0CAR')).toHaveProperty('lastPositionAt', 220_000);

  // Of two links, such as two servers, one may be slow. What it brings after the newest report is newer.
  const slow = { transportId: 'slow' };
  // On this link the place already known from 210 s may just be late, so it does not count as a
  // return.
  await hear(`Q0CAR>APRS,WIDE2-1:${between}`, 240_000, slow);
  expect(await stations.get('Q0CAR')).toHaveProperty('lastPositionAt', 220_000);
  // The last argument is the time of the packet as first stored, 220 s; the copy itself came at
  // 250 s. It shows that the slow link has caught up, so the same place at 260 s is accepted as
  // news.
  await store.addProvenance(...received(`Q0CAR>APRS,WIDE2-1:${beyond}`, 250_000, slow), 220_000);
  await hear(`Q0CAR>APRS,WIDE2-1:${between}`, 260_000, slow);
  expect(await stations.get('Q0CAR')).toHaveProperty('lastPositionAt', 260_000);

  // Whoever comes back later or stands there is there, and so is the station itself, who is in a recording, and who was
  // heard elsewhere by the same way.
  const standing = '!4903.50N/00831.25E>088/000';
  // Each row has to move the station at its own time, although its place was reported before. The
  // rows at 770 s and 780 s repeat places only 70 s and 20 s old, but Q0DIG had brought another
  // place in between.
  for (const [line, at, meta] of [
    [first, 700_000, {}],
    [standing, 710_000, {}],
    [second, 720_000, {}],
    [standing, 730_000, {}],
    [second, 740_000, { fromCapture: true }],
    [standing, 750_000, {}],
    [second, 760_000, { sentByUs: true }],
    [first, 770_000, {}],
    [second, 780_000, {}],
  ] as const) {
    await hear(`Q0CAR>APRS${line === standing ? '' : ',Q0DIG*'}:${line}`, at, meta);
    expect(await stations.get('Q0CAR')).toHaveProperty('lastPositionAt', at);
  }
});

// Radio hears nothing until 102 s, and then only a copy of the held-back report that the internet
// brought at 100 s.
test('a car that radio hears only late, after the internet, has a place on a map of what radio hears', async () => {
  const internet = { transportId: 'aprs-is', isLocalRF: false };
  const first = '!4903.50N/00831.25E>088/036';
  await hear(`Q0CAR>APRS,WIDE2-1,qAR,Q0GATE:${first}`, 0, internet);
  await hear('Q0CAR>APRS,WIDE2-1,qAR,Q0GATE:!4904.50N/00832.25E>088/036', 60_000, internet);
  await hear(`Q0CAR>APRS,Q0SLOW*,qAR,Q0GATE:${first}`, 100_000, internet);
  await store.addProvenance(...received(`Q0CAR>APRS,Q0SLOW*,Q0DIG*:${first}`, 102_000), 100_000);
  // The place is dated 0, when it was first reported, and not 100 s or 102 s, when its late copies
  // came.
  expect(await store.stations.latestPositions(['Q0CAR'], 'rf')).toMatchObject(new Map([['Q0CAR', { at: 0 }]]));
});

test('whoever has lost the fix is heard and stays where they were, and a ship close to 0°, 0° is there', async () => {
  const { stations, coverage } = store;
  await hear('Q0SOS>APRS:!4903.50N/00831.25E>088/036', 1000);
  // This Mic-E packet renews symbol, comment and status but brings no usable position, so speed 36
  // and the position time of 1000 stay from the report before.
  const { emergency } = await hear('Q0SOS>000PP0,Q0DIG*:`vX\x1cl \x1c[/lost', 2000);
  expect(emergency).toEqual({ callsign: 'Q0SOS' });
  expect(await stations.get('Q0SOS')).toMatchObject({
    ...{ latitude: expect.closeTo(49.0583, 3), speed: 36, lastPositionAt: 1000 },
    ...{ symbol: { table: '/', code: '[' }, comment: 'lost', micEStatus: 'Emergency', lastHeardAt: 2000 },
  });
  expect(await stations.track('Q0SOS')).toHaveLength(1);
  // Although Q0DIG repeated the packet, without a place it adds nothing to the coverage. The two
  // ship reports below, also through Q0DIG, do count.
  expect(await coverage.list()).toEqual([]);

  // The index serves as the time, so 0 must hold as a time as well as a longitude. The second
  // place has blanks for its last digits, which is how APRS gives a less exact position.
  for (const [at, place] of ['0000.01N/00000.00Es', '0000.0 N/00000.0 Es'].entries()) {
    await hear(`Q0SHIP>APRS,Q0DIG*:!${place}`, at);
    expect(await stations.get('Q0SHIP')).toMatchObject({ longitude: 0, lastPositionAt: at });
  }
  expect(await coverage.list()).toMatchObject([{ hits: 2 }]);
});

// Integer division gives up to seven rows the same time, and the latitude is simply the row's
// number, so that a lost, doubled or swapped row shows.
test('a long track is whole, also where several reports came at the same time', async () => {
  await store.db.execute(
    `WITH RECURSIVE numbers (i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM numbers WHERE i < 11999)
     INSERT INTO positions (call, ssid, at, latitude, longitude) SELECT 'Q0ABC', 7, i / 7, i, 0 FROM numbers`,
  );
  // The newest 11,000 of 12,000 rows are 1000 to 11,999, oldest first. The limit cuts through a
  // group: rows 994 to 1000 share the time 142, and only row 1000 may stay.
  const track = await store.stations.track('Q0ABC-7', { limit: 11_000 });
  expect(track.map(({ latitude }) => latitude)).toEqual(Array.from({ length: 11_000 }, (_, i) => 1000 + i));
});

// Each station sends its own name as comment, so a mix-up of two shows. Splitting Q0ABC-B at its
// dash would give call Q0ABC with SSID 0, the key of plain Q0ABC.
test('finds each station by the name it goes by', async () => {
  for (const source of ['Q0ABC', 'Q0ABC-7', 'Q0ABC-B', 'Q0ABCDEFG']) {
    await hear(`${source}>APRS:!4903.50N/00831.25E>${source}`, 1000);
  }
  for (const name of ['Q0ABC', 'Q0ABC-7', 'Q0ABC-B', 'Q0ABCDEFG']) {
    expect((await store.stations.get(name.toLowerCase()))?.comment).toBe(name);
    expect(await store.stations.track(name)).toHaveLength(1);
    expect((await store.stations.latestPositions([name], 'rf')).has(name)).toBe(true);
  }
  await store.pins.pin('q0abc-b', 1);
  const pinned = (await store.stations.list()).filter((station) => station.pinned);
  expect(pinned.map((station) => station.callsign)).toEqual(['Q0ABC-B']);
  // Q0ABC-B is stored whole as a call of its own and so is not among the SSIDs of Q0ABC.
  expect((await store.stations.ssids('Q0ABC')).map((station) => station.callsign)).toEqual(['Q0ABC', 'Q0ABC-7']);
});

// Compares by identity: an unchanged station must be the very same object in the next list, and a
// changed one a new object.
test('the list reads again what changed, and keeps the rest as it was', async () => {
  for (const source of ['Q0ABC', 'Q0XYZ', 'Q0PIN', 'Q0ECHO']) await hear(`${source}>APRS:>a`, 1000);
  const before = await store.stations.list();
  expect((await store.stations.list()).every((station, index) => station === before[index])).toBe(true);
  // The time is again 1000, so a change has to be noticed without a newer time to show it. Pinning
  // and a further copy from another link must be noticed too.
  await hear('Q0XYZ>APRS:>b', 1000);
  await store.pins.pin('Q0PIN', 1);
  await store.addProvenance(...received('Q0ECHO>APRS:>a', 1000, { transportId: 'aprs-is', isLocalRF: false }), 0);
  const after = await store.stations.list();
  expect(
    after
      .filter((station) => !before.includes(station))
      .map((station) => station.callsign)
      .toSorted(),
  ).toEqual(['Q0ECHO', 'Q0PIN', 'Q0XYZ']);
  expect(after.find((station) => station.callsign === 'Q0XYZ')?.status).toBe('b');
});

// The report of 900 is older than the normal one of 1000 and raises nothing. The one of 2000
// changes the status and is told; at 3000 the emergency is already known.
test('tells of an emergency once', async () => {
  const emergency = 'Q0SOS>490350:`123456[/';
  const normal = 'Q0SOS>TY0350:`123456[/';
  const told = [];
  for (const [line, at] of [
    [normal, 1000],
    [emergency, 900],
    [emergency, 2000],
    [emergency, 3000],
  ] as const) {
    told.push((await hear(line, at)).emergency?.callsign);
  }
  // Mic-E carries data in the destination address, so there is no tocall to keep.
  expect(await store.stations.get('Q0SOS')).toMatchObject({ micEStatus: 'Emergency', lastTocall: null });
  expect(told).toEqual([undefined, undefined, 'Q0SOS', undefined]);
});

test('objects belong to their name, and the newest report rules', async () => {
  // An object name fills nine characters, and "*" marks a live object, "_" a killed one. The
  // timestamp is the same in all, so the time of hearing has to decide.
  const object = (name: string, live: string, rest: string) => `;${name.padEnd(9)}${live}092345z${rest}`;
  await hear(`Q0ABC>APRS:${object('Camp', '*', '4903.50N/00831.25E;088/036tents')}`, 2000);
  await hear(`Q0XYZ>APRS:${object('Camp', '_', '4903.50N/00831.25E;gone')}`, 1000);
  expect(await store.stations.get('Q0ABC')).toBeUndefined();
  // The kill of 1000 is older than the report of 2000: it is counted, but changes neither owner
  // nor state.
  expect(await store.objects.list()).toMatchObject([{ name: 'Camp', owner: 'Q0ABC', packetCount: 2, course: 88 }]);
  await hear(`Q0XYZ>APRS:${object('Camp', '_', '4903.50N/00831.25E;')}`, 3000);
  expect(await store.objects.list()).toEqual([]);
  // A killed object leaves the list but can still be fetched by name, with spaces around it
  // ignored. Its course is null because the newest report has none.
  expect(await store.objects.get(' Camp ')).toMatchObject({ live: false, owner: 'Q0XYZ', course: null });
});

test('after the clock was ahead, a station is where it was heard last, and so ends its track', async () => {
  const HOUR = 3_600_000;
  for (const [minutes, at] of [
    ['01', HOUR],
    ['02', HOUR + 60_000],
    ['03', 120_000],
    ['04', 180_000],
  ] as const) {
    // Unlike the late reports in the tests above, these are ingested as live, so an earlier time
    // means that the clock was set back. Both points from the hour ahead must then leave the
    // track.
    const [packet, meta] = received(`Q0CAR>APRS:!49${minutes}.00N/00831.25E>`, at);
    await store.ingestAll([{ packet, meta, live: true }]);
  }
  const { stations } = store;
  expect((await stations.track('Q0CAR')).map(({ at }) => at)).toEqual([120_000, 180_000]);
  expect((await stations.tracks(['Q0CAR'])).get('Q0CAR')).toHaveLength(2);
  expect((await stations.latestPositions(['Q0CAR'], 'rf')).get('Q0CAR')?.at).toBe(180_000);
});

test('tracks are of stations that moved, thinned to what a map can show', async () => {
  for (let minute = 0; minute < 59; minute++) {
    const minutes = String(minute).padStart(2, '0');
    await hear(`Q0CAR>APRS:!49${minutes}.00N/00831.25E>`, minute * 60_000);
    await hear('Q0HOME>APRS:!4903.50N/00831.25E-', minute * 60_000, { transportId: 'aprs-is', isLocalRF: false });
  }
  // Q0HOME was heard just as often but never moved, and Q0NONE was never heard, so neither gets a
  // track.
  const tracks = await store.stations.tracks(['Q0CAR', 'Q0HOME', 'Q0NONE'], { since: 60_000, maxPointsPerStation: 5 });
  expect([...tracks.keys()]).toEqual(['Q0CAR']);
  // From minute 1 on there are 58 points. Five evenly spread ones lie 57 / 4 = 14.25 apart, at 1,
  // 15.25, 29.5, 43.75 and 58, so the first and last stay.
  expect(tracks.get('Q0CAR')?.map((point) => point.at / 60_000)).toEqual([1, 15, 30, 44, 58]);
  expect(await store.stations.latestPositions(['Q0CAR', 'Q0HOME'], 'is')).toHaveProperty('size', 1);
});

test('telemetry keeps the newest of each definition', async () => {
  // Q0WX sends the definitions, but they belong to the addressee, Q0WX-7, under which they are
  // read below.
  const define = (text: string, at: number) => hear(`Q0WX>APRS::Q0WX-7   :${text}`, at);
  await define('PARM.Battery,,Temp', 100);
  await define('PARM.Old', 50);
  await define('EQNS.0,0.1,5', 100);
  await define('BITS.10100000,Solar', 100);
  await define('BITS.01', 200);
  const definitions = await store.telemetry.get('Q0WX-7');
  // An empty name is null, like one not sent. The equation that was not sent defaults to b = 1,
  // which leaves the value as it is.
  expect(definitions?.names.slice(0, 4)).toEqual(['Battery', null, 'Temp', null]);
  expect(definitions?.equations.slice(0, 2)).toEqual([
    { a: 0, b: 0.1, c: 5 },
    { a: 0, b: 1, c: 0 },
  ]);
  // The newer BITS replaces the older one whole: its missing title clears "Solar", and the third
  // bit is false although the older text had a 1 there.
  expect(definitions).toMatchObject({ unitsAt: null, bitsAt: 200, projectTitle: null });
  expect(definitions?.bitSense.slice(0, 3)).toEqual([false, true, false]);
});

test('retention forgets by age, but nobody that the operator keeps', async () => {
  for (const source of ['Q0OLD', 'Q0PIN', 'Q0OWN-9', 'Q0PAL-7', 'Q0PAL-8']) await hear(`${source}>APRS:>hi`, 1000);
  // Sending an object does not count as hearing the station: Q0OLD still goes, as last heard at
  // 1000.
  await hear('Q0OLD>APRS:;Gone     _092345z4903.50N/00831.25E;', 9 * DAY);
  await hear('Q0NEW>APRS:>hi', 10 * DAY);
  await store.pins.pin('Q0PIN', 1);
  // The thread is named after the call alone, and the message in it says which of its stations wrote.
  store.filing.setGroupPeerSsids(true);
  await hear('Q0PAL-7>APRS::Q0OWN    :hello', 1000);
  await hear('Q0WX>APRS::BLN1     :Gale warning', 1000);

  const options = { now: 10.5 * DAY, cutoff: 5 * DAY, ownCalls: ['Q0OWN'] };
  // The three stations are Q0OLD, Q0PAL-8 and Q0WX, whose bulletin does not keep it. The object
  // goes although it was heard on day 9, after the cutoff of day 5, because it is killed.
  expect(await pruneHeard(store.db, options)).toEqual({
    stationsPruned: 3,
    objectsPruned: 1,
    telemetryDefinitionsPruned: 0,
  });
  const kept = (await store.stations.list()).map((station) => station.callsign).toSorted();
  expect(kept).toEqual(['Q0NEW', 'Q0OWN-9', 'Q0PAL-7', 'Q0PIN']);
});

// Rows run from 0 to the limit plus 4, five more than allowed. The pinned Q0 is the oldest but
// stays, so Q1 to Q5 go and the list, newest first, ends with Q6 and Q0.
test('retention makes room by number even when nothing grows old', async () => {
  await store.db.execute(
    `WITH RECURSIVE n (i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < ?)
     INSERT INTO stations (call, ssid, first_heard_at, last_heard_at) SELECT 'Q' || i, 0, i, i FROM n`,
    [HEARD_LIMITS.stations + 4],
  );
  await store.pins.pin('Q0', 1);
  const { stationsPruned } = await pruneHeard(store.db, { now: 0, cutoff: null, ownCalls: [] });
  expect(stationsPruned).toBe(5);
  expect((await store.stations.list({ limit: 30_000 })).slice(-2).map((s) => s.callsign)).toEqual(['Q6', 'Q0']);
});
