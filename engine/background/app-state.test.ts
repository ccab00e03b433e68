import { afterEach, expect, test } from 'vitest';
import type { AppConfig } from '../../config/app-config';
import { clearAppLog, readAppLog } from '../../foundation/logs/app-log';
import { DrivenFront, type DrivenStation, startDrivenStation, until } from '../../test/driven-station';
import { settled } from '../../test/driven-time';
import { FakeBackgroundService } from '../../test/fake-background-service';
import { fixedLocation, noBeacons } from '../../test/no-features';
import type { IosLocationAccess } from '../features/location';
import { backgroundLinkOf } from './background-link';

let station: DrivenStation;
afterEach(() => station.stop());

/** A station on a phone, in front, and what its beacon controller was told. */
async function startOnPhone(config: Partial<AppConfig>) {
  const service = new FakeBackgroundService();
  const front = new DrivenFront();
  front.workBehind = 'stops';
  front.hostSays(true);
  const beacons: string[] = [];
  station = await startDrivenStation({
    config,
    surroundings: { front, background: backgroundLinkOf({ service, async stopLocationTask() {} }) },
    features: {
      beacons: (deps) => ({
        ...noBeacons(deps),
        tick: async () => void beacons.push('tick'),
        adoptBackgroundFeed: () => void beacons.push('fixes of the service'),
        noteGpsBlocked: (blocked) => void beacons.push(blocked ? 'no gps' : 'gps'),
      }),
    },
  });
  clearAppLog();
  const look = async (inFront: boolean, ms = 0) => {
    front.hostSays(inFront);
    await station.time.advance(ms);
    await settled();
  };
  return { service, beacons, look };
}

const logged = () => readAppLog().flatMap((line) => / (?:app|beacon) +(.*)/.exec(line)?.[1] ?? []);

test('behind the screen a service keeps the station going until somebody stays with the app', async () => {
  const { service, beacons, look } = await startOnPhone({ backgroundRunning: true, beaconing: true });
  await look(false, 35_000);
  // The beacons need the GPS without a break, so they have the service while the app is in front as well.
  expect(service.starts).toEqual(['Quilvane is beaconing + gps', 'Quilvane is receiving and beaconing + gps']);
  service.beat();
  station.time.sleep(200_000);
  service.beat();
  expect(beacons).toEqual(['fixes of the service', 'tick', 'tick']);

  await look(true, 4000);
  await look(false);
  // The beacons need no GPS any more, so nothing keeps the service in front.
  await station.app.updateConfig({ beaconing: false });
  await look(true, 9999);
  expect(service.running).toBe(true);
  await look(true, 1);
  expect(service.running).toBe(false);
  expect(logged()).toEqual([
    'behind',
    'background heartbeat: first tick 35 s after going behind',
    'background heartbeat resumed after 3 min',
    'in front',
    'behind',
    'behind again 4000 ms after coming forward: the background service kept running',
    'in front',
    'background location stopped',
  ]);
});

test('a phone that may not run behind the screen says why its beacons stop', async () => {
  const { service, beacons, look } = await startOnPhone({ backgroundRunning: false, beaconing: true });
  await look(false);
  expect(beacons).toEqual(['no gps']);
  await look(true);
  expect(beacons).toEqual(['no gps', 'gps']);

  await station.app.updateConfig({ backgroundRunning: true, beaconing: false });
  service.refusals.push('start', 'start', 'start');
  await look(false);
  await until(() => station.app.backgroundLinkError === 'no start while behind');
});

test('what an iPhone allows is asked again once the user may have changed it', async () => {
  let access: IosLocationAccess = 'while-using';
  station = await startDrivenStation({ features: { location: { ...fixedLocation(), iosAccess: async () => access } } });
  station.front.hostSays(true);
  await until(() => station.app.iosLocation === 'while-using');
  station.front.hostSays(false);
  access = 'always';
  station.front.hostSays(true);
  await until(() => station.app.iosLocation === 'always');
});

test('a computer’s station goes on without a window as it did with one', async () => {
  const beacons: string[] = [];
  station = await startDrivenStation({
    config: { beaconing: true },
    features: {
      beacons: (deps) => ({ ...noBeacons(deps), noteGpsBlocked: (blocked) => void beacons.push(String(blocked)) }),
    },
  });
  station.front.hostSays(true);
  station.front.hostSays(false);
  expect(beacons).toEqual(['false']);
  expect(station.app.backgroundLinkError).toBeNull();
});
