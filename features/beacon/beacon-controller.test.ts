/*
 * Runs a driven station through ordinary beacons, calls for help and all-clears on a clock that
 * the tests move by hand, and judges it by the packets that reach its radio and its internet link
 * and by the state that the app shows. A test puts its station in one shared variable, mostly
 * through startBeaconing, then changes the configuration, the location or the links and lets time
 * pass with sentIn, which answers the radio packets of that span alone. The clock is driven but
 * the sockets are not, so the helpers also wait for sends to finish. Tests of a restart stop the
 * first station themselves and hand its clock and database to the second.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { AppConfig } from '../../config/app-config';
import { parseCallsign, parseLine } from '../../core';
import { readAppLog } from '../../foundation/logs/app-log';
import { type DrivenStation, IS_CHANNEL, RADIO_CHANNEL, startDrivenStation, until } from '../../test/driven-station';
import { DrivenTime, settled } from '../../test/driven-time';
import { FakeLocation, fixAt, locationIn } from '../../test/fake-location';
import { lentBrowser } from '../location/lent-browsers';
import { beaconsAt } from './beacon-controller';
import { emergencyFrame } from './beacon-frames';
import { standingAt } from './beacon-gps';
import { type BeaconProfile, defaultBeaconProfile } from './beacon-profile';
import type { RunningBeacon } from './beacon-status';
import { owedAllClears } from './emergency-beacon';
import { allClearWaits, isUnheard } from './unheard-emergency';

const GPS_BEACON = defaultBeaconProfile({ symbolTable: '/', symbolCode: '>', path: ['WIDE1-1'] });
/**
 * The typed home of most tests. In packets 48.2 degrees reads 4812.00N, as 0.2 × 60 is 12 minutes,
 * and 16.37 reads 01622.20E, as 0.37 × 60 is 22.2. Tests spread this record into a new one to vary
 * it, since they all share it.
 */
const FIXED_BEACON: BeaconProfile = {
  ...GPS_BEACON,
  source: 'fixed',
  fixedLatitude: 48.2,
  fixedLongitude: 16.37,
  rateMode: 'fixed',
  intervalSeconds: 600,
  comment: 'at home',
};

let station: DrivenStation;
// Stops whichever station the variable holds at the end, so a test that puts a second one there
// has to stop the first before.
afterEach(() => station.stop());

/** A phone with a GPS, the browser of a computer that stands still, or a desktop host. */
async function startBeaconing(
  config: Partial<AppConfig>,
  device: FakeLocation | null = null,
  standsStill = device === null,
): Promise<void> {
  // The location feature and the station have to run on the same clock: fixes are stamped with its
  // time, and their age counts.
  const time = new DrivenTime();
  const { feature, forBeacons } = locationIn(time, device, standsStill);
  // What a test passes in config replaces the beacons given here. Beaconing itself is not switched
  // on, so a test that wants it says so.
  station = await startDrivenStation({
    time,
    config: { beacons: [FIXED_BEACON], ...config },
    features: { location: feature, beacons: beaconsAt(forBeacons) },
  });
  // Waits for the links where the app counts as configured, so that the first beacon of a test
  // finds them open.
  if (station.app.configured) await station.connected();
}

/** Lets time go by, and tells what the radio sent meanwhile. */
async function sentIn(seconds: number): Promise<readonly string[]> {
  // Packets from before the call are left out by their count. A packet that went out between two
  // calls of sentIn is therefore in neither answer, and a test finds it in station.radio.packets.
  const before = station.radio.packets.length;
  await station.time.advance(seconds * 1000);
  await quiet();
  return station.radio.packets.slice(before);
}

/** What is on its way over the sockets has arrived. */
async function quiet(): Promise<void> {
  // Without a beacons holding there is nothing to wait for: the optional chain gives undefined,
  // which ends the wait at once.
  await until(() => !station.engine.holdings.beacons?.isSending);
  await settled();
}

/** Answers how the disk goes on. */
function hangDisk(): () => Promise<void> {
  // The executor of a promise runs at once, so goOn is set before anybody can call it, which is
  // what the exclamation mark tells the compiler.
  let goOn!: () => void;
  const hanging = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  // The transaction stays open as long as its promise is pending, and that is how the disk hangs.
  // The function that is returned lets it finish and hands back its promise, so a test can wait
  // until the database is free again.
  const written = station.engine.holdings.store!.db.transaction(() => hanging);
  return () => {
    goOn();
    return written;
  };
}

function running(): RunningBeacon {
  // Narrows the state to the running kind, and fails with the name of the other kind instead of a
  // missing property. Each call reads the state anew, so a record kept from earlier may be out of
  // date.
  const { beacon } = station.app;
  if (beacon.kind !== 'running') throw new Error(`beaconing is ${beacon.kind}`);
  return beacon;
}

test('a fixed station beacons at its interval with no window open, until it is switched off', async () => {
  await startBeaconing({ beaconing: true });
  expect(await sentIn(15)).toEqual([expect.stringMatching(/^Q0OWN>\w+,WIDE1-1:=4812\.00N\/01622\.20E>at home$/)]);
  expect(station.internet.packets).toHaveLength(1);
  // The first beacon went out within 15 seconds, so the second is due between 600 and 615. Up to
  // 15 + 570 = 585 seconds there must be silence, and the 30 seconds after that reach the due
  // time.
  expect(await sentIn(570)).toEqual([]);
  expect(await sentIn(30)).toHaveLength(1);
  expect(running()).toMatchObject({ beaconCount: 2, error: null, lastSentLatitude: 48.2 });

  // Somebody sets the clock right.
  station.time.setClock(-86_400_000);
  // The clock has jumped by 86,400,000 milliseconds, a whole day. One beacon within 615 seconds
  // shows that the interval goes by the time that has passed: measured by the clock, the next one
  // would be a day away.
  expect(await sentIn(615)).toHaveLength(1);

  await station.app.stopBeaconing();
  expect(await sentIn(3600)).toEqual([]);
  expect(station.app.beacon).toEqual({ kind: 'off' });
});

