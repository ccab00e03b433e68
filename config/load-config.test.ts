import { describe, expect, test } from 'vitest';
import { addChannel } from '../links/channels/channel';
import { openTestStore } from '../test/test-store';
import {
  type AppConfig,
  DEFAULT_CONFIG,
  DEVICE_CONFIG_FIELDS,
  isConfigured,
  namedChannelIds,
  patchedConfig,
} from './app-config';
import { loadConfig, normalizeConfig, saveConfig } from './load-config';

describe('a first start', () => {
  test.each([[null], [[]], [7], ['text'], [{}]])('with %j stored', (stored) => {
    const config = normalizeConfig(stored, 'DE');
    const { beacons, channels, ...others } = config;
    expect(others).toEqual({ ...others, ...DEFAULT_CONFIG, units: 'metric', beacons: undefined, channels: undefined });
    expect(beacons).toMatchObject([{ id: 'primary', enabled: true, symbolCode: '-' }]);
    expect(channels).toMatchObject([{ id: 'aprs-is', enabled: true, isHost: 'euro.aprs2.net' }]);
    expect(isConfigured(config)).toBe(false);
  });

  test('where the device tells no region', () => {
    const { units, channels } = normalizeConfig(null, null);
    expect([units, channels[0]?.isHost]).toEqual(['imperial', 'noam.aprs2.net']);
  });
});

test('an emergency that began before an update is still to be taken back', () => {
  const old = { callsign: 'N0CALL-9', emergencyActive: true };
  expect(normalizeConfig(old, 'DE').emergencyCallsigns).toEqual(['N0CALL-9']);
  expect(normalizeConfig({ ...old, emergencyActive: false }, 'DE').emergencyCallsigns).toEqual([]);
});

describe('an older record', () => {
  const modern = {
    callsign: 'N0CALL-9',
    onboardingCompleted: true,
    backgroundRunning: true,
    units: 'metric',
    issPassAlertLeads: [12],
    channels: normalizeConfig({ aprsIsEnabled: true, btEnabled: true, btAddress: '00:11' }, 'DE').channels,
    beacons: [{ id: 'primary' }, { id: 'beacon-2', sendVia: ['audio-modem', 'usb-tnc', 'bt-tnc', 'kiss-tcp'] }],
    digipeater: { rules: [{ id: 'a', alias: 'WIDE', fromChannelIds: ['bt-tnc'] }] },
  };
  const { onboardingCompleted, backgroundRunning, units, issPassAlertLeads, channels, beacons, digipeater, ...same } =
    modern;
  const flat = { aprsIsEnabled: true, aprsIsHost: 'rotate.aprs2.net', btEnabled: true, btAddress: '00:11' };

  test.each([
    ['no word of the introduction', { onboardingCompleted }, {}],
    [
      'reception and beacons in the background apart',
      { backgroundRunning },
      { backgroundReception: false, backgroundBeaconing: true },
    ],
    ['the units of its region', { units }, {}],
    ['one alert before a pass', { issPassAlertLeads }, { issPassAlertLeadMinutes: 12 }],
    ['its links in flat keys', { channels }, flat],
    ['beacons that go to every radio', { beacons }, { beacons: [{ id: 'primary' }, { id: 'beacon-2', route: 'rf' }] }],
    [
      'digipeater rules with one channel',
      { digipeater },
      { digipeater: { rules: [{ id: 'a', alias: 'WIDE', fromChannelId: 'bt-tnc' }] } },
    ],
    ['a demonstration', {}, { demoMode: true }],
  ])('with %s', (_, replaced, older) => {
    const kept = Object.entries(modern).filter(([key]) => !Object.hasOwn(replaced, key));
    expect(normalizeConfig({ ...Object.fromEntries(kept), ...older }, 'DE')).toEqual(normalizeConfig(modern, 'DE'));
  });

  test('of all these forms at once', () => {
    const { callsign } = same;
    const older = {
      callsign,
      ...flat,
      backgroundReception: true,
      issPassAlertLeadMinutes: 12,
      demoMode: false,
      beacons: [{ id: 'primary' }, { id: 'beacon-2', route: 'rf' }],
      digipeater: { rules: [{ alias: 'WIDE', id: 'a', fromChannelId: 'bt-tnc' }] },
    };
    expect(normalizeConfig(older, 'DE')).toEqual(normalizeConfig(modern, 'DE'));
  });
});

