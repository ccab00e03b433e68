import { expect, test } from 'vitest';
import { type ChannelPatch, patchChannel } from '../../links/channels/channel';
import { namesOnlyGone } from '../../links/channels/channel-ids';
import type { PacketLogEntry } from '../../storage';
import { attachWindow } from '../../test/attached-window';
import { RADIO_CHANNEL, until } from '../../test/driven-station';
import { startStation } from '../../test/start-station';
import { engineServices } from '../engine-services';
import { windowEngine } from '../window-engine';

const RECORDED_AT = Date.UTC(2020, 0, 1);

function capture(packets: number, broken = 0): PacketLogEntry[] {
  const lines = Array.from({ length: packets }, (_, n) => `Q1ABC-${n % 16}>APRS:>heard ${n}`);
  const entries = [...Array.from({ length: broken }, () => 'no packet'), ...lines];
  return entries.map((raw, place) => ({ raw, at: RECORDED_AT + place * 1000, rf: true, via: 'tnc' }));
}

test('a capture is filed with the times at which it was heard, until it ends or somebody stops it', async () => {
  const station = await startStation();
  const progress: number[] = [];
  const onProgress = (done: number) => void progress.push(done);
  expect(await station.app.importCapture([])).toMatchObject({ error: 'That capture has no packets in it.' });
  expect(await station.app.importCapture(capture(447, 3), { onProgress })).toEqual({
    imported: 447,
    unusable: 3,
    stopped: false,
    error: null,
  });
  expect(progress).toEqual([200, 400, 450]);
  const shouldStop = async () => progress.length > 3;
  expect(await station.app.importCapture(capture(450), { onProgress, shouldStop })).toMatchObject({
    imported: 200,
    stopped: true,
  });
  const [newest] = await station.app.listPackets({ limit: 1 });
  expect(newest?.receivedAt).toBe(RECORDED_AT + 449_000);
  await station.shown();
  expect(station.window.stations.get().stations).toHaveLength(16);
  expect(station.engine.holdings.hub?.get('replay-file')).toBeUndefined();
});

test('a capture is filed whole, also when the window that began it is closed', async () => {
  const station = await startStation();
  const window = await attachWindow((gone) => engineServices(station.engine.holdings, gone));
  const { importCapture } = windowEngine(window.services).engine.get();
  const told = importCapture(capture(900), { onProgress: () => void window.close(), shouldStop: () => false });
  await expect(told).rejects.toThrow('The connection to the station was lost');
  await expect.poll(async () => (await station.app.packetLogStats()).count).toBe(900);
});

test('there is one recording at a time, and links that are built anew end it', async () => {
  const station = await startStation();
  const replay = () => station.app.startReplay(capture(10), { speed: 1, label: 'last year' });
  expect(await replay()).toBeNull();
  expect(station.app.replay).toMatchObject({ label: 'last year', total: 10 });

  const importing = station.app.importCapture(capture(1000), { onProgress: async () => void (await replay()) });
  expect(await importing).toMatchObject({ imported: 200, error: expect.stringContaining('rebuilt') });
  expect(station.app.replay).toMatchObject({ label: 'last year' });
  expect(station.engine.holdings.hub?.get('replay-file')?.state).toBe('connected');

  await station.app.reconnect();
  await until(() => station.app.replay === null);
  expect(station.engine.holdings.hub?.get('replay-file')).toBeUndefined();
});

test('what a backup brings holds at once, and the next change of a list keeps it', async () => {
  const station = await startStation();
  const { app } = station;
  await app.watchStations(['Q1OLD'], 'net', 'CQ');
  await app.updateConfig({ units: 'metric' });
  await app.block('Q9BAD');
  await app.setViewFilter({ ...app.viewFilter, maxAgeMin: 60 });
  const backup = await app.exportBackup();

  await app.updateConfig({ units: 'imperial' });
  await app.unblock('Q9BAD');
  await app.setViewFilter({ ...app.viewFilter, maxAgeMin: null });
  await app.unwatchNetGroup('CQ');
  await app.watchStations(['Q2NEW'], 'query');
  expect(await app.applyBackup(backup, { mode: 'restore' })).toMatchObject({ blockedInserted: 1, issues: [] });
  await station.shown();
  expect(station.app).toMatchObject({ config: { units: 'metric' }, viewFilter: { maxAgeMin: 60 } });
  expect(station.app.aprsIsBuddies.map(({ callsign }) => callsign)).toEqual(['Q1OLD']);
  expect(station.window.blocked.get().blocked).toMatchObject([{ callsign: 'Q9BAD' }]);

  await app.watchStations(['Q3NEXT'], 'query');
  const stored = await app.readStoredJson<{ callsign: string }[]>('aprsIs.buddies', []);
  expect(stored.map(({ callsign }) => callsign)).toEqual(['Q1OLD', 'Q3NEXT']);
});

test('a setting that is changed while a backup is taken over neither gets lost nor brings the others back', async () => {
  const { app, window } = await startStation();
  await app.updateConfig({ units: 'metric' });
  const backup = await app.exportBackup();
  await app.updateConfig({ units: 'imperial' });
  const restoring = app.applyBackup(backup, { mode: 'restore' });
  await app.updateConfig({ clockFormat: '12h' });
  await restoring;
  const expected = { units: 'metric', clockFormat: '12h' };
  expect(window.engine.get().config).toMatchObject(expected);
  expect(await app.readStoredJson('app.config', {})).toMatchObject(expected);
});

test('what is changed while a backup is taken over holds on the air: a radio stays off, a callsign is listened for', async () => {
  const { app, engine, window } = await startStation();
  const backup = await app.exportBackup();
  await app.updateConfig({ units: 'metric' });
  const taking = app.applyBackup(backup, { mode: 'restore' });
  await new Promise<void>((taken) => window.engine.subscribe(taken));
  const off: ChannelPatch = { enabled: false };
  await app.updateConfig(({ channels }) => ({
    callsign: 'Q0NEW',
    channels: patchChannel(channels, RADIO_CHANNEL, off),
  }));
  await taking;
  expect(engine.holdings.store.ownCalls()).toContain('Q0NEW');
  expect(engine.holdings.hub.get(RADIO_CHANNEL)).toBeUndefined();
});

test('what a backup limits to one radio goes by no other that has its id on this computer', async () => {
  const station = await startStation({ config: { messageSendVia: [RADIO_CHANNEL] } });
  const backup = await station.app.exportBackup();
  const restoredWith = async (radio: ChannelPatch, includeDevice = false) => {
    await station.app.updateConfig(({ channels }) => ({ channels: patchChannel(channels, RADIO_CHANNEL, radio) }));
    await station.app.applyBackup(backup, { mode: 'restore', includeDevice });
    const { messageSendVia, channels } = station.app.config;
    return namesOnlyGone(messageSendVia, channels) ? 'none' : messageSendVia;
  };
  expect(await restoredWith({ name: 'Shack' })).toEqual([RADIO_CHANNEL]);
  expect(await restoredWith({ name: 'Shortwave', kissPort: 1 })).toBe('none');
  expect(await restoredWith({}, true)).toEqual([RADIO_CHANNEL]);
});