test('the station stays where it is while it beacons for others', async () => {
  const elsewhere: BeaconProfile = { ...FIXED_BEACON, fixedLatitude: 47 };
  const object: BeaconProfile = { ...elsewhere, id: 'beacon-2', kind: 'object', objectName: 'Lake' };
  const hut: BeaconProfile = { ...elsewhere, id: 'beacon-3', callsign: 'Q0OWN-3' };
  await startBeaconing({ beacons: [FIXED_BEACON, object, hut], beaconing: true });
  expect(await sentIn(15)).toHaveLength(3);
  // All three are counted, but the place of the station comes from the beacon under its own
  // callsign: 48.2, and not the 47 of the object and the hut.
  expect(running()).toMatchObject({ beaconCount: 3, lastSentLatitude: 48.2 });
});

test('links that are just opening are no trouble, and one that never does holds up no beacon', async () => {
  await startBeaconing({});
  const { channels } = station.app.config;
  // Taking the channels away and giving them back opens the links anew, this time to a server that
  // says nothing.
  await station.app.updateConfig({ channels: [] });
  station.internet.silent = true;
  await station.app.updateConfig({ channels });
  await station.app.startBeaconing();
  // Read right after the start, while the links are still opening: no error may show yet. The
  // beacon then goes out over the radio within 15 seconds, without the silent link.
  expect(running()).toMatchObject({ error: null, beaconCount: 0 });
  expect(await sentIn(15)).toHaveLength(1);
});

test('a moving station beacons by its speed and at once after a corner, a parked one seldom', async () => {
  const phone = new FakeLocation();
  await startBeaconing({ beacons: [GPS_BEACON], beaconing: true }, phone);
  let [latitude, longitude] = [48, 16];
  /** Beacons of a drive with a fix every 5 seconds. */
  const drive = async (seconds: number, heading: number, speed: number) => {
    const sent: string[] = [];
    for (let passed = 0; passed < seconds; passed += 5) {
      // Turns metres into degrees, with 111,195 metres to a degree of latitude. At 30 m/s a step
      // of 5 seconds is 150 metres, or about 0.00135 degrees.
      const degrees = (speed * 5) / 111_195;
      // A degree of longitude shrinks with the cosine of the latitude. At 48 degrees the cosine is
      // about 0.669, so the same 150 metres eastwards are about 0.00202 degrees.
      if (heading === 0) latitude += degrees;
      else longitude += degrees / Math.cos((latitude * Math.PI) / 180);
      phone.moveTo(fixAt(station.time.now(), latitude, longitude, { heading, speed }));
      sent.push(...(await sentIn(5)));
    }
    return sent;
  };
  // 52 knots and more: every 90 seconds.
  expect(await drive(265, 0, 30)).toHaveLength(3);
  const [corner, ...more] = await drive(30, 90, 30);
  // The 30 seconds after the corner hold exactly one packet. It carries the new course, 090, and
  // the speed in knots: 30 m/s is 58.3, written 058.
  expect([corner, more]).toEqual([expect.stringMatching(/E>090\/058/), []]);
  await drive(15, 90, 0);
  // Silence for 1740 seconds and one packet in the next 60 put the interval of a parked station at
  // about half an hour, counted from the beacon at the corner.
  expect(await sentIn(1740)).toEqual([]);
  expect(await sentIn(60)).toHaveLength(1);
});

test('whoever asks for the position gets it, and not the objects of the station with it', async () => {
  const object: BeaconProfile = { ...FIXED_BEACON, id: 'beacon-2', kind: 'object', objectName: 'Lake' };
  await startBeaconing({ beacons: [FIXED_BEACON, object], answerPositionQueries: true });
  // The addressee of an APRS message is padded with blanks to nine characters, hence the four
  // after Q0OWN.
  await station.hearOnAir('Q1ABC>APRS::Q0OWN    :?APRSP');
  expect(await sentIn(5)).toEqual([]);
  // The answer was out before hearOnAir returned, so sentIn, which counts from its own start, no
  // longer sees it. The whole list is compared instead, which also shows that the object was not
  // sent with it.
  expect(station.radio.packets).toEqual([expect.stringMatching(/:=4812.*at home$/)]);
});

test('no settings have the station beacon with every fix', async () => {
  const phone = new FakeLocation();
  const smart = { ...GPS_BEACON.smart, fastRateSeconds: 0, slowRateSeconds: 0, minTurnSeconds: 0 };
  await startBeaconing({ beacons: [{ ...GPS_BEACON, smart }], beaconing: true }, phone);
  let sent = 0;
  for (let second = 0; second < 30; second++) {
    phone.moveTo(fixAt(station.time.now(), 48 + second / 1000, 16, { speed: 30, heading: 0 }));
    sent += (await sentIn(1)).length;
  }
  // Thirty fixes at one a second, with every interval set to zero, may still give seven packets at
  // most. The test asks for some lower limit and leaves its exact size open.
  expect(sent).toBeLessThan(8);
});

test('a GPS that goes quiet leaves a parked station on the air, and a moving one for one interval more', async () => {
  const phone = new FakeLocation();
  const everyTwoMinutes: BeaconProfile = { ...GPS_BEACON, rateMode: 'fixed', intervalSeconds: 120 };
  await startBeaconing({ beacons: [everyTwoMinutes], beaconing: true }, phone);
  phone.moveTo(fixAt(station.time.now(), 48, 16, { speed: 15, heading: 90 }));
  // 15 m/s is 29.2 knots, hence 029. The next packet must lack this speed, because by then no
  // fresh fix backs it.
  expect(await sentIn(10)).toEqual([expect.stringContaining('>090/029')]);
  // The next is sent as stopped; then nobody knows where it is.
  expect(await sentIn(150)).toEqual([expect.not.stringContaining('/029')]);
  expect(await sentIn(600)).toEqual([]);
  // Two fixes at once make one beacon, and an iPhone that doesn't know its heading says -1.
  phone.moveTo(fixAt(station.time.now() - 5000, 48.1, 16, { heading: -1 }));
  phone.moveTo(fixAt(station.time.now(), 48.1, 16, { heading: -1 }));
  // The comment follows straight after the symbol, so neither a course nor a speed was written for
  // a heading of -1. The older of the two fixes makes no packet of its own.
  expect(await sentIn(10)).toEqual([expect.stringContaining('/01600.00E>via ')]);
  // No further fix comes, yet the beacons go on, because the last one showed no movement. After
  // the fix with a speed, the same quiet phone led to 600 seconds of silence.
  expect(await sentIn(1180)).toHaveLength(8);
});

