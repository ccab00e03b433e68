/*
 * Checks the functions that turn one settings state into the next, with records, configurations
 * and stored texts as plain values. Pulled records go through applyPull, choices through
 * setChoice, settings stored apart through noteStored, seedMissing and buildPush, and a state from
 * storage through parseState. Most checks come down to two things: the version this device now
 * holds of a setting, and whether its id waits in dirty to be sent.
 */
import { expect, test } from 'vitest';
import { DEFAULT_CONFIG } from '../../../config/app-config';
import { STORED_KEYS } from './settings-catalogue';
import {
  applyPull,
  buildPush,
  EMPTY_STATE,
  fingerprint,
  noteStored,
  parseState,
  type SettingsSyncState,
  seedMissing,
  setChoice,
} from './settings-sync-state';

const CONFIG = { ...DEFAULT_CONFIG, onboardingCompleted: true, licenseAgreedAt: 1_700_000_000 };
const SERVICES = 'setting.services.overrides';
const BOTH = { send: true, receive: true };

/**
 * A null value makes a deletion. The value of a field is JSON, hence the inner quotes in the
 * tables; a setting stored apart goes as plain text.
 */
const record = (key: string, value: string | null, version = 9) => ({ key, version, deleted: value === null, value });

// A row that has the version key, even as undefined, expects the record to be skipped and no
// version noted. The others are taken at version 9, even where this build replaces the value.
test.each([
  {
    key: 'config.language',
    sent: '"xx"',
    patch: {},
    note: 'language "xx" from another device is not in this build: using "system"',
  },
  {
    key: 'config.longMessages',
    sent: '"loud"',
    patch: {},
    note: 'longMessages "loud" from another device is not in this build: using "off"',
  },
  { key: 'config.units', sent: '"metric"', patch: { units: 'metric' } },
  { key: 'config.cwMacros', sent: '[null, 5]', patch: { cwMacros: [] } },
  { key: 'config.emergencyText', sent: '{"a":1}', patch: {}, version: undefined },
  { key: 'config.emergencyText', sent: '"half', patch: {}, version: undefined },
  { key: 'config.emergencyText', sent: null, patch: {}, version: undefined },
  { key: 'config.callsign', sent: '"Q9ABC"', patch: {}, version: undefined },
  { key: 'config.carUsage', sent: '1', patch: {}, version: undefined },
  { key: 'constructor', sent: '1', patch: {}, version: undefined },
])('$key of another device, $sent, changes $patch', ({ key, sent, patch, note, ...kept }) => {
  // Broken JSON, a deletion and a value of another type all fail the typeof comparison with the
  // setting here. The cursor moves from 3 to 7 all the same.
  const pulled = applyPull({ ...EMPTY_STATE, cursor: 3 }, CONFIG, [record(key, sent)], 7);
  expect(pulled.patch).toEqual(patch);
  expect(pulled.notes).toEqual(note ? [note] : []);
  expect(pulled.state.cursor).toBe(7);
  expect(Object.values(pulled.state.versions)).toEqual('version' in kept ? [] : [9]);
});

test('a record that is no newer than the value here changes nothing', () => {
  const state: SettingsSyncState = { ...EMPTY_STATE, versions: { units: 9, [SERVICES]: 9 }, dirty: ['units'] };
  const records = [record('config.units', '"metric"'), record(SERVICES, '{}')];
  expect(applyPull(state, CONFIG, records, 0)).toEqual({ patch: {}, storedPatch: {}, state, notes: [] });
});

// Where the outcome differs from what was sent, it gets max(0, 9) + 1 = 10 as its version and
// waits to be sent. Of two times of agreement the earlier one holds, and 0 doesn't count as one.
test.each([
  { field: 'onboardingCompleted', sent: 'false', patch: {}, version: 10, dirty: true },
  { field: 'onboardingCompleted', sent: 'true', patch: {}, version: 9, dirty: false },
  { field: 'licenseAgreedAt', sent: '0', patch: {}, version: 10, dirty: true },
  { field: 'licenseAgreedAt', sent: '1600000000', patch: { licenseAgreedAt: 1_600_000_000 }, version: 9, dirty: false },
])('what was agreed on one device holds on all: $field $sent', ({ field, sent, patch, version, dirty }) => {
  const pulled = applyPull(EMPTY_STATE, CONFIG, [record(`config.${field}`, sent)], 1);
  expect(pulled.patch).toEqual(patch);
  expect(pulled.state.versions[field]).toBe(version);
  expect(pulled.state.dirty).toEqual(dirty ? [field] : []);
});