test.each<[keyof AppConfig, unknown, unknown]>([
  ['channels', null, []],
  ['backgroundRunning', false, false],
  ['packetLogDays', null, null],
  ['packetLogDays', 0, 30],
  ['packetLogDays', 2.7, 2],
  ['packetLogDays', '7', 30],
  ['issPassAlertFrom', 1439.9, 1439],
  ['issPassAlertFrom', 1440, 0],
  ['issPassAlertMinElevation', 95.5, 90],
  ['issPassAlertMinElevation', 12.5, 12.5],
  ['winlinkAddress', ' wlnk-1 ', 'WLNK-1'],
  ['winlinkAddress', ' ', 'WLNK'],
  ['netReminderSlugs', ['b', 'a', 'b', 'A', '-a', 7], ['b', 'a']],
  [
    'netReminderSlugs',
    Array.from({ length: 60 }, (_, place) => `n${place}`),
    Array.from({ length: 50 }, (_, place) => `n${place}`),
  ],
  ['sstvSendText', 'x'.repeat(50), 'x'.repeat(40)],
  ['sstvSendMode', 'Robot 1', 'Robot 36'],
  ['sstvMode', 'Robot 1', ''],
  ['sstvInputDevice', 1.5, 0],
  ['cwMacros', [], []],
  ['cwMacros', 'none', DEFAULT_CONFIG.cwMacros],
  ['callsign', 7, ''],
  ['beacons', 'none', normalizeConfig({ channels: [] }, null).beacons],
  ['clockFormat', '36h', '24h'],
  ['carUsage', { sessions: 2.5, beacons: -1, lastUsedAt: 'now' }, { sessions: 2, beacons: 0, lastUsedAt: null }],
])('%s stored as %j is %j', (key, stored, value) =>
  expect(normalizeConfig({ channels: [], [key]: stored }, null)[key]).toEqual(value),
);

test('a record is set up by its callsign, unless it says otherwise', () => {
  const isSetUp = (stored: object) => normalizeConfig(stored, null).onboardingCompleted;
  expect(
    [{ callsign: ' ' }, { callsign: 'N0CALL' }, { callsign: 'N0CALL', onboardingCompleted: false }].map(isSetUp),
  ).toEqual([false, true, false]);
});

test('what a newer version keeps in the record survives a change and a save', async () => {
  const { settings } = await openTestStore();
  await settings.setJson('app.config', { callsign: 'N0CALL', holograms: { on: true } }, 0);
  const config = await loadConfig(settings, 'US');
  await saveConfig(settings, patchedConfig(config, { beaconing: true }));
  expect(await settings.getJson('app.config', null)).toMatchObject({ holograms: { on: true }, beaconing: true });
  expect(await loadConfig(settings, 'DE')).toEqual({ ...config, beaconing: true });
});

test('what was limited to a channel that is removed does not go over the others, nor over the next new one', () => {
  const config = normalizeConfig({ channels: ['ch-1', 'ch-2'].map((id) => ({ id, type: 'aprs-is' })) }, null);
  const [group] = config.messageGroups;
  const named = patchedConfig(config, {
    messageSendVia: ['ch-2'],
    messageGroups: [
      { ...group!, receiveVia: ['ch-2'], sendVia: ['ch-1', 'ch-2'] },
      { ...group!, name: 'NET', sendVia: ['ch-2'] },
    ],
    kissServer: { ...config.kissServer, channels: ['ch-2'] },
  });
  const left = patchedConfig(named, { channels: config.channels.filter(({ id }) => id === 'ch-1') });
  expect(left).toMatchObject({
    messageSendVia: ['ch-2'],
    messageGroups: [{ receiveVia: ['ch-2'], sendVia: ['ch-1'] }, { sendVia: ['ch-2'] }],
    kissServer: { channels: ['ch-2'] },
  });
  expect(left).toEqual(normalizeConfig(left, null));
  expect(addChannel(left.channels, 'usb', namedChannelIds(left)).at(-1)?.id).toBe('ch-3');
});

test('a restored backup brings the settings of another device, and leaves this one its links', async () => {
  const [there, here] = [await openTestStore(), await openTestStore()];
  const usual = normalizeConfig(null, 'DE');
  await saveConfig(there.settings, { ...usual, callsign: 'N0CALL', channels: [], backgroundRunning: false });
  await saveConfig(here.settings, { ...usual, callsign: 'N1OLD' });
  const deviceConfigFields = DEVICE_CONFIG_FIELDS;
  const file = await there.exportBackup({ now: 1, deviceConfigFields });
  await here.importBackup(file, { mode: 'restore', now: 2, deviceConfigFields });
  const restored = await loadConfig(here.settings, null);
  expect(restored).toEqual({ ...usual, callsign: 'N0CALL', backgroundRunning: false });
});