test.each(['', 'N0CALL', 'N0CALL-7'])('the callsign "%s" never goes on the air', async (callsign) => {
  await startBeaconing({ callsign, beaconing: true });
  // Tries each way onto the air: the stored switch, the start by hand and a single beacon. The
  // wait of 1300 seconds is longer than two intervals of 600, so a beacon that was merely late
  // would show.
  await station.app.startBeaconing();
  expect(await station.app.beaconNow()).toMatch(/callsign/);
  expect(await sentIn(1300)).toEqual([]);
  expect(station.internet.packets).toEqual([]);
});

test('an emergency is called every minute, and taken back once for each SSID that it was called with', async () => {
  await startBeaconing({});
  // Null means that the call went out; otherwise the answer is a text that says what is in the
  // way.
  expect(await station.app.activateEmergency('2 aboard')).toBeNull();
  await quiet();
  const [call, ...others] = station.radio.packets;
  expect(others).toEqual([]);
  expect(parseLine(call!)).toMatchObject({ micEStatus: 'Emergency', comment: 'EMERGENCY 2 aboard^A' });
  // Calls are due 60, 120 and 180 seconds after the first. The first 45 seconds hold none, and up
  // to 45 + 130 = 175 there are two.
  expect(await sentIn(45)).toEqual([]);
  expect(await sentIn(130)).toHaveLength(2);
  // The ordinary beacons are switched off.
  expect(station.radio.packets.filter((packet) => packet.endsWith('at home'))).toEqual([]);
  // Changing the SSID in the middle of an emergency means that two callsigns have called, and that
  // listeners must be told of the end under both.
  await station.app.updateConfig({ callsign: 'Q0OWN-7' });
  await station.connected();
  expect(await sentIn(60)).toHaveLength(1);

  // Ended twice at the same moment, as by two taps. The list below must still hold one all-clear
  // for each callsign, not two.
  await Promise.all([station.app.deactivateEmergency(), station.app.deactivateEmergency()]);
  await quiet();
  expect(station.radio.packets.filter((packet) => packet.endsWith('EMERGENCY CANCELLED'))).toEqual([
    expect.stringMatching(/^Q0OWN>.*:=4812.00N\/01622.20E>/),
    expect.stringMatching(/^Q0OWN-7>.*:=4812.00N\/01622.20E>/),
  ]);
  expect(await sentIn(600)).toEqual([]);
});

test('a hidden page, whose timers run about once a minute, calls for help each time', async () => {
  await startBeaconing({});
  await station.app.activateEmergency('');
  await quiet();
  // The middle span is 4 milliseconds short of a minute. A rule that waits for 60,000 milliseconds
  // in full would skip that wake-up and leave two minutes between calls.
  for (const passed of [60_005, 59_996, 60_004]) {
    station.time.sleep(passed);
    // Lets no further time pass: sentIn(0) merely waits until what the wake-up has set off is
    // sent.
    expect(await sentIn(0)).toHaveLength(1);
  }
});

test('neither a beacon, nor a call for help and its end, nor that of a link waits for a disk that hangs', async () => {
  await startBeaconing({ beaconing: true });
  const { hub } = station.engine.holdings;
  // From here on no write to the database gets through. The promises of the call, its end and the
  // change of channels are kept and not awaited, since they may wait for the disk, and the test
  // looks at the packets and the links instead.
  const goOn = hangDisk();
  expect(await sentIn(20)).toHaveLength(1);
  const calling = station.app.activateEmergency('2 aboard');
  await until(() => station.radio.packets.length === 2);
  const ending = station.app.deactivateEmergency();
  expect(await sentIn(5)).toEqual([expect.stringContaining('EMERGENCY CANCELLED')]);
  const closing = station.app.updateConfig({ channels: [] });
  await until(() => hub!.list().length === 0);
  // The disk has to go on first; after that the kept promises can finish.
  await Promise.all([goOn(), calling, ending, closing]);
});

test.each([
  ['a phone', new FakeLocation()],
  ['a computer', null],
])('%s that is started again goes on calling for help, also while the disk hangs', async (_, phone) => {
  // An emergency that is active in the configuration from the start stands for a station that was
  // restarted in the middle of one.
  await startBeaconing({ emergencyActive: true }, phone);
  const goOn = hangDisk();
  // The computer has no location to move and calls from its typed place.
  phone?.moveTo(fixAt(station.time.now(), 48, 16));
  expect(await sentIn(20)).toEqual([expect.stringContaining('EMERGENCY')]);
  await goOn();
});

test('a beacon that is just being prepared when somebody calls for help doesn’t take the call back', async () => {
  await startBeaconing({ beaconing: true });
  const goOn = hangDisk();
  // Moves the clock without waiting for a send to finish, unlike sentIn, so that the ordinary
  // beacon can still be in the works when the call begins.
  await station.time.advance(15_000);
  const calling = station.app.activateEmergency('');
  const sent = await sentIn(5);
  await Promise.all([goOn(), calling]);
  // The five seconds hold the call and nothing after it. An ordinary position that followed would
  // show listeners a station without an emergency.
  expect(sent).toEqual([expect.stringContaining('EMERGENCY')]);
});

