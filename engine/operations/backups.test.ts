import { expect, test } from 'vitest';
import { type ChannelPatch, patchChannel } from '../../links/channels/channel';
import { namesOnlyGone } from '../../links/channels/channel-ids';
import { RADIO_CHANNEL } from '../../test/driven-station';
import { startStation } from '../../test/start-station';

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
