import { beforeEach, expect, test } from 'vitest';
import { clearAppLog, readAppLog } from '../../foundation/logs/app-log';
import { FakeBackgroundService } from '../../test/fake-background-service';
import type { BackgroundLink } from './api';
import { backgroundLinkOf } from './background-link';

let service: FakeBackgroundService;
let link: BackgroundLink;
beforeEach(() => {
  service = new FakeBackgroundService();
  link = backgroundLinkOf({ service, async stopLocationTask() {} });
  clearAppLog();
});

const logged = () => readAppLog().map((line) => line.replace(/^.*? app +/, ''));

test('the service runs with what its reasons need, and starts once for all that change in one turn', async () => {
  await Promise.all([
    link.setServiceUsesMicrophone(true),
    link.setServiceReason('beacon', true),
    link.setServiceReason('receive', true),
  ]);
  await link.setServiceReason('receive', true);
  await link.setServiceReason('receive', false);
  await link.setServiceReason('beacon', false);
  expect(service.running).toBe(false);
  await link.setServiceReason('cw', true);
  expect(service.starts).toEqual([
    'Quilvane is receiving and beaconing + gps + microphone',
    'Quilvane is beaconing + gps',
    'Quilvane is receiving CW + microphone',
  ]);

  // Android has ended it.
  service.running = false;
  expect(link.currentServiceState()).toBe('down');
  await link.setServiceReason('cw', true);
  expect(link.currentServiceState()).toBe('running');
});

test('a start that Android takes back is tried again, and told when all tries were in vain', async () => {
  service.refusals.push('start', 'start', null, 'start', 'start', 'start');
  expect(await link.setServiceReason('receive', true)).toBeNull();
  expect(await link.setServiceReason('sstv', true)).toBeNull();
  expect(await link.setServiceUsesMicrophone(true)).toBe('no start while behind');
  expect(logged()).toEqual([
    'background service did not come up: no start while behind (try 1 of 3)',
    'background service did not come up: no start while behind (try 2 of 3)',
    'background service came up on try 3 of 3',
    'background service did not come up: no start while behind (try 1 of 3)',
    'background service did not come up: no start while behind (try 2 of 3)',
    'background service did not come up: no start while behind (try 3 of 3)',
  ]);
});

test('a service that was refused the GPS is asked again now and then, and beacons have its fixes', async () => {
  service.refusals.push('gps', 'gps', 'gps', 'gps');
  expect(await link.startBackgroundBeaconing()).toEqual({ ok: false, reason: 'no gps while behind' });
  expect(link.currentServiceState()).toBe('no-gps');
  for (const at of [60_000, 119_999, 120_000, 180_000]) await link.healServiceReasons(at);
  expect(service.starts).toHaveLength(5);
  expect(link.currentServiceState()).toBe('running');

  const fixes: unknown[] = [];
  link.setFixHandler(async ({ coords }) => void fixes.push(coords.latitude));
  link.setFixHandler(async ({ coords }) => void fixes.push(`now ${coords.latitude}`));
  const coords = { latitude: 47, longitude: 8, altitude: null, accuracy: 5, heading: null, speed: null };
  service.locate({ coords, timestamp: 1 });
  link.setFixHandler(null);
  service.locate({ coords, timestamp: 2 });
  expect(fixes).toEqual(['now 47']);
});

test('the engine’s timers are held as long as anybody needs them', () => {
  link.holdEngineTimers(true, 'engine-host');
  link.holdEngineTimers(true, 'radio-files');
  link.holdEngineTimers(false, 'engine-host');
  link.holdEngineTimers(false, 'radio-files');
  link.holdEngineTimers(false, 'radio-files');
  expect(service.holds).toEqual([true, false]);
});