test('no beacon of the station takes its call for help back, also when somebody asks where it is', async () => {
  const often: BeaconProfile = { ...FIXED_BEACON, intervalSeconds: 30 };
  const object: BeaconProfile = { ...often, id: 'beacon-2', kind: 'object', objectName: 'Lake' };
  await startBeaconing({ beacons: [often, object], beaconing: true, answerPositionQueries: true });
  await station.app.activateEmergency('2 aboard');
  await station.hearOnAir('Q1ABC>APRS::Q0OWN    :?APRSP');
  await sentIn(180);
  // What parseLine cannot read becomes an empty list, which flatMap drops.
  const sent = station.radio.packets.flatMap((packet) => parseLine(packet) ?? []);
  // Objects go on during an emergency, as they say nothing about the state of the station itself.
  expect(sent.filter(({ type }) => type === 'object').length).toBeGreaterThan(3);
  const places = sent.filter(({ type }) => type === 'position');
  expect(places.length).toBeGreaterThan(3);
  // Compares the offending packets with an empty list, so that a failure shows them. The answer to
  // the position query is among those checked.
  expect(places.filter(({ micEStatus }) => micEStatus !== 'Emergency')).toEqual([]);
});

/** The station's callsign calls for help, and it isn't this device. */
function callFromAfar() {
  const caller = { station: parseCallsign('Q0OWN')!, path: [], beacon: undefined };
  // Built with the same function as the station's own calls, but at 47/15, far from the typed
  // home. Tests use it both as a frame for the radio and, through raw, as a line.
  return emergencyFrame(caller, standingAt({ latitude: 47, longitude: 15 }), 'broken leg')!;
}

async function isShownCalling(): Promise<void> {
  const { stations } = station.engine.holdings.store;
  // A packet that was heard reaches the store a little later, so the record is asked for again
  // until it shows the emergency.
  await expect.poll(async () => (await stations.get('Q0OWN'))?.micEStatus).toBe('Emergency');
}

test('a call for help that comes from another device of the station is not taken back by the beacons of this one', async () => {
  await startBeaconing({ beaconing: true });
  expect(await sentIn(15)).toHaveLength(1);
  const hearCall = async () => {
    station.radio.hear(callFromAfar());
    await isShownCalling();
  };
  await hearCall();
  // Two intervals of 600 seconds pass in silence: a plain position under the same callsign would
  // end the call of the other device in the eyes of listeners.
  expect(await sentIn(1200)).toEqual([]);
  // It has lost its GPS fix.
  await station.hearOnAir('Q0OWN>000PP0:`vX\x1cl \x1c[/');
  expect(await sentIn(3000)).toEqual([]);
  // The engine's beaconNow holds back while the other device calls. The app's, used further down,
  // is the user's own request: it goes through and lets the ordinary beacons run again.
  expect(await station.engine.holdings.beacons.beaconNow()).toBe('EMERGENCY BEACONING ACTIVE');
  await station.hearOnAir('Q0OWN>APRS:=4700.00N/01500.00E>EMERGENCY CANCELLED');
  // The beacon was long overdue, so it follows the all-clear within 15 seconds and does not wait
  // for a new interval.
  expect(await sentIn(15)).toHaveLength(1);

  // Somebody else may have called under this callsign.
  await hearCall();
  expect(await station.app.beaconNow()).toBeNull();
  // Allows 60 seconds beyond the interval of 600 and asks just that a beacon is among the packets,
  // as others may be in the window.
  expect(await sentIn(660)).toContainEqual(expect.stringMatching(/>at home$/));

  // Its own is over with the all-clear.
  await station.app.activateEmergency('');
  await station.app.deactivateEmergency();
  expect(await sentIn(660)).toContainEqual(expect.stringMatching(/>at home$/));
});

test('a recorded call for help that is watched again holds up no beacon, and a real one goes on doing so', async () => {
  await startBeaconing({ beaconing: true });
  expect(await sentIn(15)).toHaveLength(1);
  const recorded = { at: 1, raw: callFromAfar().raw, rf: true, via: 'tnc' };
  expect(await station.app.startReplay([recorded], { speed: 60, label: 'exercise' })).toBeNull();
  expect(await sentIn(1)).toEqual([]);
  // The recording does mark the station as calling in the store. The beacon in the next 600
  // seconds shows that this mark alone holds nothing back.
  await isShownCalling();
  expect(await sentIn(600)).toHaveLength(1);

  // Nor does a recording end a call that is real.
  await station.hearOnAir(callFromAfar().raw);
  // Replays first the same call and then a plain position. After each, the real call heard before
  // still has to keep the beacons silent for 600 seconds.
  for (const raw of [recorded.raw, 'Q0OWN>APRS:=4700.00N/01500.00E>on the way']) {
    await station.app.startReplay([{ ...recorded, raw }], { speed: 60, label: 'exercise' });
    expect(await sentIn(600)).toEqual([]);
  }
});

/**
 * A question that nobody answers: the promise neither resolves nor rejects, so whoever awaits it
 * without a time limit hangs.
 */
const NEVER = () => new Promise<never>(() => {});

test.each([
  ['was refused', { granted: false }, 'Location permission is needed to transmit'],
  ['is asked for and nobody answers', { granted: false, requestForegroundPermissions: NEVER }, 'Location permission'],
  ['is switched off', { hasServicesEnabled: async () => false, watchPosition: NEVER }, 'Location is switched off for'],
])(
  'where a phone’s location %s, an emergency holds, says so, and goes out by itself later',
  async (_, state, problem) => {
    const phone = Object.assign(new FakeLocation(), state);
    await startBeaconing({}, phone);
    // Not awaited yet, since the answer comes after a wait for a position, and the clock that ends
    // this wait moves in the next line.
    const calling = station.app.activateEmergency('');
    expect(await sentIn(120)).toEqual([]);
    expect(await calling).toContain(problem);
    // The failure does not end the emergency: it stays active and counts as unheard, which is what
    // lets a later attempt succeed.
    expect([station.app.config.emergencyActive, isUnheard(station.app)]).toEqual([true, true]);
    expect(running().emergency?.error).toContain(problem);
    // Clears each of the three obstacles, whichever the case has. In the second one the question
    // stays unanswered, so the permission itself must be looked at again.
    phone.granted = true;
    phone.hasServicesEnabled = async () => true;
    phone.next = fixAt(station.time.now(), 48, 16);
    // The next attempt comes with the minute, so 65 seconds are enough for exactly one call.
    expect(await sentIn(65)).toHaveLength(1);
  },
);

