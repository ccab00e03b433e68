import { afterEach, expect, test, vi } from 'vitest';
import type { AppConfig } from '../../config/app-config';
import { type DrivenStation, startDrivenStation } from '../../test/driven-station';
import { NO_FEATURES, noBeacons } from '../../test/no-features';

let station: DrivenStation;
afterEach(() => station.stop());

/** What the receiver of the station's position can do, and what the beacon controller was asked for. */
class FakeBeacons {
  duringAllClear = async (): Promise<unknown> => null;
  readonly calls: string[] = [];
  /** How often pictures and Morse code were ended. */
  silences = 0;

  async start(config: Partial<AppConfig> = {}): Promise<void> {
    station = await startDrivenStation({
      config,
      features: {
        beacons: (deps) => ({
          ...noBeacons(deps),
          start: async () => {
            this.calls.push('start');
            return true;
          },
          stop: () => void this.calls.push('stop'),
          emergencyNow: async () => {
            this.calls.push('emergency');
            return null;
          },
          sendAllClear: async () => {
            await this.duringAllClear();
            this.calls.push('all clear');
            return true;
          },
        }),
        listening: { ...NO_FEATURES.listening, giveWayToEmergency: () => void this.silences++ },
      },
    });
  }
}

test('an emergency goes out over beaconing that is switched off, and ends with the all-clear', async () => {
  const beacons = new FakeBeacons();
  await beacons.start();
  expect(await station.app.startBeaconing()).toBe(true);
  expect(await station.app.activateEmergency('broken leg')).toBeNull();
  expect(station.app.config).toMatchObject({ emergencyActive: true, emergencyText: 'broken leg', beaconing: true });
  await station.app.stopBeaconing();
  expect(beacons.calls).toEqual(['start', 'start', 'emergency']);

  await station.app.deactivateEmergency();
  expect(station.app.config.emergencyActive).toBe(false);
  expect(beacons.calls.slice(3)).toEqual(['all clear', 'stop']);
  // For the call for help, and for taking it back.
  expect(beacons.silences).toBe(2);
});

test('standing down leaves an emergency alone that began meanwhile', async () => {
  const beacons = new FakeBeacons();
  await beacons.start();
  await station.app.activateEmergency('broken leg');
  beacons.duringAllClear = async () => {
    await station.time.advance(1000);
    await station.app.activateEmergency('and a fire');
  };
  await station.app.deactivateEmergency();
  expect(station.app.config).toMatchObject({ emergencyActive: true, emergencyText: 'and a fire' });
});

test('a full disk holds back neither the call for help nor the end of beaconing', async () => {
  const beacons = new FakeBeacons();
  await beacons.start();
  const { settings } = station.engine.holdings.store!;
  vi.spyOn(settings, 'setJson').mockRejectedValue(new Error('disk is full'));
  await expect(station.app.activateEmergency('broken leg')).rejects.toThrow('disk is full');
  expect(beacons.calls).toEqual(['start', 'emergency']);
  await expect(station.app.deactivateEmergency()).rejects.toThrow('disk is full');
  await expect(station.app.stopBeaconing()).rejects.toThrow('disk is full');
  expect(beacons.calls.slice(2)).toEqual(['all clear', 'stop', 'stop']);
});

test('a station beacons again when a restored backup says so', async () => {
  const beacons = new FakeBeacons();
  await beacons.start();
  await station.app.startBeaconing();
  const backup = await station.app.exportBackup();
  await station.app.stopBeaconing();
  await station.app.applyBackup(backup, { mode: 'restore' });
  expect(station.app.config.beaconing).toBe(true);
  expect(beacons.calls).toEqual(['start', 'stop', 'start']);
});

test('a restored backup neither ends an emergency nor begins one', async () => {
  const beacons = new FakeBeacons();
  await beacons.start();
  const calm = await station.app.exportBackup();
  await station.app.activateEmergency('broken leg');
  const inNeed = await station.app.exportBackup();
  await station.app.applyBackup(calm, { mode: 'restore' });
  expect(station.app.config).toMatchObject({ emergencyActive: true, emergencyText: 'broken leg' });
  await station.app.deactivateEmergency();
  await station.app.applyBackup(inNeed, { mode: 'restore', includeDevice: true });
  expect(station.app.config.emergencyActive).toBe(false);
});

test('without a callsign of one’s own there is no emergency', async () => {
  const beacons = new FakeBeacons();
  await beacons.start({ callsign: 'N0CALL-7' });
  expect(await station.app.activateEmergency('help')).toMatch(/^N0CALL is a placeholder/);
  expect([station.app.config.emergencyActive, beacons.calls]).toEqual([false, []]);
});