test('a choice to send offers everything of a category, and one to receive fetches everything again', () => {
  const state = { ...EMPTY_STATE, cursor: 50, versions: { channels: 7 } };
  const off = setChoice(state, 'radios', { send: false, receive: false });
  // By default radios are sent but not received, so receiving is new here and the cursor goes back
  // to 0. Offered ids get at least version 1, while channels keeps its 7.
  const on = setChoice(off, 'radios', BOTH);
  expect([off.cursor, on.cursor]).toEqual([50, 0]);
  expect(on.dirty).toEqual(['channels', 'usbDtrByDevice', 'messageSendVia', 'messageGroups', 'igate', 'digipeater']);
  expect(on.versions).toMatchObject({ channels: 7, igate: 1 });
  expect(setChoice(on, 'radios', { send: false, receive: true }).dirty).toEqual([]);
  expect(setChoice(state, 'messages', BOTH)).toEqual({ ...state, choices: { messages: BOTH } });
  expect(setChoice(state, 'setup', { send: false, receive: false })).toBe(state);
});

test('a setting that is stored apart is sent when it has changed, or the account lacks it', () => {
  const [key] = STORED_KEYS;
  const has = (text: string | null) => ({ [key!]: text });
  // At cursor 0 a text seen for the first time is only fingerprinted; seedMissing offers it once
  // the pull has shown what the account has.
  const first = noteStored(EMPTY_STATE, has('one'), 5);
  expect(first.dirty).toEqual([]);
  expect(seedMissing(first, new Set(), has('one')).dirty).toContain(SERVICES);
  expect(seedMissing(first, new Set([SERVICES]), has('one')).dirty).not.toContain(SERVICES);
  expect(seedMissing(first, new Set(), has(null)).dirty).not.toContain(SERVICES);

  const changed = noteStored(first, has('two'), 5);
  // The change gets max(5, 0 + 1) = 5 as its version. Being above 1, it goes out as a deletion
  // when the text is gone.
  expect(buildPush(changed, CONFIG, has('two'))).toEqual([record(SERVICES, 'two', 5)]);
  expect(buildPush(changed, CONFIG, has(null))).toEqual([{ ...record(SERVICES, null, 5), value: '' }]);
  // After the first pull a newly seen text is offered at version 1 instead of 5, so that a newer
  // one in the account wins.
  expect(noteStored({ ...EMPTY_STATE, cursor: 4 }, has('new'), 5)).toMatchObject({ versions: { [SERVICES]: 1 } });
});

test('a value that is too long stays here', () => {
  const state = { ...EMPTY_STATE, dirty: ['emergencyText', 'units'], versions: { units: 3 } };
  // The quotes count.
  const config = { ...CONFIG, emergencyText: 'x'.repeat(65_535) };
  // 65,535 characters and two quotes make 65,537, one more than the limit; units still goes out.
  expect(buildPush(state, config, {})).toEqual([record('config.units', '"imperial"', 3)]);
});

test('a state out of a damaged one', () => {
  for (const value of [null, 'text', { cursor: -1, versions: [1], dirty: 'x' }])
    expect(parseState(value)).toEqual(EMPTY_STATE);
  const stored = { ...EMPTY_STATE, cursor: 5, dirty: ['units'], choices: { pins: BOTH }, messageHistoryDays: 30 };
  expect(parseState({ ...stored, choices: { pins: BOTH, blocks: { send: true } } })).toEqual(stored);
  // Fingerprints are stored with the state, so another format would make unchanged settings look
  // changed.
  expect([fingerprint('abc'), fingerprint(''), fingerprint(null)]).toEqual(['3:1a47e90b', '0:811c9dc5', 'none']);
});