test.each([
  ['may not be located', {}],
  ['is asked whether it may be located, and gets no answer,', { requestForegroundPermissions: NEVER }],
])('a browser that %s calls for help every minute from where it stands', async (_, state) => {
  const browser = Object.assign(new FakeLocation(), { granted: false }, state);
  await startBeaconing({}, browser, true);
  void station.app.activateEmergency('');
  expect(await sentIn(5)).toHaveLength(1);
  // Further calls fall 60 and 120 seconds after the first, which makes the three that are counted
  // below.
  expect(await sentIn(130)).toHaveLength(2);
  expect(running().emergency).toMatchObject({ beaconCount: 3, error: null });

  const { time, database } = station;
  await station.stop();
  const { feature, forBeacons } = locationIn(time, browser, true);
  // No configuration is passed, so the emergency and the place can come from nowhere but the
  // database of the stopped station.
  station = await startDrivenStation({
    time,
    database,
    features: { location: feature, beacons: beaconsAt(forBeacons) },
  });
  await station.connected();
  expect(await sentIn(20)).toHaveLength(1);
});

test.each([
  ['a desktop host', false],
  ['a page without a host', true],
])(
  '%s asks whether it may be located once a beacon follows the GPS and for a call for help, not at each edit',
  async (_, isAlone) => {
    const time = new DrivenTime();
    const browser = new FakeLocation();
    browser.granted = false;
    browser.next = fixAt(time.now(), 48, 16);
    const ask = vi.spyOn(browser, 'requestForegroundPermissions');
    // The page uses its own browser for the location. The host has none and is lent the browser
    // further down, once the station is connected.
    const { feature, forBeacons, serviceFor } = locationIn(time, isAlone ? browser : null);
    station = await startDrivenStation({
      time,
      config: { beacons: [GPS_BEACON], beaconing: true },
      features: { location: feature, beacons: beaconsAt(forBeacons) },
    });
    await station.connected();
    if (!isAlone) await serviceFor(new AbortController().signal).lendBrowser(lentBrowser(browser), true);
    for (const comment of ['on', 'on the way']) {
      await station.app.updateConfig({ beacons: [{ ...GPS_BEACON, comment }] });
      expect(await sentIn(60)).toEqual([]);
      // The spy counts from the start of the test, so one call after both edits means that neither
      // of them asked again.
      expect(ask).toHaveBeenCalledOnce();
    }
    // Leaving the GPS and coming back to it counts as a new wish to be located, and so does
    // switching beaconing off and on: two questions, then three.
    for (const beacon of [FIXED_BEACON, GPS_BEACON]) await station.app.updateConfig({ beacons: [beacon] });
    await settled();
    expect(ask).toHaveBeenCalledTimes(2);
    await station.app.stopBeaconing();
    await station.app.startBeaconing();
    expect(ask).toHaveBeenCalledTimes(3);
    ask.mockImplementation(() => {
      browser.granted = true;
      return browser.getForegroundPermissions();
    });
    expect(await station.app.activateEmergency('')).toBeNull();
    await quiet();
    expect(station.radio.packets.at(-1)).toContain('EMERGENCY');
  },
);

test('a station that is switched on while its user is asked where it is calls nothing denied before the answer', async () => {
  const browser = new FakeLocation();
  browser.granted = false;
  await startBeaconing({ beacons: [GPS_BEACON] }, browser);
  let answer = () => {};
  const answered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  // Reads the permission after the answer, not when the question is put. That is why granted has
  // to be set before answer is called below.
  browser.requestForegroundPermissions = () => answered.then(browser.getForegroundPermissions);
  // As at the end of the first run.
  await station.app.updateConfig({ beacons: [GPS_BEACON], beaconing: true });
  const started = station.app.startBeaconing();
  await settled();
  // Still off, and not the no-permission kind, although the permission is missing at this moment:
  // the question is open.
  expect(station.app.beacon.kind).toBe('off');
  browser.granted = true;
  answer();
  expect(await started).toBe(true);
  browser.moveTo(fixAt(station.time.now(), 48, 16));
  expect(await sentIn(15)).toHaveLength(1);
});

test('a laptop that is found only after its first call for help says at once where it is, and then every minute', async () => {
  const browser = new FakeLocation();
  await startBeaconing({}, browser, true);
  void station.app.activateEmergency('');
  const [fromHome, ...more] = await sentIn(4);
  browser.moveTo(fixAt(station.time.now(), 47, 15));
  const [found, ...others] = await sentIn(1);
  // Rounding tells the two places apart: the typed home at 48.2 gives 48, the first fix gives 47.
  const places = [fromHome, found].map((packet) => Math.round(parseLine(packet!)!.position!.latitude));
  expect([places, more, others]).toEqual([[48, 47], [], []]);
  // Fixes that jump by about a degree set off no further calls. Three times 15 seconds stay below
  // the minute, and the 30 after them reach it.
  for (const latitude of [47.1, 48.2, 47.2]) {
    browser.moveTo(fixAt(station.time.now(), latitude, 15));
    expect(await sentIn(15)).toEqual([]);
  }
  expect(await sentIn(30)).toHaveLength(1);

  // Near home, and known less well.
  browser.moveTo(fixAt(station.time.now(), 48.25, 16.37, { accuracy: 300 }));
  // The fix lies 0.05 degrees, about 5.6 kilometres, north of the home, much more than its 300
  // metres of error. It therefore counts as a new place, and toBeCloseTo, which allows 0.005,
  // would not accept 48.2.
  const [onTheWay] = await sentIn(60);
  expect(parseLine(onTheWay!)!.position!.latitude).toBeCloseTo(48.25);
});

test.each([
  ['a phone', false, 5, 0, /`.*EMERGENCY 2 aboard\^A$/],
  ['a phone whose clock was an hour ahead', false, 5, 3_600_000, /`.*EMERGENCY 2 aboard\^A$/],
  ['a laptop that was set up at home', true, 5, 0, /`.*EMERGENCY 2 aboard\^A$/],
  ['a phone that could only guess', false, 20_000, 0, /`.*EMERGENCY 2 aboard, position approximate\^A$/],
])(
  '%s that is started again calls on from where it was, though nobody tells it where it is and its disk hangs',
  async (_, standsStill, accuracy, aheadMs, call) => {
    const device = new FakeLocation();
    device.next = fixAt(0, 47, 15, { accuracy });
    await startBeaconing(standsStill ? {} : { beacons: [GPS_BEACON] }, device, standsStill);
    expect(await station.app.activateEmergency('2 aboard')).toBeNull();
    station.time.setClock(-aheadMs);
    expect(await sentIn(65)).not.toEqual([]);
    await station.shown();
    const before = station.radio.packets.at(-1);
    expect(before).toMatch(call);

    const { time, database } = station;
    await station.stop();
    // The new device is given no fix, and the disk hangs soon after the start. The place must have
    // been read from the database before that.
    const { feature, forBeacons } = locationIn(time, new FakeLocation(), standsStill);
    station = await startDrivenStation({
      time,
      database,
      features: { location: feature, beacons: beaconsAt(forBeacons) },
    });
    await station.connected();
    const goOn = hangDisk();
    // 44 seconds are less than the minute between two calls, so there must be exactly one, equal
    // to the last before the restart in place and in words.
    const [again, ...others] = await sentIn(44);
    await goOn();
    expect([again, others]).toEqual([before, []]);
  },
);

test('whoever can only guess where they are calls for help all the same, and nobody takes it for a position', async () => {
  const phone = new FakeLocation();
  await startBeaconing({ beacons: [GPS_BEACON], beaconing: true }, phone);
  phone.next = fixAt(station.time.now(), 48.2, 16.37, { accuracy: 20_000 });
  phone.moveTo(phone.next);
  // Hands over the same fix in a third way, directly, besides the answer to a question and the
  // watch. An ordinary beacon must not use a fix this rough by any of them.
  await station.engine.holdings.beacons?.processFix(phone.next);
  expect(await sentIn(60)).toEqual([]);
  expect(await station.app.activateEmergency('2 aboard')).toBeNull();
  await quiet();
  // ambiguityOf(20_000) is 3: two blank digits reach 1 × 1852 × √2, about 2,619 metres, and three
  // reach about 26,191.
  expect(station.radio.packets.map((packet) => parseLine(packet))).toMatchObject([
    { micEStatus: 'Emergency', position: { ambiguity: 3 }, comment: 'EMERGENCY 2 aboard, position approximate^A' },
  ]);
  expect(running().emergency).toMatchObject({ beaconCount: 1, withinMetres: 20_000 });
  await station.app.deactivateEmergency();
  await quiet();
  // The all-clear is as vague as the call: three digits are blank in each value, so 4812.00
  // becomes 481 and 01622.20 becomes 0162, with blanks around the point.
  expect(station.radio.packets.at(-1)).toContain(':=481 .  N/0162 .  E>EMERGENCY CANCELLED');
});

test('an all-clear that goes out as soon as the phone has looked where it is isn’t said to wait for a link', async () => {
  const phone = new FakeLocation();
  await startBeaconing({ beacons: [GPS_BEACON] }, phone);
  phone.next = fixAt(station.time.now(), 48, 16);
  await station.app.activateEmergency('');
  // Indoors nobody finds a new position.
  phone.next = null;
  await sentIn(30);
  const ending = station.app.deactivateEmergency();
  await station.time.advance(9000);
  // Nine seconds in, the phone may still be looking for its position. The emergency is already
  // off, and the all-clear must not be reported as waiting, since it goes out within the next
  // five.
  expect([station.app.config.emergencyActive, allClearWaits(station.app)]).toEqual([false, false]);
  expect(await sentIn(5)).toEqual([expect.stringMatching(/EMERGENCY CANCELLED$/)]);
  await ending;
});

test('whoever stands down while every link hangs soon reads that others don’t know it yet', async () => {
  await startBeaconing({});
  await station.app.activateEmergency('');
  // Links that take a packet and never finish. The end of the emergency is therefore not awaited,
  // and after 15 seconds the app has to say that the all-clear waits.
  for (const link of station.engine.holdings.hub!.list()) link.send = () => new Promise(() => {});
  void station.app.deactivateEmergency();
  await station.time.advance(15_000);
  expect(allClearWaits(station.app)).toBe(true);
});

// The fix at 47/15 is about 168 kilometres from the typed home. It wins with an error of 300
// metres, but the home is used when the fix may be 200 kilometres off by jumpMetres, or when its
// accuracy is 20,000 metres.
test.each([
  ['a laptop with a GPS', null, { accuracy: 5 }, /:=4700.00N\/01500.00E/],
  ['a laptop whose GPS hears few satellites', null, { accuracy: 300, jumpMetres: 300 }, /:=4700.00N\/01500.00E/],
  [
    'a computer whose GPS may be as far off as its home is',
    null,
    { accuracy: 300, jumpMetres: 200_000 },
    /:=4812.00N\/01622.20E/,
  ],
  [
    'a laptop on the road whose browser knows only the street',
    new FakeLocation(),
    { accuracy: 300 },
    /:=4700.00N\/01500.00E/,
  ],
  ['a computer that knows only its provider’s town', null, { accuracy: 20_000 }, /:=4812.00N\/01622.20E/],
  ['a browser that knows only its provider’s town', new FakeLocation(), { accuracy: 20_000 }, /:=4812.00N\/01622.20E/],
])('%s takes its call for help back where it stands', async (_, browser, { accuracy, ...by }, place) => {
  await startBeaconing({}, browser, true);
  const fix = { ...fixAt(station.time.now(), 47, 15, { accuracy }), ...by };
  if (browser) browser.next = fix;
  await station.app.activateEmergency('');
  // For the cases without a browser this is the one way that the fix comes in; the others are also
  // given it when they ask.
  await station.engine.holdings.beacons?.processFix(fix);
  await station.app.deactivateEmergency();
  await quiet();
  expect(station.radio.packets.at(-1)).toMatch(place);
});

test('a beacon that is asked for says why it wasn’t sent', async () => {
  const phone = new FakeLocation();
  const radioOnly: BeaconProfile = { ...GPS_BEACON, sendVia: ['tnc'] };
  await startBeaconing({ beacons: [radioOnly] }, phone);
  expect(await station.app.beaconNow({ channel: 'is' })).toBe('None of your enabled beacons uses this channel.');

  // The request waits for a fix that does not come, so the clock has to move before its answer can
  // be read.
  const asked = station.app.beaconNow();
  expect(await sentIn(10)).toEqual([]);
  expect(await asked).toBe('No position yet: GPS has not produced a fix.');
  phone.granted = false;
  expect(await station.app.beaconNow()).toBe('Location permission is needed to beacon your position.');

  phone.granted = true;
  phone.next = fixAt(station.time.now(), 48, 16);
  expect(await station.app.beaconNow()).toBeNull();
  await station.radio.stop();
  // The hub notices the stopped radio a little later. Asking before that could still find a link
  // that takes the beacon.
  await until(() => station.engine.holdings.hub?.get('tnc')?.state !== 'connected');
  expect(await station.app.beaconNow()).toBe('No transport accepted the beacon');
});

test('a path that no radio can carry is told of, though APRS-IS takes the beacon', async () => {
  // Spreading the string gives nine repeaters of one letter each, one more than AX.25 can carry.
  await startBeaconing({ beacons: [{ ...FIXED_BEACON, path: [...'ABCDEFGHI'] }], beaconing: true });
  expect(await sentIn(15)).toEqual([]);
  expect(station.internet.packets).toHaveLength(1);
  const told = expect.stringMatching(/^Sent, but not everywhere — .*: AX\.25 carries at most 8 repeaters/);
  expect(running().profiles).toMatchObject([{ beaconCount: 1, problem: told }]);
  expect(await station.app.beaconNow()).toBeNull();
  // The same beacon gives two answers: null where it is enough that one link took it, and the text
  // about the radio where it was asked for everywhere.
  expect(await station.app.beaconNow({ everywhere: true })).toEqual(told);
  expect(await station.app.activateEmergency('')).toBeNull();
  // For an emergency the link that failed is told in missed, not in error, because the call did
  // get out.
  expect(running().emergency).toMatchObject({ beaconCount: 1, error: null, missed: told });
});

test('beaconing that is switched off while a position is being found sends nothing', async () => {
  const phone = new FakeLocation();
  await startBeaconing({ beacons: [GPS_BEACON], beaconing: true }, phone);
  phone.moveTo(fixAt(station.time.now(), 48, 16));
  expect(await sentIn(5)).toHaveLength(1);
  // 5 + 1793 = 1798 seconds bring the parked station just short of its half-hour beacon, and the
  // next five carry it past. Beaconing is then switched off while the position is being looked
  // for.
  await sentIn(1793);
  await station.time.advance(5000);
  await station.app.stopBeaconing();
  expect(await sentIn(60)).toEqual([]);
  // No watch may be left behind either, or the phone would go on locating itself for nobody.
  expect([station.app.beacon, phone.watches]).toEqual([{ kind: 'off' }, 0]);
});

test('whoever may not be located and types their position is on the air at once', async () => {
  const phone = new FakeLocation();
  phone.granted = false;
  await startBeaconing({ beacons: [GPS_BEACON], beaconing: true }, phone);
  expect(await sentIn(30)).toEqual([]);
  // The one beacon needs the GPS, so all of beaconing shows the missing permission. With a typed
  // place beside it, as in the next test, it runs and names the trouble in gpsTrouble.
  expect(station.app.beacon).toEqual({ kind: 'no-permission' });
  await station.app.updateConfig({ beacons: [FIXED_BEACON] });
  expect(await sentIn(1)).toHaveLength(1);
});

test('a beacon from a typed place doesn’t wait for one that may not be located, which follows once it may', async () => {
  const phone = new FakeLocation();
  phone.granted = false;
  const tracker: BeaconProfile = { ...GPS_BEACON, id: 'tracker', callsign: 'Q0OWN-9', comment: 'on the way' };
  await startBeaconing({ beacons: [FIXED_BEACON, tracker], beaconing: true }, phone);
  expect(await sentIn(30)).toEqual([expect.stringContaining('at home')]);
  expect(running().profiles.map(({ problem }) => problem)).toEqual([
    null,
    'Location permission is needed to beacon your position.',
  ]);
  // The beacon went out 15 seconds after the start and 30 have passed, so 600 - 15 = 585 remain.
  expect(running()).toMatchObject({ intervalSeconds: 600, secondsUntilDue: 585, gpsTrouble: 'no-permission' });
  phone.granted = true;
  // Nobody announces the new permission. The station has a minute to find out by itself before the
  // phone moves.
  await sentIn(60);
  phone.moveTo(fixAt(station.time.now(), 48, 16));
  expect(await sentIn(5)).toEqual([expect.stringContaining('on the way')]);
  expect(running().gpsTrouble).toBeNull();
});

test('an emergency begins and is over once one link has taken the call and the all-clear, however long the radio is busy', async () => {
  await startBeaconing({});
  // The radio takes a packet and never reports it done. Since the internet link finishes, the call
  // counts as out, and the emergency can end in the same way.
  station.engine.holdings.hub!.get(RADIO_CHANNEL)!.send = () => new Promise(() => {});
  expect(await station.app.activateEmergency('broken leg')).toBeNull();
  expect(running().emergency).toMatchObject({ beaconCount: 1, error: null });
  void station.app.deactivateEmergency();
  await until(() => !station.app.config.emergencyActive);
  await until(() => station.internet.packets.at(-1)?.endsWith('EMERGENCY CANCELLED') === true);
});

test('a radio that hangs keeps neither a call for help nor its end from a link that comes up later, and is given each once', async () => {
  await startBeaconing({});
  const { channels } = station.app.config;
  const radioAlone = { channels: channels.filter(({ id }) => id === RADIO_CHANNEL) };
  await station.app.updateConfig(radioAlone);
  const given = vi.fn(() => new Promise<void>(() => {}));
  station.engine.holdings.hub!.get(RADIO_CHANNEL)!.send = given;
  void station.app.activateEmergency('');
  await station.time.advance(15_000);
  // Being handed to the radio is not enough: as long as its send is unfinished, the call counts as
  // unheard.
  expect(isUnheard(station.app)).toBe(true);
  const comeUp = async () => {
    await station.app.updateConfig({ channels });
    await station.connected();
    await station.time.advance(10_000);
  };
  await comeUp();
  await until(() => station.internet.packets.length === 1);
  expect(running().emergency).toMatchObject({ beaconCount: 1, error: null });

  // Whoever has stood down calls no more, on whatever link.
  await station.app.updateConfig(radioAlone);
  void station.app.activateEmergency('');
  await station.time.advance(2000);
  void station.app.deactivateEmergency();
  await comeUp();
  await until(() => station.internet.packets.length > 1);
  // The second call was ended before the internet link came up, so that link gets the all-clear
  // and not the outdated call.
  expect(station.internet.packets.slice(1)).toEqual([expect.stringMatching(/EMERGENCY CANCELLED$/)]);
  // Two calls and one all-clear make three sends. A radio that hangs is not handed the same packet
  // again with every attempt.
  expect([given.mock.calls.length, allClearWaits(station.app)]).toEqual([3, false]);

  // Whoever calls again is taken back by none.
  await station.app.updateConfig(radioAlone);
  void station.app.activateEmergency('');
  await station.time.advance(6000);
  void station.app.deactivateEmergency();
  await station.time.advance(8000);
  void station.app.activateEmergency('again');
  await comeUp();
  await until(() => station.internet.packets.length > 2);
  await settled();
  // The new call replaces the all-clear that was still waiting. Sent now, that all-clear would
  // take back an emergency that is going on.
  expect(station.internet.packets.slice(2)).toEqual([expect.stringContaining('EMERGENCY again')]);
});

test('an all-clear that a dead line to a server has swallowed goes out again over the next one', async () => {
  await startBeaconing({});
  expect(await station.app.activateEmergency('broken leg')).toBeNull();
  const { channels } = station.app.config;
  const online = channels.map((channel) => ({ ...channel, enabled: channel.id === IS_CHANNEL }));
  await station.app.updateConfig({ channels: online });
  const line = station.engine.holdings.hub!.get(IS_CHANNEL)!;
  // The line reports success while nothing reaches the server, like a connection that is dead
  // without knowing it. That is why no all-clear is owed below.
  const send = vi.spyOn(line, 'send').mockResolvedValue();
  await station.app.deactivateEmergency();
  expect(send).toHaveBeenCalledOnce();
  expect(owedAllClears(station.app.config)).toEqual([]);
  send.mockRestore();
  // The line is found to be silent, and begun anew.
  await station.time.advance(180_000);
  await station.connected();
  await station.time.advance(30_000);
  await until(() => station.internet.packets.at(-1)?.endsWith('EMERGENCY CANCELLED') === true);
  // A word from the server shows that the new line is alive. In the next 180 seconds the all-clear
  // must not be repeated, so exactly one is counted.
  station.internet.say('# still there');
  await station.time.advance(180_000);
  expect(station.internet.packets.filter((packet) => packet.endsWith('EMERGENCY CANCELLED'))).toHaveLength(1);
});

test('an emergency that ends without a link is taken back by the first one, also by a station that was started again', async () => {
  await startBeaconing({ beaconing: true });
  expect(await station.app.activateEmergency('broken leg')).toBeNull();
  const { channels } = station.app.config;
  await station.app.updateConfig({ callsign: 'Q0OWN-7' });
  await station.connected();
  // Longer than a minute, so that at least one call goes out under the new SSID and both callsigns
  // are owed an all-clear.
  await sentIn(75);
  await station.app.updateConfig({ channels: channels.map((channel) => ({ ...channel, enabled: false })) });
  await station.app.deactivateEmergency();
  expect(allClearWaits(station.app)).toBe(true);
  expect(readAppLog().at(-1)).toMatch(/all-clear not sent: no link took it$/);
  const { time, database } = station;
  await station.stop();

  const { feature, forBeacons } = locationIn(time, null, true);
  station = await startDrivenStation({
    time,
    database,
    features: { location: feature, beacons: beaconsAt(forBeacons) },
  });
  await station.time.advance(60_000);
  // Both debts have outlived the restart and a minute without links, so they were stored.
  expect(owedAllClears(station.app.config)).toEqual(['Q0OWN', 'Q0OWN-7']);
  const { hub } = station.engine.holdings;
  // The hold keeps ordinary beacons off the air but not the all-clears: the 60 seconds below bring
  // one for each callsign and no position from home.
  hub!.setTransmitHold('Another device is on the air');
  await station.app.updateConfig({ channels });
  await station.connected();
  expect(await sentIn(60)).toEqual([
    expect.stringMatching(/^Q0OWN>.*EMERGENCY CANCELLED$/),
    expect.stringMatching(/^Q0OWN-7>.*EMERGENCY CANCELLED$/),
  ]);
  expect(owedAllClears(station.app.config)).toEqual([]);
  hub!.setTransmitHold(null);
  // With the hold gone, the ordinary beacon is back within one interval, under the callsign in use
  // now and not the one that the emergency began with.
  expect(await sentIn(600)).toEqual([expect.stringMatching(/^Q0OWN-7>.*at home$/)]);
});
